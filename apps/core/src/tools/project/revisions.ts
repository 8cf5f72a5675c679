import { posix } from 'node:path'
import { directoryPrefix } from '@orvenix/common/project-paths'
import {
  BoardTimeline,
  type ComparedRevision,
  RevisionComparison,
  RevisionSaved,
  type TimelineEntry,
} from '@orvenix/model/board-workspace'
import { PcbPath } from '@orvenix/model/paths'
import { PCB_PATH } from '@orvenix/model/project-files'
import { text } from '@orvenix/model/fields'
import { mapWithLimit } from '@orvenix/common/tasks'
import * as z from 'zod'
import { listsOfBoard } from '../../board/pcb/file/written-lists.ts'
import { Board } from '../../projects/boards.ts'
import { linkImpacts } from '../../part-links/link-impacts.ts'
import { savedLinks } from '../../part-links/saved-links.ts'
import { compareRevisions, countChanges, problemOf, viewOf, whyUnread } from '../../revisions/compare.ts'
import { designFiles } from '../../revisions/designs.ts'
import { boardHistory, type Revision, revisionNamed } from '../../revisions/revisions.ts'
import { savePoint } from '../../revisions/saved-points.ts'
import { defineTool } from '../tool.ts'

/** So many pins are told of a part. */
const MOST_PINS = 8

/** Git gives the next revisions while one is read. */
const READ_AHEAD = 3

const pcbPath = PcbPath.describe('The board file, such as "board.kicad_pcb".')

export const boardRevisionTimeline = defineTool({
  name: 'board_revision_timeline',
  toolset: 'revisions',
  title: 'List the revisions of a board',
  description:
    'The saved points, Git commits and exports of a board file and what tools have kept before they changed it, the oldest first and its current state ("worktree") last, with the number of parts that each has changed.',
  args: z.object({ pcbPath, limit: z.int().min(1).max(200).default(40) }),
  answer: BoardTimeline,
  forAgents: ({ entries, truncated, problems = [] }) =>
    [
      ...(truncated ? ['There are older ones.'] : []),
      ...entries.map(({ ref, title, date, changes }) => {
        const counts = Object.entries(changes ?? {}).flatMap(([kind, count]) => (count > 0 ? [`${count} ${kind}`] : []))
        return [ref, title, date, changes && (counts.join(', ') || 'no part has changed')].filter(Boolean).join(' | ')
      }),
      ...(entries.some(({ changes }) => changes && Object.values(changes).every((count) => count === 0))
        ? ['Only parts are counted here. board_revision_compare tells of tracks and sizes, too.']
        : []),
      ...(entries.length < 2 && !truncated ? ['No earlier state was kept: nothing tells what has changed.'] : []),
      ...problems,
    ].join('\n'),
  readOnly: true,
  async run({ pcbPath: path, limit }, { project }) {
    // One more than is listed, or the oldest of these would look like the board's first one.
    const { revisions, truncated, problems } = await boardHistory(project, path, limit + 1, true)
    // Whoever opens a history sees the last two boards first: they are drawn while the changes are counted.
    const boards = revisions.filter(({ content }, index) => content !== revisions[index + 1]?.content)
    for (const shown of boards.slice(-2)) viewOf(shown).catch(() => {}) // told below
    const checked = await mapWithLimit(revisions, READ_AHEAD, async (revision) => ({
      revision,
      problem: await problemOf(revision, revision.kind === 'worktree' ? path : revision.title),
    }))
    const entries: TimelineEntry[] = []
    let before: Revision | undefined
    for (const { revision, problem } of checked) {
      if (problem !== undefined) {
        problems.push(problem)
        continue
      }
      const { ref, kind, title, date } = revision
      entries.push({ ref, kind, title, date, ...(before && { changes: await countChanges(before, revision) }) })
      before = revision
    }
    return { entries: entries.slice(-limit), truncated: truncated || entries.length > limit, problems }
  },
})

