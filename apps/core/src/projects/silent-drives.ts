import { dirname } from 'node:path'
import { Refusal } from '../base/refusal.ts'

/** A disk may have to wake up first. */
const PATIENCE_MS = 4000
/** Half of the threads that read files: the others stay for other drives. */
const MOST_AT_ONCE = 8

/** Folders on drives that haven't answered in time, such as those of a network that is out of reach. */
const silent = new Set<string>()

export class SilentDrive extends Refusal {
  constructor(folder: string) {
    super(404, 'project_not_found', `The drive of ${folder} doesn’t answer.`)
  }
}

export const isSilent = (folder: string): boolean => silent.has(folder)

/**
 * What `look` finds in a folder. A drive that doesn't answer is asked nothing more until it does: each question would hold one
 * of the few threads that read files, and soon no other project could be opened.
 */
export async function inTime<T>(folder: string, look: () => Promise<T>): Promise<T> {
  if (silent.has(folder)) throw new SilentDrive(folder)
  const found = inTurn(dirname(folder), look)
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_resolve, reject) => {
    const giveUp = () => {
      silent.add(folder)
      const answered = () => silent.delete(folder)
      found.then(answered, answered)
      reject(new SilentDrive(folder))
    }
    // In two halves: after a sleep of the whole computer the first one ends before any answer can come in.
    timer = setTimeout(() => (timer = setTimeout(giveUp, PATIENCE_MS / 2)), PATIENCE_MS / 2)
  })
  try {
    return await Promise.race([found, late])
  } finally {
    clearTimeout(timer)
  }
}

/** By the folder above them: the projects of a drive lie side by side. */
const turns = new Map<string, { free: number; waiting: (() => void)[] }>()

/** Home looks into all projects at once. Those of a drive that doesn't answer must not hold all threads. */
async function inTurn<T>(above: string, look: () => Promise<T>): Promise<T> {
  const turn = turns.get(above) ?? { free: MOST_AT_ONCE, waiting: [] }
  turns.set(above, turn)
  if (turn.free > 0) turn.free--
  else await new Promise<void>((resolve) => turn.waiting.push(resolve))
  try {
    return await look()
  } finally {
    const next = turn.waiting.shift()
    if (next) next()
    else turn.free++
  }
}
