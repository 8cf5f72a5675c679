import { open, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'

const PART_FILE = /^\.orvenix-(\d+)-\d+\.part$/
let count = 0

/** Whether a file of this name is still being written. */
export const isPartFile = (name: string): boolean => PART_FILE.test(name)

/**
 * Writes a new file into the folder, to be renamed to its real name: there is always the old file or the whole new one.
 * Its name tells another process whether somebody still writes it.
 */
export async function writePartFile(
  folder: string,
  chunks: AsyncIterable<Uint8Array | string> | Iterable<Uint8Array | string>,
): Promise<string> {
  const file = join(folder, `.orvenix-${process.pid}-${count++}.part`)
  const handle = await open(file, 'wx', 0o666)
  try {
    for await (const chunk of chunks) await handle.write(chunk as string)
    await handle.sync() // unflushed, a power failure may leave the name without its bytes
    await handle.close()
    return file
  } catch (error) {
    await handle.close().catch(() => {})
    await rm(file, { force: true })
    throw error
  }
}

/** Deletes a part file whose process has ended. */
export async function removeLeftover(file: string): Promise<void> {
  try {
    process.kill(Number(PART_FILE.exec(basename(file))?.[1]), 0)
  } catch {
    await rm(file, { force: true })
  }
}
