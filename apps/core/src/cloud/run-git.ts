import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { foreignEnvironment } from '../base/foreign-programs.ts'
import { endGroup, forgetGroup, IN_GROUP, watchGroup } from '../base/process-groups.ts'

/** How long Git may take. The first time it may have to fetch the boards of years. */
const PATIENCE_MS = 10 * 60_000

/** Nobody is asked for a password, and addresses can't start programs. */
const ENVIRONMENT = {
  GIT_TERMINAL_PROMPT: '0',
  GIT_ASKPASS: '',
  GCM_INTERACTIVE: 'never',
  GIT_ALLOW_PROTOCOL: 'file:ssh:https:http',
  GIT_NO_LAZY_FETCH: '1',
  SSH_ASKPASS_REQUIRE: 'never',
  LC_ALL: 'C',
}

/** No hooks, whatever the user has set up for repositories of his own, and nothing that goes on afterwards. */
const SETTINGS = {
  'core.hooksPath': '/dev/null',
  'gc.autoDetach': 'false',
  'maintenance.autoDetach': 'false',
  'push.gpgSign': 'false',
  'http.lowSpeedLimit': '1',
  'http.lowSpeedTime': '20',
}

/**
 * For Git at the other end, where that is a folder which this user's own Git works on. There the settings and hooks are those
 * of somebody else: each that could start a program is overruled, and it may belong to anybody then.
 */
const SETTINGS_OF_FOLDERS = {
  'core.hooksPath': '/dev/null',
  'core.alternateRefsCommand': 'true',
  'core.fsmonitor': 'false',
  'receive.autogc': 'false',
  'receive.denyCurrentBranch': 'refuse',
  'safe.directory': '*',
}

const options = (settings: Record<string, string>) =>
  Object.entries(settings).flatMap(([name, value]) => ['-c', `${name}=${value}`])

/** Git has been asked in vain; the message is what it said. */
export class GitFailure extends Error {}

/** Somebody else has pushed a commit in the meantime. */
export class TooLate extends GitFailure {}
const OF_LATENESS = /\[rejected\]/

/** The clone itself is at fault, such as after a power failure. */
export class DamagedClone extends GitFailure {}
const OF_DAMAGE =
  /object file .* is empty|bad object|corrupt|missing (?:blob|tree|commit)|not a (?:tree object|git repository: )|unable to read/i

/** All others name a way to another computer, such as "https:" or "mira@server:cloud.git". */
export const isFolder = (address: string): boolean =>
  /^(?:file:\/\/|[a-z]:[\\/])/i.test(address) || !/^[^/\\]*:/.test(address)

/** How Git is started at the other end, where that is on this computer. */
export function otherEnd(address: string, program: 'upload-pack' | 'receive-pack'): string[] {
  if (!isFolder(address)) return []
  const command = ['git', ...options(SETTINGS_OF_FOLDERS).map((word) => `'${word}'`), program].join(' ')
  return [`--${program}=GIT_ALLOW_PROTOCOL=none GIT_NO_LAZY_FETCH=1 ${command}`]
}

/** What a command answers in a repository without a working folder. */
export async function runGit(folder: string, args: string[], input?: Buffer): Promise<Buffer> {
  // In a session of its own it finds no terminal to ask for passwords.
  const git = spawn('git', [`--git-dir=${folder}`, ...options(SETTINGS), ...args], {
    ...IN_GROUP,
    cwd: dirname(folder), // which is there even when somebody has moved the repository away
    env: { ...foreignEnvironment(), ...ENVIRONMENT },
  })
  // Ended at once, it would leave its locks, also those at the other end.
  watchGroup(git, 'TERM')
  const answer: Buffer[] = []
  const complaints: Buffer[] = []
  git.stdout.on('data', (data: Buffer) => answer.push(data))
  git.stderr.on('data', (data: Buffer) => complaints.push(data))
  git.stdin.on('error', () => {}) // it has ended already, and says why
  const answered = once(git.stdout, 'close')
  const complained = once(git.stderr, 'close')
  const late = setTimeout(() => git.pid && endGroup(git.pid), PATIENCE_MS)
  git.stdin.end(input)
  try {
    const [code, signal] = (await once(git, 'exit')) as [number | null, string | null]
    await answered
    if (code === 0) return Buffer.concat(answer)
    // A connection that SSH keeps open for the next time holds on to this.
    await Promise.race([complained, sleep(500)])
    throw failure(Buffer.concat(complaints).toString().trim(), code, signal)
  } catch (error) {
    throw (error as NodeJS.ErrnoException).code === 'ENOENT' ? new GitFailure('Git is not installed.') : error
  } finally {
    clearTimeout(late)
    if (git.pid) forgetGroup(git.pid)
  }
}

/** Of this computer: what the other end says begins with "remote:". */
const OF_FULL_DISK = /^(?!remote:).*(?:no space left on device|out of diskspace)/im

function failure(said: string, code: number | null, signal: string | null): GitFailure {
  if (signal) return new GitFailure('It didn’t answer in time.')
  if (OF_FULL_DISK.test(said)) return new GitFailure('No space is left on the disk.')
  const Failure = OF_LATENESS.test(said) ? TooLate : OF_DAMAGE.test(said) ? DamagedClone : GitFailure
  return new Failure(inShort(withoutPasswords(said)) || `Git ended with code ${code}.`)
}

const BESIDE_THE_POINT = /^(?:warning:|hint:|From |To |$)/i

/** The reason alone, which mostly comes first. What SSH says may begin with a greeting, and ends with its reason. */
function inShort(said: string): string {
  const lines = said
    .split('\n')
    .map((line) =>
      line
        .replace(/^(?:remote: )?(?:(?:fatal|error): )?/, '')
        .replace(/^ ! \[.*\((.+)\)$/, '$1')
        .trim(),
    )
    .filter((line) => !BESIDE_THE_POINT.test(line))
  const ofSsh = lines.indexOf('Could not read from remote repository.') - 1
  return (lines[ofSsh] ?? lines[0] ?? '').replace(/[^.!?]$/, '$&.')
}

const withoutPasswords = (text: string) => text.replaceAll(/(\w:\/\/)[^/@\s]*@/g, '$1')
