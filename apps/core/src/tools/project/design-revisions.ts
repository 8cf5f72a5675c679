import {
  BOARD_DIFF_DRAWINGS,
  BOARD_DIFF_PATH,
  BoardCheckpoint,
  type BoardDiffFiles,
  BoardDiffReport,
  BoardRevisionList,
} from '@orvenix/model/board-diff'
import { text } from '@orvenix/model/fields'
import * as z from 'zod'
import type { RevisionFiles } from '../../board/revisions/compare-designs.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { refuseNoBoard } from '../../projects/boards.ts'
import type { NextFiles } from '../../projects/project.ts'
import { soundRecord } from '../../projects/record-file.ts'
import {
  designFiles,
  designRevision,
  type DesignRevision,
  designRevisions,
  pointEntry,
} from '../../revisions/designs.ts'
import { savePoint } from '../../revisions/saved-points.ts'
import { defineTool } from '../tool.ts'

// Agents have the tools of a board's history, which answer in lines what these show in drawings.

export const boardRevisionList = defineTool({
  name: 'board_revision_list',
  toolset: 'revisions',
  title: 'List what a board can be compared with',
  description: 'The current files ("worktree") first, then saved points and Git commits, the newest first.',
  args: z.object({ limit: z.int().min(1).max(200).default(40) }),
  answer: BoardRevisionList,
  forScreens: true,
  readOnly: true,
  run: ({ limit }, { board }) => designRevisions(board, limit),
})

export const boardRevisionCheckpoint = defineTool({
  name: 'board_revision_checkpoint',
  toolset: 'revisions',
  title: 'Save a comparison point',
  description: 'Keeps a board and its schematic as they are now, so that later changes can be compared with them.',
  args: z.object({ label: text(1, 200).describe('What it is called in the list.') }),
  answer: BoardCheckpoint,
  forScreens: true,
  async run({ label }, { board, project, events, signal }) {
    const paths = await designFiles(board, signal)
    if (paths.length === 0) {
      await refuseNoBoard(board)
      throw new Error('There is no board and no schematic yet.')
    }
    const { created, point } = await savePoint(project, label, paths)
    // The files are the same, but not their history: whoever shows that looks again.
    if (created) events.emit({ topic: 'project.changed', projectId: project.id, paths: paths.slice(0, 1) })
    return { revision: pointEntry(point), created }
  },
})

const revision = (which: string) => z.string().min(1).describe(`The ${which} revision: a "ref" of the list, or "HEAD".`)

export const boardRevisionDiff = defineTool({
  name: 'board_revision_diff',
  toolset: 'revisions',
  title: 'Compare two revisions of a design',
  description: `Tells which parts and nets of a board and its schematic differ, and draws both: ${BOARD_DIFF_PATH}, ${BOARD_DIFF_DRAWINGS}.`,
  args: z.object({ from: revision('older'), to: revision('newer') }),
  answer: BoardDiffReport,
  forScreens: true,
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ from, to }, { board, project, signal }) {
    const [older, newer] = await Promise.all([designRevision(board, from), designRevision(board, to)])
    const sides = [older, newer] as const
    const revisions: [RevisionFiles, RevisionFiles] = [await filesOf(older), await filesOf(newer)]
    const read = async (path: string) => (await sides[path.startsWith('0/') ? 0 : 1].read(path.slice(2)))?.toString()
    const { drawings, ...told } = await inWorker('compareDesigns', { revisions }, signal, { read })
    const files = Object.fromEntries(Object.keys(drawings).map((key) => [key, DRAWINGS[key as keyof BoardDiffFiles]]))
    if (Object.keys(files).length === 0) throw new Error(told.problems.join(' ') || 'There is nothing to compare yet.')

    const entryOf = ({ ref, title }: DesignRevision) => ({ ref, title })
    const documents = { pcb: 'pcbStructured' in files, schematic: 'schematicStructured' in files }
    const { boardSource } = board
    const report: BoardDiffReport = { boardSource, from: entryOf(older), to: entryOf(newer), documents, files, ...told }
    await project.change(async (writer) => {
      signal.throwIfAborted()
      const next: NextFiles = {}
      for (const [key, path] of Object.entries(DRAWINGS)) {
        // One of an earlier comparison would stand beside this report as if it belonged to it.
        next[board.prefix + path] = drawings[key as keyof BoardDiffFiles] || null
      }
      next[board.prefix + BOARD_DIFF_PATH] = JSON.stringify(report, null, 2)
      await writer.replaceAll(next)
    })
    return report
  },
})

const DRAWINGS = {
  pcbStructured: `${BOARD_DIFF_DRAWINGS}pcb.svg`,
  pcbOverlay: `${BOARD_DIFF_DRAWINGS}pcb-overlay.svg`,
  pcbSideBySide: `${BOARD_DIFF_DRAWINGS}pcb-side-by-side.svg`,
  schematicStructured: `${BOARD_DIFF_DRAWINGS}schematic.svg`,
  schematicOverlay: `${BOARD_DIFF_DRAWINGS}schematic-overlay.svg`,
  schematicSideBySide: `${BOARD_DIFF_DRAWINGS}schematic-side-by-side.svg`,
} satisfies Required<BoardDiffFiles>

async function filesOf({ title, pcb, schematic, settings, isWhole, read }: DesignRevision): Promise<RevisionFiles> {
  const [board, sheet, about] = await Promise.all([pcb, schematic, settings].map((path) => read(path)))
  return {
    title,
    pcb: board,
    schematic: sheet && schematic,
    settings: about && soundRecord(about, z.unknown()),
    isWhole,
  }
}
