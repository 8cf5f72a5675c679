import { messageOf } from '@orvenix/common/message-of'
import { mapWithLimit } from '@orvenix/common/tasks'
import { OutputRevision } from '@orvenix/model/outputs'
import { PCB_PATH } from '@orvenix/model/project-files'
import {
  AssemblySchematicPreviewRevision,
  BoardModelRevision,
  PcbPreviewRevision,
  receiptPath,
  RootSchematicPreviewRevision,
  SCHEMATIC_PREVIEW_REVISION_PATH,
} from '@orvenix/model/receipts'
import { doubtsAbout, proofOfOutput, proofOfPicture, proofOfSheets } from '@orvenix/model/standing'
import { inWorker } from '../heavy/in-worker.ts'
import type { Board } from '../projects/boards.ts'
import { listComments } from './comments.ts'
import { fabricationPackages } from './fabrication-packages.ts'
import { caseStanding, OWN_CASE } from './saved-case.ts'
import { savedCheck } from './saved-checks.ts'
import { projectSettings } from './saved-pcb.ts'
import { oldSchematic } from './saved-schematic.ts'

/** What somebody wants to know of a board before working on it: how large it is, what is open and what is out of date. */
export async function boardState(board: Board, signal: AbortSignal): Promise<string[]> {
  const pcb = await board.find(PCB_PATH)
  const read = async (path: string) => (await board.find(path))?.data.toString()
  const task = { data: pcb?.data, settings: await projectSettings(board) }
  const old = await oldSchematic(board)
  const summary = await inWorker('sumUpDesign', task, signal, { read })
  const checks = await Promise.all([savedCheck(board, 'drc'), savedCheck(board, 'erc')])
  const clean = ['DRC', 'ERC'].filter(
    (_, index) => checks[index]?.status === 'pass' && checks[index].findings.length === 0,
  )
  const packages = pcb ? await fabricationPackages(board, pcb.data.toString(), signal) : []
  const packed = packages.map(({ path }) => path)
  const printed = await caseStanding(board)
  const made = await outdated(board, packed)
  const open = await listComments(board).then((all) => all.filter(({ status }) => status === 'open').length, messageOf)
  return [
    ...summary,
    ...(old ? [old] : []),
    ...checks.flatMap(({ toDo, findings }) => [...toDo, ...findings]),
    ...(clean.length > 0 ? [`Checked as it is, and nothing found: ${clean.join(', ')}.`] : []),
    ...packages.flatMap(({ fault }) => fault ?? []),
    ...(printed && printed.issues.length > 0 ? [`The printed case: ${printed.issues.slice(0, 3).join(' ')}`] : []),
    ...(made.length > 0 ? [`Made from an earlier design: ${made.join(', ')}.`] : []),
    ...(open === 0 ? [] : [typeof open === 'string' ? open : `Open comments: ${open}.`]),
  ]
}

const AT_ONCE = 8

/** What lies elsewhere is of another board. A case may still fit a board that has changed. */
const showsDesign = (path: string) => /^(?:exports|renders)\//.test(path) && !path.startsWith(OWN_CASE.stem)

/** Outputs that no longer show the design. Those of one folder count as one. */
async function outdated(board: Board, packages: string[]): Promise<string[]> {
  const { project, prefix } = board
  const made = (await project.files()).filter(
    ({ path, generatedAt }) =>
      generatedAt && path.startsWith(prefix) && !packages.includes(path) && showsDesign(path.slice(prefix.length)),
  )
  const old = await mapWithLimit(made, AT_ONCE, async ({ path }) => {
    const own = path.slice(prefix.length)
    const output = await board.findRecord(receiptPath(own), OutputRevision)
    const picture = output ? undefined : await board.findRecord(receiptPath(own), Picture)
    const proof = output ? proofOfOutput(output) : picture && proofOfPicture(picture)
    return proof && (await doubtsAbout(board, proof)).length > 0 ? [own.replace(/(?<=\/.*\/).*/, '')] : []
  })
  // All sheets are drawn at once, with one receipt.
  const drawn = await board.findRecord(SCHEMATIC_PREVIEW_REVISION_PATH, Sheets)
  const doubts = drawn ? await doubtsAbout(board, proofOfSheets(drawn)) : []
  return [...new Set([...old.flat(), ...(doubts.some(({ why }) => why === 'changed') ? ['renders/schematic/'] : [])])]
}

const Picture = PcbPreviewRevision.or(BoardModelRevision)
const Sheets = RootSchematicPreviewRevision.or(AssemblySchematicPreviewRevision)
