import type { Check } from '../../../data/accessors/certain.ts'

/** How a saved file stands to the design from which it was made. */
export interface Standing {
  status: string
  /** Somebody should look at it. */
  warning: boolean
}

/** What a check has found, or that it is still at work or has failed. */
export function told<Data>(
  { data, isFetching, isError }: Check<Data>,
  [asking, failed]: readonly [string, string],
  labelOf: (data: Data | undefined) => string,
): string {
  if (isFetching || (data === undefined && !isError)) return asking
  return isError ? failed : labelOf(data)
}

/** `isCompared`: the last check has compared them, and nothing has changed since. */
export const comparisonText = (isCompared: boolean): string =>
  `PCB and schematic · ${isCompared ? 'compared by the last check' : 'not compared'}`

export const NOT_ASKED: Check<never> = { isFetching: false, isError: false }
