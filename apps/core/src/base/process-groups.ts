import { type ChildProcess, execFile, spawn, spawnSync } from 'node:child_process'
import { promisify } from 'node:util'

const ON_WINDOWS = process.platform === 'win32'

/** For `spawn`: whatever the program starts belongs to a group that can be ended as a whole. */
export const IN_GROUP = { detached: !ON_WINDOWS, windowsHide: true }

/** KILL ends a program at once. Asked by TERM, one takes away its locks, which would keep others out for good. */
type End = 'KILL' | 'TERM'

/** Programs at work for this core service, by the number of their process. None outlives it, however that ends. */
const groups = new Map<number, End>()
if (ON_WINDOWS) process.on('exit', () => groups.forEach((_end, pid) => endGroup(pid, true)))

/** To be called for a program that was started `IN_GROUP`. */
export function watchGroup({ pid }: ChildProcess, end: End = 'KILL'): void {
  if (!pid) return // it could not be started
  groups.set(pid, end)
  tellGuard(`${end} ${pid}`)
}

/** To be called once the program has ended. On Windows nobody finds any more what it has left behind. */
export function forgetGroup(pid: number): void {
  if (!groups.has(pid)) return
  if (!ON_WINDOWS) endGroup(pid)
  groups.delete(pid)
  tellGuard(`- ${pid}`)
}

/** Ends a program and everything that it has started. */
export function endGroup(pid: number, waits = false): void {
  const end = groups.get(pid)
  if (!end) return // its number may belong to another program by now
  if (ON_WINDOWS) {
    const args = ['/pid', String(pid), '/t', '/f']
    if (waits) spawnSync('taskkill', args, { stdio: 'ignore', windowsHide: true })
    else execFile('taskkill', args, { windowsHide: true }, () => {})
    return
  }
  kill(pid, end)
}

function kill(group: number, end: End): void {
  try {
    process.kill(-group, `SIG${end}`)
  } catch {
    // all of it has ended
  }
}

/** Prints the groups of all that the programs have started which lead these groups. */
const BELOW = `below() {
  ps -A -o pid=,ppid=,pgid= | awk -v "groups=$*" '
    BEGIN { for (i = split(groups, list); i > 0; i--) known[list[i]] }
    { parent[$1] = $2; group[$1] = $3 }
    END {
      for (pid in parent) for (at = pid; at > 1 && at in parent; at = parent[at])
        if (group[at] in known) { print group[pid]; break }
    }' | sort -u
}`

/**
 * Agents start their commands in groups of their own, which are found only as long as the agent is there: to be called before
 * it is asked to end. What this gives ends those that haven't ended with it.
 */
export async function groupsBelow(pid: number): Promise<() => void> {
  if (ON_WINDOWS || !groups.has(pid)) return () => {}
  const found = await promisify(execFile)('/bin/sh', ['-c', `${BELOW}; below ${pid}`]).catch(() => undefined)
  return () =>
    found?.stdout
      .split('\n')
      .filter(Boolean)
      .forEach((group) => kill(Number(group), 'KILL'))
}

/**
 * Ends what is at work when the core service ends, also when that is killed or runs out of memory. Programs that end by
 * themselves then are stopped first, so that what they have started is still found.
 */
const GUARD = `trap '' HUP INT TERM
${BELOW}
groups=' '
asked=' '
while read -r change pid; do
  case $change in
    KILL) groups="$groups$pid " ;;
    TERM) asked="$asked$pid " ;;
    -) case $asked in
      *" $pid "*) asked="\${asked%% $pid *} \${asked#* $pid }" ;;
      *) groups="\${groups%% $pid *} \${groups#* $pid }" ;;
    esac ;;
  esac
done
for pid in $asked; do kill -TERM "-$pid"; done
for pid in $groups; do kill -STOP "-$pid"; done
for pid in $groups $(below $groups); do kill -KILL "-$pid"; done`

let guard: ChildProcess | undefined

function tellGuard(line: string): void {
  if (ON_WINDOWS) return // there the system ends what this process has started itself
  if (!guard) {
    guard = spawn('/bin/sh', ['-c', GUARD], {
      cwd: '/',
      env: { PATH: '/usr/bin:/bin' },
      detached: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    guard.on('error', () => {})
    guard.stdin?.on('error', () => {})
    guard.unref()
    ;(guard.stdin as unknown as { unref(): void }).unref()
  }
  guard.stdin?.write(`${line}\n`)
}
