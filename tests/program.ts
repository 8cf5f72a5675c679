import { chmod, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** Writes a small program in JavaScript that can be started like any other, and gives its path. */
export async function writeProgram(folder: string, name: string, source: string): Promise<string> {
  const file = join(folder, `${name}.cjs`)
  await writeFile(file, `#!${process.execPath}\n${source}`)
  await chmod(file, 0o755)
  return file
}
