import { type ChildProcess, spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** Opens an address or a path with the program that the system has for it. Gives an empty text, or what went wrong. */
export function openWithSystem(target: string): Promise<string> {
  if (process.platform === 'win32')
    return outcome(startPowerShell('Start-Process -FilePath $env:TARGET', target), target)
  return openWith(process.platform === 'darwin' ? 'open' : 'xdg-open', target)
}

/** The same with a program that is known. It outlives this one. */
export const openWith = (program: string, target: string): Promise<string> =>
  outcome(spawn(program, [target], { stdio: 'ignore', detached: true }), target)

function outcome(opener: ChildProcess, target: string): Promise<string> {
  opener.unref()
  return new Promise((resolve) => {
    opener.once('error', () => resolve('This system has no program that opens files and addresses.'))
    opener.once('exit', (code) => resolve(code ? `No program could open ${target}.` : ''))
    setTimeout(() => resolve(''), 3000).unref() // some openers stay until the opened program has ended
  })
}

/** The target travels in the environment: spliced into the command it could carry commands of its own. */
const startPowerShell = (command: string, target: string) =>
  spawn('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', command], {
    stdio: 'ignore',
    windowsHide: true,
    env: { ...process.env, TARGET: target },
  })

/** The languages of the user's session, as language tags, the most wanted first. */
export function sessionLanguages(env: NodeJS.ProcessEnv): { system: string; preferred: string[] } {
  const system = Intl.DateTimeFormat().resolvedOptions().locale
  const named = (env['LANGUAGE'] ?? '').split(':').filter(Boolean)
  return {
    system,
    preferred: named.length > 0 ? named.map((name) => name.replace(/\..*/, '').replace('_', '-')) : [system],
  }
}

/** Linux lets each user name the folder; elsewhere only its shown name differs. */
export function downloadsFolder(): string {
  const home = homedir()
  try {
    const config = process.env['XDG_CONFIG_HOME'] || join(home, '.config')
    const named = /^XDG_DOWNLOAD_DIR="(.+)"$/m.exec(readFileSync(join(config, 'user-dirs.dirs'), 'utf8'))?.[1]
    if (named) return named.replace(/^\$HOME(?=\/|$)/, home)
  } catch {
    // no such file: the usual name
  }
  return join(home, 'Downloads')
}
