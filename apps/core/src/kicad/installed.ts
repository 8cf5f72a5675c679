import { execFile } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join, posix, win32 } from 'node:path'
import { promisify } from 'node:util'
import { findProgram } from '@orvenix/common/node/programs'
import { sleep } from '../base/clock.ts'

/** A KiCad on this computer that can be used from the command line. */
export interface Kicad {
  /** What the settings hold and show. */
  path: string
  /** Such as "9.0.2". */
  version: string
  major: number
  /** The program, and what stands before the arguments of each call. */
  start: [program: string, ...first: string[]]
}

/** The first version that checks boards and exports models without its window. */
const FIRST_MAJOR = 8
const ANSWER_MS = 10_000
const FLATPAK = 'org.kicad.KiCad'

/** Whether a version can fill zones from the command line. */
export const canRefill = ({ major }: Kicad): boolean => major >= 10

/** The KiCad to work with: that of the settings if there is one, else the newest, which reads the most boards. */
export async function findKicad(chosen: string | null): Promise<Kicad | undefined> {
  return chosen ? inspect(chosen) : (await installedKicads())[0]
}

/** All that can be used, the newest first. */
async function installedKicads(): Promise<Kicad[]> {
  const found = await Promise.all(placesHere().map(inspect))
  return found.filter((kicad) => kicad !== undefined).toSorted(newestFirst)
}

export interface KicadReadiness {
  /** Whether the settings should name another KiCad. Without any KiCad nothing is missing: we do its work ourselves. */
  needsSetup: boolean
  exporter?: { version: string }
  suggested?: { path: string; version: string }
}

/** Whether the chosen KiCad can read boards that were saved by these major versions, and which one could. */
export async function kicadReadiness(chosen: string | null, saved: number[]): Promise<KicadReadiness> {
  const [current, [newest]] = [await findKicad(chosen), await installedKicads()]
  const reads = (kicad: Kicad | undefined) => kicad !== undefined && saved.every((major) => major <= kicad.major)
  const needsSetup = (chosen !== null || current !== undefined) && !reads(current)
  const better = needsSetup && newest?.path !== current?.path && reads(newest) ? newest : undefined
  return {
    needsSetup,
    exporter: current && { version: current.version },
    suggested: better && { path: better.path, version: better.version },
  }
}

/** Where KiCad's installers put its command-line program, unless KICAD_CLI names it. `list` gives the names in a folder, none for a missing one. */
export function kicadPlaces(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  home: string,
  list: (folder: string) => string[],
): string[] {
  const given = env['KICAD_CLI']
  if (given !== undefined) return given ? [given] : []
  const usual = () => {
    if (platform === 'win32') {
      const installers = [env['ProgramFiles'], env['LOCALAPPDATA'] && win32.join(env['LOCALAPPDATA'], 'Programs')]
      return installers.flatMap((folder) => {
        const kicad = folder && win32.join(folder, 'KiCad')
        return kicad ? list(kicad).map((version) => win32.join(kicad, version, 'bin', 'kicad-cli.exe')) : []
      })
    }
    if (platform === 'darwin') {
      // Several versions stand side by side when somebody has renamed their folders.
      return ['/Applications', posix.join(home, 'Applications')].flatMap((folder) =>
        list(folder)
          .filter((name) => /^kicad/i.test(name))
          .map((name) =>
            posix.join(folder, name, name.endsWith('.app') ? '' : 'KiCad.app', 'Contents/MacOS/kicad-cli'),
          ),
      )
    }
    const exported = ['/var/lib/flatpak', posix.join(home, '.local/share/flatpak')]
    return ['/usr/bin/kicad-cli', '/usr/local/bin/kicad-cli', ...exported.map((to) => `${to}/exports/bin/${FLATPAK}`)]
  }
  return [platform === 'win32' ? 'kicad-cli.exe' : 'kicad-cli', ...usual()]
}

const placesHere = () => kicadPlaces(process.platform, process.env, homedir(), namesIn)

const known = new Map<string, Promise<Kicad | undefined>>()
/** What has gone wrong with programs that are there, by their paths. */
const failures = new Map<string, string>()

/** Why `findKicad` has just found none although there is one. */
export const kicadFailure = (chosen: string | null): string | undefined =>
  (chosen ? [chosen] : placesHere()).map((place) => failures.get(findProgram([place]) ?? '')).find(Boolean)

/** How long after a failure a program is asked again. The first start after booting may take longer than anybody waits. */
const REST_MS = 10_000

/** Asks a program once which version it is; again only after it has been replaced or hasn't answered. */
function inspect(place: string): Promise<Kicad | undefined> {
  const path = findProgram([place])
  if (!path) return Promise.resolve(undefined)
  const { mtimeMs, size } = statSync(path)
  const stamp = `${path} ${mtimeMs} ${size}`
  let answer = known.get(stamp)
  if (!answer) {
    answer = ask(path).catch((error: Error & { killed?: boolean }) => {
      const reason = error.killed ? `it hasn’t answered within ${ANSWER_MS / 1000} seconds.` : error.message.trim()
      failures.set(path, `KiCad can’t be used: ${reason}`)
      void sleep(REST_MS).then(() => {
        known.delete(stamp)
        failures.delete(path)
      })
      return undefined
    })
    known.set(stamp, answer)
  }
  return answer
}

async function ask(path: string): Promise<Kicad | undefined> {
  // What Flatpak puts on the search path opens KiCad's window; its other programs are started like this.
  const start: Kicad['start'] =
    basename(path) === FLATPAK ? ['flatpak', 'run', '--die-with-parent', '--command=kicad-cli', FLATPAK] : [path]
  const [program, ...first] = start
  const { stdout } = await promisify(execFile)(program, [...first, 'version'], {
    timeout: ANSWER_MS,
    windowsHide: true,
  })
  const version = /\d+\.\d+(\.\d+)?/.exec(stdout)?.[0]
  const major = parseInt(version ?? '0', 10)
  return version && major >= FIRST_MAJOR ? { path, version, major, start } : undefined
}

const newestFirst = (a: Kicad, b: Kicad) => b.version.localeCompare(a.version, 'en', { numeric: true })

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}

/** The major version of the KiCad that saved a board or sheet; undefined before KiCad 8, whose files all can read. */
export const savedBy = (text: string): number | undefined => {
  const version = /\(generator_version "(\d+)/.exec(text.slice(0, 1000))?.[1]
  return version === undefined ? undefined : Number(version)
}

/** The folder in which KiCad keeps the user's own settings and library tables. */
export function userSettings(
  { start, version }: Kicad,
  env: NodeJS.ProcessEnv = process.env,
  home = homedir(),
): string {
  const name = version.split('.').slice(0, 2).join('.')
  if (start[0] === 'flatpak') return join(home, '.var/app', FLATPAK, 'config/kicad', name)
  if (env['KICAD_CONFIG_HOME']) return join(env['KICAD_CONFIG_HOME'], name)
  if (process.platform === 'win32') return join(env['APPDATA'] ?? join(home, 'AppData/Roaming'), 'kicad', name)
  if (process.platform === 'darwin') return join(home, 'Library/Preferences/kicad', name)
  return join(env['XDG_CONFIG_HOME'] ?? join(home, '.config'), 'kicad', name)
}
