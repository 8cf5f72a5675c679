import { posix } from 'node:path'
import { BoardCase, EnclosureToolResult, VentFaces, VentPattern } from '@orvenix/model/board-case'
import { PcbPath } from '@orvenix/model/paths'
import { ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { caseNotes } from '../../board/case/case-notes.ts'
import { casedBoard } from '../../board/case/cased-board.ts'
import { misfits } from '../../board/case/misfits.ts'
import { placeBoard } from '../../board/case/placed-board.ts'
import { caseBoard } from '../../design/case-boards.ts'
import { caseFile, replacedFiles } from '../../design/saved-case.ts'
import { Board } from '../../projects/boards.ts'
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
    if (action !== 'generate') return statusOf(place)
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
      for (const { name: ending, data } of files) {
        // Only outputs can have a receipt.
        if (boardPath) await writer.write(board.prefix + stem + ending, data)
        else await board.output(writer, stem + ending, data, 'pcb', [pcb])
      }
      await writer.write(board.prefix + spec, caseFile(about, stem, files))
    })
    return statusOf(place)
  },
})

function placeOf(board: Board, name: string, boardPath?: string): CasePlace {
  if (!boardPath) return { board, pcbName: PCB_PATH, spec: ENCLOSURE_PATH, stem: 'exports/enclosure' }
  const { dir, base } = posix.parse(boardPath)
  const stem = `enclosure/${name}`
  return { board: new Board(board.project, dir || '.'), pcbName: base, spec: `${stem}.json`, stem }
}

type SeenBoard = NonNullable<Awaited<ReturnType<typeof caseBoard>>>

/** What there is of a case, and how it fits the board as it is saved now. */
async function statusOf({
  board,
  pcbName,
  spec,
  stem,
}: CasePlace): Promise<{ text: string; json: EnclosureToolResult }> {
  const { project, prefix } = board
  const path = prefix + pcbName
  const seen = await caseBoard(project, path, (revision) => realShapes(project, path, revision))
  const found = async (name: string) => ((await project.find(prefix + name)) ? prefix + name : undefined)
  const files = {
    stl: await found(`${stem}.stl`),
    lidStl: await found(`${stem}-lid.stl`),
    step: await found(`${stem}.step`),
    preview: await found(`${stem}.svg`),
  }
  const exists = files.stl !== undefined
  const about = { exists, board: seen && casedBoard(seen.features, seen.fit.pcbRevision), ...files }
  if (!exists) return { text: 'No enclosure yet.', json: about }
  const made = await board.findRecord(spec, BoardCase)
  if (!made) return { text: 'There is an enclosure that was made elsewhere.', json: about }
  const known = { ...about, spec: prefix + spec }
  const replaced = await replacedFiles(board, made)
  if (replaced.length > 0) {
    const issues = replaced.map((file) => ({
      message: `${file} isn't the file that was made for this board: nobody can tell whether it fits.`,
    }))
    const text = issues.map(({ message }) => message).join(' ')
    return { text, json: { ...known, alignment: { ok: false, stale: false, issues } } }
  }
  const json: EnclosureToolResult = { ...known, ...aboutCase(made, seen) }
  return { text: summary(made, json), json }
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
      stale: issues.length > 0 && made.pcbRevision !== seen?.fit.pcbRevision,
      issues: issues.map((message) => ({ message })),
    },
  }
}

function summary(made: BoardCase, { alignment }: EnclosureToolResult): string {
  const { outerMm, warnings } = made
  const size = [outerMm.width, outerMm.depth, outerMm.height].map((mm) => mm.toFixed(1)).join(' × ')
  const told = alignment?.issues.map(({ message }) => message) ?? []
  const more = told.length > MOST_ISSUES ? [`And ${told.length - MOST_ISSUES} more.`] : []
  const fit = told.length > 0 ? "doesn't fit the board as it is now." : 'fits the board as it is drawn.'
  return [
    `The enclosure measures ${size} mm and ${fit}`,
    ...told.slice(0, MOST_ISSUES),
    ...more,
    ...caseNotes(made),
    ...warnings,
  ].join(' ')
}

/** That an agent reads at once. */
const MOST_ISSUES = 8
