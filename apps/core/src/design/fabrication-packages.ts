import { type FileHandle, open } from 'node:fs/promises'
import { constants, inflateRawSync } from 'node:zlib'
import { enumerated } from '@orvenix/common/counted'
import { OutputRevision } from '@orvenix/model/outputs'
import { receiptPath } from '@orvenix/model/receipts'
import { doubtsAbout, proofOfOutput } from '@orvenix/model/standing'
import type { Board } from '../projects/boards.ts'
import { isPartsListOld } from './bill-of-materials.ts'

/** What a package holds without which nobody can make a board. KiCad can write holes as Gerbers, too. */
const DRILL_FILE = /(\.(drl|xln|exc|drd)|-drl\.gbr)$/i
export const LAYER_FILE = /\.(gbr|ger|g[tb][lospa]|gm1|gko)$/i
const COPPER_FILE = /([._-]cu\.\w+|\.g[tb]l)$/i

/** A ZIP in exports/ from which somebody could make a board. */
export interface FabricationPackage {
  path: string
  /** Why the board can't be made from it as it is now. Undefined: it can. */
  fault?: string
  /** Empty where nobody knows. */
  madeAt: string
}

/** All of a board. `pcb` is its file. */
export async function fabricationPackages(
  board: Board,
  pcb: string,
  signal: AbortSignal,
): Promise<FabricationPackage[]> {
  const paths = (await board.project.files()).flatMap(({ path }) => {
    const own = path.startsWith(board.prefix) ? path.slice(board.prefix.length) : ''
    return /^exports\/.*\.zip$/i.test(own) ? [own] : []
  })
  return (await Promise.all(paths.map((path) => packageAt(board, path, pcb, signal)))).flat()
}

/** Nothing for other ZIPs, such as one of placements or of a stencil alone. */
export async function packageAt(
  board: Board,
  path: string,
  pcb: string,
  signal: AbortSignal,
): Promise<FabricationPackage[]> {
  const zip = await board.project.find(board.prefix + path)
  const files = zip ? await filesIn(zip.file) : []
  const names = files.map(({ name }) => name)
  const hasLayers = names.some((name) => LAYER_FILE.test(name) && !DRILL_FILE.test(name))
  const isOfBoard = names.some((name) => DRILL_FILE.test(name) || COPPER_FILE.test(name))
  if (!zip || !hasLayers || !isOfBoard) return []
  const receipt = await board.findRecord(receiptPath(path), OutputRevision)
  const lacks = async () => lacksOf(await functionsOf(zip.file, files), pcb)
  const whole = board.prefix + path
  return [
    { path: whole, fault: await faultOf(board, whole, { receipt, lacks }, signal), madeAt: receipt?.generatedAt ?? '' },
  ]
}

async function faultOf(
  board: Board,
  path: string,
  { receipt, lacks }: { receipt: OutputRevision | undefined; lacks: () => Promise<string[]> },
  signal: AbortSignal,
): Promise<string | undefined> {
  const name = `fabrication ZIP ${path}`
  const doubts = receipt ? await doubtsAbout(board, proofOfOutput(receipt)) : []
  const isOfPcb = receipt?.basis === 'pcb' || receipt?.pcbSha256 !== undefined
  if (!isOfPcb || doubts.some(({ why }) => why === 'damaged')) return `Nobody can tell which board the ${name} is of.`
  if (doubts.length > 0) return `The ${name} is out of date.`
  const missing = await lacks()
  if (missing.length > 0) return `The ${name} lacks ${enumerated(missing)}.`
  if (receipt.basis === 'pcb' || !(await isPartsListOld(board.project, signal))) return undefined
  return `The parts list in the ${name} is out of date.`
}

