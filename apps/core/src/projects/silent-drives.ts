import { Refusal } from '../base/refusal.ts'

/** A disk may have to wake up first. */
const PATIENCE_MS = 4000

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
  const found = look()
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      silent.add(folder)
      const answered = () => silent.delete(folder)
      found.then(answered, answered)
      reject(new SilentDrive(folder))
    }, PATIENCE_MS)
  })
  try {
    return await Promise.race([found, late])
  } finally {
    clearTimeout(timer)
  }
}
