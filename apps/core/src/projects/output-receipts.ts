import { mapWithLimit } from '@orvenix/common/tasks'
import { OutputRevision, type OutputReceipts } from '@orvenix/model/outputs'
import { receiptPath } from '@orvenix/model/receipts'
import { proofOfOutput } from '@orvenix/model/standing'
import { contentTag, type ReadableProject } from './project.ts'
import { soundRecord } from './record-file.ts'

const AT_ONCE = 16

interface Receipt {
  /** Names its bytes. */
  tag?: string
  text: string
  /** In the project. Receipts name files by their place in the board's directory. */
  inputs: string[]
}

/** By the output's path. Reading them takes longer than everything else, and they hardly ever change. */
const known = new WeakMap<ReadableProject, Map<string, Receipt>>()

/** What the outputs' receipts say, and how all files that matter to them are now. */
export async function outputReceipts(project: ReadableProject, paths: string[]): Promise<OutputReceipts> {
  const now = await project.look()
  const before = known.get(project)
  const found = new Map<string, Receipt>()
  await mapWithLimit(paths, AT_ONCE, async (path) => {
    const file = await now.find(receiptPath(path))
    if (!file) return
    const tag = contentTag(file.stats)
    const same = before?.get(path)
    const receipt = tag && same?.tag === tag ? same : await readReceipt(project, path, tag).catch(() => undefined)
    if (receipt) found.set(path, receipt)
  })
  known.set(project, found)
  const digests: OutputReceipts['digests'] = {}
  const named = new Set([...paths, ...[...found.values()].flatMap(({ inputs }) => inputs)])
  await mapWithLimit([...named], AT_ONCE, async (path) => {
    const digest = await now.sha256(path)
    if (digest) digests[path] = digest
  })
  return { receipts: Object.fromEntries([...found].map(([path, { text }]) => [path, text])), digests }
}

async function readReceipt(project: ReadableProject, path: string, tag: string | undefined): Promise<Receipt> {
  const data = await project.read(receiptPath(path))
  const receipt = soundRecord(data, OutputRevision)
  const isOfBoard = receipt && path.endsWith(receipt.artifact)
  const prefix = isOfBoard ? path.slice(0, path.length - receipt.artifact.length) : ''
  const inputs = isOfBoard
    ? [...receipt.inputs, ...proofOfOutput(receipt).sources].map((source) => prefix + source.path)
    : []
  return { tag, text: data.toString(), inputs }
}
