import { open } from 'node:fs/promises'

/** What a package holds without which nobody can make a board. KiCad can write holes as Gerbers, too. */
const DRILL_FILE = /(\.(drl|xln|exc|drd)|-drl\.gbr)$/i
export const LAYER_FILE = /\.(gbr|ger|g[tb][lospa]|gm1|gko)$/i

/** Whether a ZIP holds a board's layers and its holes, by the names of its files. */
export async function isFabricationPackage(zip: string): Promise<boolean> {
  const names = await zipNames(zip)
  return (
    names.some((name) => DRILL_FILE.test(name)) && names.some((name) => LAYER_FILE.test(name) && !DRILL_FILE.test(name))
  )
}

const TAIL_BYTES = 256 * 1024
const END_RECORD = 22
const DIRECTORY_ENTRY = 46

/**
 * The names in a ZIP, by the directory at its end. Those of one with thousands of files are left out, since that is no package
 * for a manufacturer, and so are those of a file that is no ZIP.
 */
async function zipNames(path: string): Promise<string[]> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const start = Math.max(0, size - TAIL_BYTES)
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size - start), 0, size - start, start)
    const tail = buffer.subarray(0, bytesRead)
    const end = tail.lastIndexOf('PK\x05\x06')
    if (end < 0 || end + END_RECORD > tail.length) return []
    const names: string[] = []
    let at = end - tail.readUInt32LE(end + 12)
    while (at >= 0 && at + DIRECTORY_ENTRY <= end && tail.toString('latin1', at, at + 4) === 'PK\x01\x02') {
      const nameEnd = at + DIRECTORY_ENTRY + tail.readUInt16LE(at + 28)
      names.push(tail.toString('utf8', at + DIRECTORY_ENTRY, nameEnd))
      at = nameEnd + tail.readUInt16LE(at + 30) + tail.readUInt16LE(at + 32)
    }
    return names
  } finally {
    await file.close()
  }
}
