import { posix } from 'node:path'
import { BoardCase, EnclosureToolResult, VentFaces, VentPattern } from '@orvenix/model/board-case'
import { PcbPath } from '@orvenix/model/paths'
import { ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import type { BoardFeatures } from '../../board/case/board-features.ts'
import { caseNotes } from '../../board/case/case-notes.ts'
import { casedBoard } from '../../board/case/cased-board.ts'
import { misfits } from '../../board/case/misfits.ts'
import { placeBoard } from '../../board/case/placed-board.ts'
import { Board, type Source } from '../../projects/boards.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { realShapes } from '../pcb/pcb-display.ts'
import { expectedPcb } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

/** Where the files of a case lie, from the folder of its board. All but its record begin with `stem`. */
interface CasePlace {
  board: Board
  pcbName: string
  spec: string
  stem: string
}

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
  readOnly: true,
  bare: true,
  async run({ action, boardPath, name, applyToCad: _never, ...wishes }, at) {
    const place = placeOf(at.board, name, boardPath)
    const { board, pcbName, spec, stem } = place
    if (action !== 'generate') {
      const pcb = await board.find(pcbName)
      if (!pcb) return statusOf(place)
      const shapes = await realShapes(board.project, board.prefix + pcbName, pcb.sha256)
      return statusOf(place, { pcb, features: await inWorker('boardFeatures', { ...pcb, shapes }, at.signal) })
    }
    for (const [label, value, most] of [
      ['Outline offset', wishes.outlineOffsetMm, 40],
      ['Clearance', wishes.clearanceMm, 20],
    ] as const) {
      if (!(value >= 0 && value <= most)) throw new Error(`${label} must be between 0 and ${most} mm.`)
    }
    const pcb = await expectedPcb(board, undefined, pcbName)
    const order = { name: posix.basename(stem), pcbRevision: pcb.sha256, wishes, madeAt: timestamp() }
    const shapes = await realShapes(board.project, board.prefix + pcbName, pcb.sha256)
    const { about, files, features } = await inWorker('makeCase', { ...pcb, shapes, order }, at.signal)
    await board.project.change(async (writer) => {
      at.signal.throwIfAborted()
      for (const { name: ending, data } of files) {
        // Only outputs can have a receipt.
        if (boardPath) await writer.write(board.prefix + stem + ending, data)
        else await board.output(writer, stem + ending, data, 'pcb', [pcb])
      }
      await writer.write(board.prefix + spec, JSON.stringify(about, null, 2))
    })
    return statusOf(place, { pcb, features })
  },
})

function placeOf(board: Board, name: string, boardPath?: string): CasePlace {
  if (!boardPath) return { board, pcbName: PCB_PATH, spec: ENCLOSURE_PATH, stem: 'exports/enclosure' }
  const { dir, base } = posix.parse(boardPath)
  const stem = `enclosure/${name}`
  return { board: new Board(board.project, dir || '.'), pcbName: base, spec: `${stem}.json`, stem }
}

interface SeenBoard {
  pcb: Source
  features: BoardFeatures
}

/** What there is of a case, and how it fits the board as it is saved now. */
async function statusOf({ board, spec, stem }: CasePlace, seen?: SeenBoard) {
  const found = async (path: string) =>
    (await board.project.find(board.prefix + path)) ? board.prefix + path : undefined
  const files = {
    stl: await found(`${stem}.stl`),
    lidStl: await found(`${stem}-lid.stl`),
    step: await found(`${stem}.step`),
    preview: await found(`${stem}.svg`),
  }
  const exists = files.stl !== undefined
  const made = exists ? await board.findRecord(spec, BoardCase) : undefined
  const json: EnclosureToolResult = {
    exists,
    board: seen && casedBoard(seen.features, seen.pcb.sha256),
    ...files,
    ...(made && { spec: board.prefix + spec, ...aboutCase(made, seen) }),
  }
  return { text: summary(json, made), json }
}

function aboutCase(made: BoardCase, seen: SeenBoard | undefined) {
  const { params, outline, warnings, outerMm, vents, clips, openings } = made
  const placed = seen && (made.placement ? placeBoard(seen.features, made.placement) : seen.features)
  const issues = placed ? misfits(made, placed) : ['The board of this case is missing.']
  return {
    params,
    outline,
    warnings,
    outerMm,
    vents,
    clips,
    cutouts: openings.map(({ ref, edge }) => ({ ref, edge })),
    alignment: {
      ok: issues.length === 0,
      stale: made.pcbRevision !== seen?.pcb.sha256,
      issues: issues.map((message) => ({ message })),
    },
  }
}

function summary({ exists, alignment }: EnclosureToolResult, made: BoardCase | undefined): string {
  if (!exists) return 'No enclosure yet.'
  if (!made || !alignment) return 'There is an enclosure that was made elsewhere.'
  const { outerMm, warnings } = made
  const size = [outerMm.width, outerMm.depth, outerMm.height].map((mm) => mm.toFixed(1)).join(' × ')
  const [issue] = alignment.issues
  const fit = issue ? `no longer fits the board: ${issue.message}` : 'fits the board as it is drawn.'
  return [`The enclosure measures ${size} mm and ${fit}`, ...caseNotes(made), ...warnings].join(' ')
}
