import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const PATIENCE_MS = 5000
const MARK = 'search path: ' // the shell may greet first

/** The search path of the user's terminal. A Mac starts applications without it, and agents often lie on it alone. */
export async function loginPath(shell = process.env['SHELL'] || '/bin/zsh'): Promise<string | undefined> {
  try {
    const args = ['-ilc', `printf '${MARK}%s' "$PATH"`]
    const { stdout } = await promisify(execFile)(shell, args, { timeout: PATIENCE_MS })
    return stdout.split(MARK)[1]
  } catch {
    return undefined
  }
}
