import { counted } from '@orvenix/common/counted'
import type { BoardChecks } from '@orvenix/model/board-checks'

// What saved files say of a board, in a few words. None of them claims that the board is good.

export function boardChecksLabel({ state, failing, unmeasured, regressions, mode }: BoardChecks): string {
  if (state === 'none') return 'A1-A9 not measured yet'
  if (state === 'stale') return 'A1-A9 measured on an earlier board'
  if (failing.length === 0) return passLabel(unmeasured)
  if (regressions.length > 0) return `A1-A9: newly failing ${regressions.join(', ')}`
  if (mode === 'strict') return `A1-A9 failing ${failing.join(', ')}`
  return `No new failure; ${counted(failing.length, 'check')} failed before the work (${failing.join(', ')})`
}

/** Of a measurement in which nothing has failed. */
export const passLabel = (unmeasured: readonly string[] = []): string =>
  unmeasured.length > 0 ? `${unmeasured.join(', ')} not measured, the others pass` : 'A1-A9 pass'

export function boardReviewLabel({ state, open, mustFix = 0 }: NonNullable<BoardChecks['review']>): string {
  switch (state) {
    case 'none':
      return 'Review not run'
    case 'pass':
      return 'Review: every finding settled'
    case 'stale':
      return 'Review: stale, the design changed since'
    case 'errors':
      return 'Review: check errors'
    case 'open': {
      const findings = `${open ?? '?'} ${open === 1 ? 'finding' : 'findings'} open`
      return `Review: ${findings}${mustFix > 0 ? ` (${mustFix} must-fix)` : ''}`
    }
  }
}
