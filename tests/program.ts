import { existsSync } from 'node:fs'
import { chmod, copyFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { findProgram } from '@orvenix/common/node/programs'

/** Writes a small program in JavaScript that can be started like any other, and gives its path. */
export async function writeProgram(folder: string, name: string, source: string): Promise<string> {
  const script = join(folder, `${name}.cjs`)
  await writeFile(script, `#!${process.execPath}\n${source}`)
  await chmod(script, 0o755)
  if (process.platform !== 'win32') return script
  // Windows starts no scripts. `npm run windows` brings a program that runs the one beside it.
  const launcher = process.env['SCRIPT_LAUNCHER']
  if (!launcher) throw new Error('This test needs "npm run windows" on Linux.')
  const program = join(folder, `${name}.exe`)
  // A link couldn't be removed while another test runs it, and a program that runs can't be written.
  if (!existsSync(program)) await copyFile(launcher, program)
  return program
}

/** Tests with repositories need it. */
export const hasGit = findProgram(['git']) !== null
