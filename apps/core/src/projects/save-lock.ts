import { mkdir, open, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { isInUse } from '@orvenix/common/node/move-over'

const LOOK_AGAIN_MS = 10
/** Nobody holds a lock for so long who is still there. */
const ABANDONED_MS = 5_000

/**
 * Does the work while nobody else does theirs under the same lock, be it on another computer with the same shared drive. Where
 * no lock can be made, it is done all the same.
 */
export async function withSaveLock<T>(lock: string, work: () => Promise<T>): Promise<T> {
  const isHeld = await hold(lock)
  try {
    return await work()
  } finally {
    if (isHeld) await rm(lock, { force: true }).catch(() => {}) // others will find it abandoned
  }
}

async function hold(lock: string): Promise<boolean> {
  let seen: string | undefined
  for (let since = performance.now(); performance.now() - since < ABANDONED_MS; await sleep(LOOK_AGAIN_MS)) {
    try {
      await (await open(lock, 'wx')).close()
      return true
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'ENOENT') await mkdir(dirname(lock)).catch(() => {})
      else if (code !== 'EEXIST' && !isInUse(error)) return false
    }
    // The clocks of two computers differ, so its age is the time for which it has been the same here.
    const stats = await stat(lock).catch(() => undefined)
    const now = stats && `${stats.ino} ${stats.mtimeMs}`
    if (now !== seen) since = performance.now()
    seen = now
  }
  await rm(lock, { force: true }).catch(() => {})
  return false
}
