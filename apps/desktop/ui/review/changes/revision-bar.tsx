/*
 * Lets the user pick two revisions, compare them, or save the board as a new point. The state and
 * the actions live in `revisions`; a selector reports just the end that it changes, and the other
 * stays as it was. All buttons are disabled together while `canAct` is false.
 */
import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { type RevisionChoice, revisionOptions } from './revision-choice.ts'
import type { Revisions } from './use-revisions.ts'

interface Props {
  revisions: Revisions
  /** How the comparison on show has ended. */
  status: string
}

/** Which revisions are compared, and the button that saves the board as one more. */
export function RevisionBar({ revisions, status }: Props) {
  const { choice, choose, hasHistory, canAct, isBusy, isComparing, isSaving, onCompare, savePoint } = revisions
  // Without a history, saving a point is the one action left, so that button becomes the primary
  // one; later `Compare` takes that rank.
  return (
    <div className="flex flex-none flex-wrap items-center gap-2 px-(--zq-canvas-gutter) pb-2.5">
      {hasHistory && (
        <>
          <RevisionSelect label="From" choice={choice} value={choice.from} onChoose={(from) => choose({ from })} />
          <RevisionSelect label="To" choice={choice} value={choice.to} onChoose={(to) => choose({ to })} />
          <Button variant="primary" size="sm" disabled={!canAct} onClick={() => void onCompare()}>
            {isComparing ? 'Comparing…' : 'Compare'}
          </Button>
        </>
      )}
      <Button
        variant={hasHistory ? 'secondary' : 'primary'}
        size="sm"
        disabled={!canAct}
        onClick={() => void savePoint()}
      >
        {isSaving ? 'Saving point…' : 'Save comparison point'}
      </Button>
      {isBusy && <Spinner />}
      <p role="status" className="ml-auto truncate text-sm text-muted">
        {status}
      </p>
    </div>
  )
}

interface SelectProps {
  label: string
  choice: RevisionChoice
  value: string
  onChoose: (ref: string) => void
}

/**
 * `value` needs an option with the same ref. `revisionOptions` adds the chosen `from` and `to` to
 * the listed revisions, so a revision that is no longer listed can still be shown.
 */
const RevisionSelect = ({ label, choice, value, onChoose }: SelectProps) => (
  <label className="flex min-w-0 items-center gap-2 text-sm text-muted">
    {label}
    <Select
      size="sm"
      aria-label={`${label} revision`}
      className="field-sizing-content max-w-96 text-fg"
      value={value}
      onChange={({ target }) => onChoose(target.value)}
    >
      {revisionOptions(choice).map(({ ref, label: title }) => (
        <option key={ref} value={ref}>
          {title}
        </option>
      ))}
    </Select>
  </label>
)
