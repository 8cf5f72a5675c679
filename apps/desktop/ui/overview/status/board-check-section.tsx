/*
 * Renders what the board workflow has measured as one section: a line on the checks, then one on
 * the review and one on requirements still to confirm where there are any, followed by lists of
 * edit candidates and recent checks. The component keeps no state and takes the whole record as
 * its props. Labels for checks and review come from the status-labels functions, while the code
 * here decides which lines appear and which are tinted as open.
 */
import { counted } from '@orvenix/common/counted'
import type { BoardChecks } from '@orvenix/model/board-checks'
import type { ReactNode } from 'react'
import { dayAndTimeText } from '../../kit/times.ts'
import { boardChecksLabel, boardReviewLabel, passLabel } from './status-labels.ts'

/** What the board workflow has measured, lately and before. */
export function BoardCheckSection(checks: BoardChecks) {
  // The lists that may be absent start empty, so their lengths can be read below without a check.
  const {
    state,
    failing,
    unmeasured = [],
    regressions,
    mode,
    at,
    review,
    onboarding,
    candidates = [],
    history = [],
  } = checks
  // A regression counts in every mode, an older failure only in strict mode. With failing A2 and
  // A5, no regressions and mode no-regression this is false, so the two don't tint the line.
  const hasFailed = regressions.length > 0 || (mode === 'strict' && failing.length > 0)
  // A result that isn't current is tinted even when its list of failures is empty.
  const isOpen = state !== 'current' || hasFailed || unmeasured.length > 0
  // Without onboarding, or once it is confirmed, this is 0 and the line is left out.
  const toConfirm = onboarding && !onboarding.confirmed ? onboarding.toConfirm : 0
  return (
    <section aria-label="Board acceptance checks" className="flex flex-col gap-2">
      <h2 className="text-lg">Board checks</h2>
      <Line isOpen={isOpen}>{boardChecksLabel(checks)}</Line>
      {review && <Line isOpen={review.state !== 'pass'}>{boardReviewLabel(review)}</Line>}
      {toConfirm > 0 && (
        <Line isOpen>{counted(toConfirm, 'derived requirement')} not yet confirmed against the circuit</Line>
      )}
      <p className="zq-hint">
        Measured by the board workflow on the saved board{at && ` · ${dayAndTimeText(at)}`}. Not a manufacturing
        approval.
      </p>
      {candidates.length > 0 && (
        <Entries title="Edit candidates">
          {candidates.map(({ id, verdict, seconds, collateralNets }) => (
            <li key={id} className="flex flex-wrap gap-x-3">
              <span className="zq-ref">{id}</span>
              <Line isOpen={!verdict.startsWith('PASS')}>{verdict}</Line>
              <span className="text-muted">
                {seconds} s{collateralNets !== 0 && ` · ${collateralNets} other nets changed`}
              </span>
            </li>
          ))}
        </Entries>
      )}
      {history.length > 0 && (
        <Entries title="Recent checks">
          {history.map((measurement) => (
            <li key={measurement.at} className="flex flex-wrap gap-x-3">
              <span className="text-muted tabular-nums">{dayAndTimeText(measurement.at)}</span>
              <Line isOpen={!measurement.pass}>
                {measurement.failing.length > 0
                  ? `failing ${measurement.failing.join(', ')}`
                  : passLabel(measurement.unmeasured)}
              </Line>
              <span className="text-muted">{measurement.current ? 'saved board' : 'earlier board'}</span>
            </li>
          ))}
        </Entries>
      )}
    </section>
  )
}

const Line = ({ isOpen, children }: { isOpen: boolean; children: ReactNode }) => (
  <span className={isOpen ? 'text-warning' : undefined}>{children}</span>
)

/**
 * A fragment, so that heading and list are laid out by the section's own flex column and gap.
 */
const Entries = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <h3 className="mt-2 text-sm font-medium">{title}</h3>
    <ul className="flex flex-col gap-1 text-sm">{children}</ul>
  </>
)
