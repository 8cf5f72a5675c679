import { mapWithLimit } from '@orvenix/common/tasks'
import { OutputRevision, type OutputReceipts } from '@orvenix/model/outputs'
import type { ReadableProject } from './project.ts'
import { soundRecord } from '../record-file.ts'

const AT_ONCE = 16

/** What the outputs' receipts say, and how all files that matter to them are now. */
export async function outputReceipts(project: ReadableProject, paths: string[]): Promise<OutputReceipts> {
  const receipts: OutputReceipts['receipts'] = {}
  const named = new Set(paths)
  await mapWithLimit(paths, AT_ONCE, async (path) => {
    const receipt = await project.read(`${path}.revision.json`).catch(() => undefined)
    if (!receipt) return
    receipts[path] = receipt.toString()
    for (const input of inputsOf(path, receipt)) named.add(input)
  })
  const digests: OutputReceipts['digests'] = {}
  await mapWithLimit([...named], AT_ONCE, async (path) => {
    const digest = await project.sha256(path)
    if (digest) digests[path] = digest
  })
  return { receipts, digests }
}

/** In the project. Receipts name files by their place in the board's directory. */
function inputsOf(path: string, data: Uint8Array): string[] {
  const receipt = soundRecord(data, OutputRevision)
  if (!receipt || !path.endsWith(receipt.artifact)) return []
  const prefix = path.slice(0, path.length - receipt.artifact.length)
  return receipt.inputs.map((input) => prefix + input.path)
}
