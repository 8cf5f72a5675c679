import { type ChildProcess, execFile, spawn, spawnSync } from 'node:child_process'

const ON_WINDOWS = process.platform === 'win32'

/** For `spawn`: whatever the program starts belongs to a group that can be ended as a whole. */
export const IN_GROUP = { detached: !ON_WINDOWS, windowsHide: true }

/** Programs at work for this core service, by the number of their process. None outlives it, however that ends. */
const groups = new Set<number>()
process.on('exit', () => groups.forEach((pid) => endGroup(pid, true)))

/** To be called for a program that was started `IN_GROUP`. */
export function watchGroup({ pid }: ChildProcess): void {
  if (!pid) return // it could not be started
  groups.add(pid)
  tellGuard(`+ ${pid}`)
}

/** To be called once the program has ended. On Windows nobody finds any more what it has left behind. */
export function forgetGroup(pid: number): void {
  if (!groups.has(pid)) return
  if (!ON_WINDOWS) endGroup(pid)
  groups.delete(pid)
  tellGuard(`- ${pid}`)
}

/** Ends a program and everything that it has started, at once. */
export function endGroup(pid: number, waits = false): void {
  if (!groups.has(pid)) return // its number may belong to another program by now
  if (ON_WINDOWS) {
    const args = ['/pid', String(pid), '/t', '/f']
    if (waits) spawnSync('taskkill', args, { stdio: 'ignore', windowsHide: true })
    else execFile('taskkill', args, { windowsHide: true }, () => {})
    return
  }
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    // all of it has ended
  }
}

/** Outlives a core service that is killed or runs out of memory, and ends what that has left at work. */
const GUARD = `trap '' HUP INT TERM
groups=' '
while read -r change pid; do
  case $change in
    +) groups="$groups$pid " ;;
    -) groups="\${groups%% $pid *} \${groups#* $pid }" ;;
  esac
done
for pid in $groups; do kill -9 "-$pid"; done`

let guard: ChildProcess | undefined

function tellGuard(line: string): void {
  if (ON_WINDOWS) return // there the system ends what this process has started itself
  if (!guard) {
    guard = spawn('/bin/sh', ['-c', GUARD], {
      cwd: '/',
      env: {},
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