const revision = (which: string) =>
  z
    .string()
    .min(1)
    .describe(`The ${which} revision: a "ref" of the timeline, or "file:" and the path of another board file.`)

export const boardRevisionCompare = defineTool({
  name: 'board_revision_compare',
  toolset: 'revisions',
  title: 'Compare two revisions of a board',
  description:
    'Tells which parts were added, removed, moved, changed or renamed, how many tracks have changed, and the size of the board. Areas, texts and the shape of the edge are not compared.',
  args: z.object({
    pcbPath,
    from: revision('older'),
    to: revision('newer'),
    drawings: z
      .boolean()
      .default(false)
      .meta({ description: 'Whether to answer drawings of both, with the places of all parts.', forScreens: true }),
  }),
  answer: RevisionComparison,
  forAgents: ({ changes, copper: { tracksAdded, tracksRemoved }, impacts = [], from, to }) =>
    [
      ...changes.map(({ kind, fromRef, toRef, reasons, places, pins, was }) => {
        const about = reasons.map((reason) => {
          if (reason === 'nets' && pins)
            return `nets of ${pins.slice(0, MOST_PINS).join(', ')}${pins.length > MOST_PINS ? ' …' : ''}`
          return reason === 'moved' && places ? `from ${places.from.join(', ')} to ${places.to.join(', ')}` : reason
        })
        return [`${kind} ${[...new Set([fromRef, toRef])].filter(Boolean).join(' → ')}`, was ?? about.join('; ')]
          .filter(Boolean)
          .join(': ')
      }),
      ...(sizeOf(from) === sizeOf(to) ? [] : [`Size of the board: ${sizeOf(from)} → ${sizeOf(to)}.`]),
      `Tracks: ${tracksAdded} new, ${tracksRemoved} gone. Areas, texts and the shape of the edge were not compared.`,
      ...impacts.map(({ changedRef, peer }) => `${changedRef} is connected to ${peer.ref} of ${peer.boardPath}.`),
    ].join('\n'),
  readOnly: true,
  async run({ pcbPath: path, from, to, drawings }, { project }) {
    const [older, newer] = await Promise.all([from, to].map((ref) => revisionNamed(project, path, ref)))
    const comparison = await compareRevisions(older as Revision, newer as Revision, drawings)
    const links = await savedLinks(project).catch(() => []) // whoever lists them tells what is wrong with them
    return { ...comparison, impacts: linkImpacts(links, path, comparison.changes) }
  },
})

const sizeOf = ({ size }: ComparedRevision) =>
  size ? [size.width, size.height].map((mm) => Math.round(mm * 100) / 100).join(' x ') + ' mm' : 'no edge'

export const boardRevisionSave = defineTool({
  name: 'board_revision_save',
  toolset: 'revisions',
  title: 'Save a revision of a board',
  description: 'Keeps a board file and its schematic as they are now, so that later changes can be compared with them.',
  args: z.object({ pcbPath, label: text(1, 200).describe('What it is called in the history.') }),
  answer: RevisionSaved,
  summary: ({ pcbPath: path, label }) => `Keep ${path} as it is now, as "${label}"`,
  forAgents: ({ created }) => (created ? 'Saved.' : 'Nothing has changed since the last one.'),
  async run({ pcbPath: path, label }, { project, events, signal }) {
    try {
      listsOfBoard(await project.read(path))
    } catch (error) {
      throw new Error(whyUnread(path, error)) // nothing could ever be compared with it
    }
    const directory = posix.dirname(path)
    const isWorkedOn = path === directoryPrefix(directory) + PCB_PATH // others have no schematic of ours
    const files = isWorkedOn ? await designFiles(new Board(project, directory), signal) : [path]
    const { created } = await savePoint(project, label, files)
    // The board is the same, but not its history: whoever shows that looks again.
    if (created) events.emit({ topic: 'project.changed', projectId: project.id, paths: [path] })
    return { created }
  },
})
