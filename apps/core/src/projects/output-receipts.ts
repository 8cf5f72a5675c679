import type { Stats } from 'node:fs'
import { mapWithLimit } from '@orvenix/common/tasks'
import { OutputRevision, type OutputReceipts } from '@orvenix/model/outputs'
import { receiptPath } from '@orvenix/model/receipts'
import { proofOfOutput } from '@orvenix/model/standing'
import { contentTag, type ReadableProject } from './project.ts'
import { soundRecord } from './record-file.ts'

const AT_ONCE = 16
/** For more files it is quicker to go through the whole folder once than to look for each. */
const FEW = 100
/** No receipt is larger. */
const LARGEST = 2 ** 20

interface Receipt {
  /** Names its bytes. */
  tag?: string
  text: string
  /** In the project. Receipts name files by their place in the board's directory. */
  inputs: string[]
}

/** By the output's path. Reading them takes longer than everything else, and they hardly ever change. */
const known = new WeakMap<ReadableProject, Map<string, Receipt>>()

/** How these files are now, and what the receipts of those that are outputs say. */
export async function outputReceipts(project: ReadableProject, paths: string[]): Promise<OutputReceipts> {
  const now = paths.length > FEW ? await project.look() : project
  const before = known.get(project)
  const found = new Map<string, Receipt>()
  await mapWithLimit(paths, AT_ONCE, async (path) => {
    const file = await now.find(receiptPath(path)).catch(() => undefined) // its name may be too long for the disk
    if (!file) return
    const tag = contentTag(file.stats)
    const same = before?.get(path)
    const isKnown = tag !== undefined && same?.tag === tag
    const receipt = isKnown ? same : await readReceipt(project, path, file.stats, tag).catch(() => undefined)
    if (receipt) found.set(path, receipt)
  })
  known.set(project, found)
  const digests: OutputReceipts['digests'] = {}
  const named = new Set([...paths, ...[...found.values()].flatMap(({ inputs }) => inputs)])
  await mapWithLimit([...named], AT_ONCE, async (path) => {
    const digest = await now.sha256(path).catch(() => undefined) // one that nobody may read leaves the others as they are
    if (digest) digests[path] = digest
  })
  return { receipts: Object.fromEntries([...found].map(([path, { text }]) => [path, text])), digests }
}

async function readReceipt(project: ReadableProject, path: string, { size }: Stats, tag?: string): Promise<Receipt> {
  const data = size > LARGEST ? Buffer.alloc(0) : await project.read(receiptPath(path))
  const receipt = soundRecord(data, OutputRevision)
  const isOfBoard = receipt && path.endsWith(receipt.artifact)
  const prefix = isOfBoard ? path.slice(0, path.length - receipt.artifact.length) : ''
  const inputs = isOfBoard
    ? [...receipt.inputs, ...proofOfOutput(receipt).sources].map((source) => prefix + source.path)
    : []
  return { tag, text: data.toString(), inputs }
}