/** What a manufacturer would miss, by what the files say they are for. */
function lacksOf(functions: string[], pcb: string): string[] {
  const has = (start: string) => functions.some((own) => own.startsWith(start))
  const numbers = new Set(functions.flatMap((own) => /^Copper,L(\d+)/.exec(own)?.[1] ?? []))
  const lowest = functions.flatMap((own) => /^Copper,L(\d+),Bot/.exec(own)?.[1] ?? [])[0]
  // One for plated holes, one for the others, and one for each pair of layers between which vias begin or end.
  const vias = pcb.matchAll(/\(via (?:blind|buried|micro)\s[^]*?\(layers "?([\w.]+)"? "?([\w.]+)/g)
  const spans = new Set([...vias].map(([, ...ends]) => ends.toSorted().join()))
  spans.delete('B.Cu,F.Cu')
  const isDrawn = (layer: string) => RegExp(`\\(\\d+ "?${layer}"? `).test(pcb) // a board can do without a mask
  return [
    ...(Number(lowest) === numbers.size ? [] : ['copper layers']),
    ...(isDrawn('F\\.Mask') && !has('Soldermask,Top') ? ['the solder mask of the front'] : []),
    ...(isDrawn('B\\.Mask') && !has('Soldermask,Bot') ? ['the solder mask of the back'] : []),
    ...(has('Profile') ? [] : ['the outline']),
    ...(functions.filter((own) => /^(?:Non)?Plated/.test(own)).length < 2 + spans.size ? ['drill files'] : []),
  ]
}

interface PackedFile {
  name: string
  /** Where it begins in the ZIP. */
  header: number
  isDeflated: boolean
}

const TAIL_BYTES = 256 * 1024
const END_RECORD = 22
const DIRECTORY_ENTRY = 46
const LOCAL_HEADER = 30
/** A file says in its first lines what it is for. */
const FIRST_LINES = 2048

/**
 * What lies in a ZIP, by the directory at its end. Files of one with thousands are left out, since that is no package for a
 * manufacturer, and so are those of a file that is no ZIP.
 */
async function filesIn(path: string): Promise<PackedFile[]> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const start = Math.max(0, size - TAIL_BYTES)
    const tail = await readAt(file, start, size - start)
    const end = tail.lastIndexOf('PK\x05\x06')
    if (end < 0 || end + END_RECORD > tail.length) return []
    const files: PackedFile[] = []
    let at = end - tail.readUInt32LE(end + 12)
    while (at >= 0 && at + DIRECTORY_ENTRY <= end && tail.toString('latin1', at, at + 4) === 'PK\x01\x02') {
      const nameEnd = at + DIRECTORY_ENTRY + tail.readUInt16LE(at + 28)
      files.push({
        name: tail.toString('utf8', at + DIRECTORY_ENTRY, nameEnd),
        header: tail.readUInt32LE(at + 42),
        isDeflated: tail.readUInt16LE(at + 10) !== 0,
      })
      at = nameEnd + tail.readUInt16LE(at + 30) + tail.readUInt16LE(at + 32)
    }
    return files
  } finally {
    await file.close()
  }
}

/** What layers and drill files are for, such as "Copper,L1,Top". Their names may hold whatever the designer calls a layer. */
async function functionsOf(zip: string, files: PackedFile[]): Promise<string[]> {
  const file = await open(zip)
  try {
    const functions: string[] = []
    for (const { header, isDeflated } of files) {
      const lengths = await readAt(file, header + LOCAL_HEADER - 4, 4)
      const start = header + LOCAL_HEADER + lengths.readUInt16LE(0) + lengths.readUInt16LE(2)
      const data = await readAt(file, start, FIRST_LINES)
      const lines = isDeflated ? inflateRawSync(data, { finishFlush: constants.Z_SYNC_FLUSH }) : data
      functions.push(...(/TF\.FileFunction,([^*\r\n]+)/.exec(lines.toString())?.slice(1) ?? []))
    }
    return functions
  } finally {
    await file.close()
  }
}

async function readAt(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start)
  return buffer.subarray(0, bytesRead)
}
