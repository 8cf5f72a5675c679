import { posix } from 'node:path'
import { messageOf } from '@orvenix/common/message-of'
import { type BoardCase, EnclosureToolResult, VentFaces, VentPattern } from '@orvenix/model/board-case'
import { PcbPath } from '@orvenix/model/paths'
import * as z from 'zod'
import { caseNotes } from '../../board/case/case-notes.ts'
import { casedBoard } from '../../board/case/cased-board.ts'
import { caseBoard } from '../../design/case-boards.ts'
import { caseFile, type CasePlace, caseStanding, OWN_CASE } from '../../design/saved-case.ts'
import { Board, refuseNoBoard } from '../../projects/boards.ts'
import type { NextFiles } from '../../projects/project.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { realShapes } from '../../design/board-displays.ts'
import { expectedPcb } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

export const cadEnclosure = defineTool({
  name: 'cad_enclosure',
  toolset: 'cad',
  title: 'Make a case',
  description:
    'Makes a printable case around a board, with screw posts and openings for its connectors, or checks whether the one that was made still fits: exports/enclosure.stl, -lid.stl and .step.',
  args: z.object({
    action: z
      .enum(['status', 'check', 'generate'])
      .default('status')
      .describe('"generate" makes the case anew; the others tell how it fits the board.'),
    boardPath: PcbPath.optional().describe('Another board than that of the project. Its case lies beside it.'),
    name: z
      .string()
      .regex(/^[\w-]{1,80}$/, { error: 'Use letters, digits, "-" and "_" for the name' })
      .default('enclosure')
      .describe('Of the case for another board.'),
    applyToCad: z.literal(false).optional(),
    outlineOffsetMm: z.number().default(0).describe('How much larger than the board its place is, on each side.'),
    clearanceMm: z.number().default(1).describe('The free room around the board and above its parts.'),
    ventPattern: VentPattern.default('none'),
    ventFaces: VentFaces.default('lid'),
    snapFit: z.boolean().default(false).describe('Whether the lid clips on.'),
  }),
  answer: EnclosureToolResult,
  shows: ({ preview }) => (preview === undefined ? [] : [{ path: preview }]),
  readOnly: true,
  savesFiles: true,
  bare: true,
  async run({ action, boardPath, name, applyToCad: _never, ...wishes }, at) {
    const { board, place } = boardPath ? placeBeside(at.board, boardPath, name) : { board: at.board, place: OWN_CASE }
    const { pcbName, spec, stem } = place
    if (action !== 'generate') return statusOf(board, place)
    for (const [label, value, most] of [
      ['Outline offset', wishes.outlineOffsetMm, 40],
      ['Clearance', wishes.clearanceMm, 20],
    ] as const) {
      if (!(value >= 0 && value <= most)) throw new Error(`${label} must be between 0 and ${most} mm.`)
    }
    const pcb = await expectedPcb(board, undefined, pcbName)
    const order = { name: posix.basename(stem), pcbRevision: pcb.sha256, wishes, madeAt: timestamp() }
    const shapes = await realShapes(board.project, board.prefix + pcbName, pcb.sha256)
    const { about, files } = await inWorker('makeCase', { ...pcb, shapes, order }, at.signal)
    await board.project.change(async (writer) => {
      at.signal.throwIfAborted()
      const next: NextFiles = {}
      for (const { name: ending, data } of files) {
        // Only outputs can have a receipt.
        if (boardPath) next[board.prefix + stem + ending] = data
        else Object.assign(next, board.output(stem + ending, data, 'pcb', [pcb]))
      }
      next[board.prefix + spec] = caseFile(about, stem, files)
      await writer.replaceAll(next)
    })
    return statusOf(board, place)
  },
})

/** The case of another board lies beside that. */
function placeBeside({ project }: Board, boardPath: string, name: string): { board: Board; place: CasePlace } {
  const { dir, base } = posix.parse(boardPath)
  const stem = `enclosure/${name}`
  return { board: new Board(project, dir || '.'), place: { pcbName: base, spec: `${stem}.json`, stem } }
}

/** What there is of a case, and how it fits the board as it is saved now. */
async function statusOf(board: Board, place: CasePlace): Promise<{ text: string; json: EnclosureToolResult }> {
  const { pcbName, spec, stem } = place
  const { project, prefix } = board
  const seen = await caseBoard(project, prefix + pcbName)
  const found = async (name: string) => ((await board.has(name)) ? prefix + name : undefined)
  const files = {
    stl: await found(`${stem}.stl`),
    lidStl: await found(`${stem}-lid.stl`),
    step: await found(`${stem}.step`),
    preview: await found(`${stem}.svg`),
  }
  const exists = files.stl !== undefined
  const there = { exists, board: seen && casedBoard(seen.features, seen.fit.pcbRevision), ...files }
  if (!exists) return { text: await refuseNoBoard(board).then(() => 'No enclosure yet.', messageOf), json: there }
  const standing = await caseStanding(board, place)
  if (!standing) {
    const text = 'There is an enclosure, but no record of how it was made: nobody can tell whether it fits the board.'
    return { text, json: there }
  }
  const { made, issues, isOutdated } = standing
  const alignment = {
    ok: issues.length === 0,
    stale: isOutdated,
    issues: issues.map((message) => ({ message })),
  }
  return {
    text: made
      ? `${summary(made, issues)} Files: ${Object.values(files).filter(Boolean).join(', ')}.`
      : issues.join(' '),
    json: { ...there, spec: prefix + spec, alignment, ...(made && aboutCase(made)) },
  }
}

const aboutCase = ({ params, outline, warnings, outerMm, vents, clips, openings }: BoardCase) => ({
  params,
  outline,
  warnings,
  outerMm,
  vents,
  clips,
  cutouts: openings.map(({ ref, edge }) => ({ ref, edge })),
})

/** That an agent reads at once. */
const MOST_ISSUES = 8

function summary(made: BoardCase, issues: string[]): string {
  const { outerMm, warnings } = made
  const size = [outerMm.width, outerMm.depth, outerMm.height].map((mm) => mm.toFixed(1)).join(' × ')
  const more = issues.length - MOST_ISSUES
  return [
    `The enclosure measures ${size} mm and ${issues.length > 0 ? "doesn't fit the board as it is now." : 'fits the board as it is drawn.'}`,
    ...issues.slice(0, MOST_ISSUES),
    ...(more > 0 ? [`And ${more} more.`] : []),
    ...caseNotes(made),
    ...warnings,
  ].join(' ')
}
