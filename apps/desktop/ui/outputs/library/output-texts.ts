import { basename } from '../../kit/file-kinds.ts'
import { dayAndTimeText } from '../../kit/times.ts'
import type { OutputTime, SavedOutput } from '../saved/saved-outputs.ts'

/** When it was made, and how that is known. */
export function timeText({ value, ms, basis }: OutputTime): string {
  if (ms === 0) return 'Time unavailable'
  return `${basis === 'exported' ? 'Exported' : 'File saved'} ${dayAndTimeText(value)}`
}

/** Its file's name, behind that of its board in an assembly. */
export const outputName = ({ path, sourceName }: Pick<SavedOutput, 'path' | 'sourceName'>): string =>
  sourceName ? `${sourceName} · ${basename(path)}` : basename(path)
