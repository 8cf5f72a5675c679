import type { Check } from '../../../data/accessors/certain.ts'
import { useSettledValue } from '../../../data/accessors/settled-value.ts'

/** In milliseconds. */
const QUICK = 500

/**
 * Every change of the project asks all of them again, and an agent at work changes it again and again. So the last answers
 * count until the new ones, unless these are long in coming: else texts and buttons would flicker under the user's hands.
 */
export function useSteady(checks: readonly Check<unknown>[]): <Answer>(check: Check<Answer>) => Check<Answer> {
  const isAsking = checks.some(({ isFetching }) => isFetching)
  const isLong = useSettledValue(isAsking, QUICK) === true && isAsking
  return ({ data, isFetching, isError }) => ({
    data,
    isFetching: isFetching && (isLong || data === undefined),
    isError,
  })
}
