/*
 * Connects the fit review to the designer's state. It shows the error of a failed check, the
 * findings of a report, or, with neither, what is still missing; an error and a report can stand
 * together. Clicks on the findings go to functions that change the designer, and the panel then
 * renders again from the new state.
 */
import { useStore } from 'zustand'
import { Field, Select } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { type DesignerState, readinessOf } from '../design/designer-state.ts'
import { EnclosureFitReview } from './enclosure-fit-review.tsx'
import { FitProblem } from './fit-problem.tsx'
import { navigateIssue } from './navigate-issue.ts'
import { clearIssue, placeLabel, reviewItems, reviewTarget, selectedItem, showIssue } from './review-focus.ts'

/** What the fit check has found, or why it couldn't. */
export function FitReviewPanel({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { fitError, focusedIssue, report } = state
  return (
    <>
      {fitError && (
        <FitProblem title="Fit check could not finish" blocked>
          <p role="alert" className="wrap-anywhere">
            {fitError}
          </p>
        </FitProblem>
      )}
      {!report && !fitError && <p role="status">{whatIsMissing(state)}</p>}
      {report && (
        <EnclosureFitReview
          report={report}
          detail={readinessOf(state).detail}
          focusedIssue={focusedIssue}
          partPicker={!state.advanced && <PartPicker designer={designer} state={state} />}
          canShowIssue={(issue) => reviewTarget(state, issue) !== null}
          onShowIssue={(issue) => showIssue(designer, issue)}
          onClearIssue={() => clearIssue(designer)}
          onNavigate={(destination, issue) => navigateIssue(designer, destination, issue)}
        />
      )}
    </>
  )
}

/** Why there is nothing to review yet, and what brings it about. */
function whatIsMissing({ design, fitState, models }: DesignerState): string {
  // An empty design comes first, as no waiting would bring a report for it. A design that isn't
  // loaded yet falls through to the texts below.
  if (design?.boards.length === 0) return 'Choose a board for this case. Its fit is checked right away.'
  // An error in the models goes before the state of the check, and `||` passes over empty texts to
  // the next one.
  return models.error || fitState || 'Checking fit…'
}

/**
 * Lets the user choose among the places from `reviewItems`; with fewer than two there is nothing
 * to choose.
 */
function PartPicker({ designer, state }: { designer: EnclosureDesigner; state: DesignerState }) {
  const items = reviewItems(state)
  if (items.length < 2) return null
  return (
    <Field label="Part">
      <Select
        size="sm"
        aria-label="Part to review"
        aria-labelledby={undefined}
        value={selectedItem(items, state)}
        onChange={({ currentTarget }) => {
          // The options carry indexes into `items`, which come back as text: "1" picks the second.
          // The target is passed along, since the issue alone wouldn't tell which of its places is
          // meant.
          const { issue, target } = items[Number(currentTarget.value)]!
          showIssue(designer, issue, target)
        }}
      >
        {items.map(({ id, target }, index) => (
          <option key={id} value={index}>
            {placeLabel(target, index)}
          </option>
        ))}
      </Select>
    </Field>
  )
}
