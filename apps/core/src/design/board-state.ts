import { PCB_PATH } from '@orvenix/model/project-files'
import { OutputRevision } from '@orvenix/model/outputs'
import { receiptPath } from '@orvenix/model/receipts'
import { inWorker } from '../heavy/in-worker.ts'
import type { Board } from '../projects/boards.ts'
import { soundRecord } from '../projects/record-file.ts'
import { listComments } from './comments.ts'
import { checkStates } from './order.ts'
import { projectSettings } from './saved-pcb.ts'

/** What somebody wants to know of a board before working on it: how large it is, what is open and what is out of date. */
export async function boardState(board: Board, signal: AbortSignal): Promise<string[]> {
  const pcb = await board.find(PCB_PATH)
  const read = async (path: string) => (await board.find(path))?.data.toString()
  const task = { data: pcb?.data, settings: await projectSettings(board) }
  const summary = await inWorker('sumUpDesign', task, signal, { read })
  const old = pcb ? await olderOutputs(board, pcb.sha256) : []
  const open = (await listComments(board)).filter(({ status }) => status === 'open').length
  return [
    ...summary,
    ...(await checkStates(board, pcb?.sha256)),
    ...(old.length > 0 ? [`Made from an earlier board: ${old.join(', ')}.`] : []),
    ...(open > 0 ? [`Open comments: ${open}.`] : []),
  ]
}

/** Outputs of which their receipts say that they were made from another board. Those of one folder count as one. */
async function olderOutputs({ project, prefix }: Board, sha256: string): Promise<string[]> {
  const made = (await project.files()).filter(({ path, generatedAt }) => generatedAt && path.startsWith(prefix))
  const old = new Set<string>()
  for (const { path } of made) {
    const own = path.slice(prefix.length)
    const receipt = soundRecord(await project.read(receiptPath(path)), OutputRevision)
    if (receipt?.basis === 'pcb' && receipt.inputs[0]?.sha256 !== sha256) old.add(own.replace(/(?<=\/.*\/).*/, ''))
  }
  return [...old]
}
