import { Button } from '../../kit/button.tsx'
import { Select } from '../../kit/field.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { revisionOptions } from './revision-choice.ts'
import type { Revisions } from './use-revisions.ts'

interface Props {
  revisions: Revisions
  /** How the comparison on show has ended. */
  status: string
}

/** Which revisions are compared, and the button that saves the board as one more. */
export function RevisionBar({ revisions, status }: Props) {
  const { choice, choose, hasHistory, canAct, isBusy, isComparing, isSaving, onCompare, savePoint } = revisions
  const options = revisionOptions(choice).map(({ ref, label }) => (
    <option key={ref} value={ref}>
      {label}
    </option>
  ))
  return (
    <div className="flex flex-none flex-wrap items-center gap-2 px-(--zq-canvas-gutter) pb-2.5">
      {hasHistory && (
        <>
          <label className="flex min-w-0 items-center gap-2 text-sm text-muted">
            From
            <Select
              size="sm"
              aria-label="From revision"
              className="field-sizing-content max-w-72 text-fg"
              value={choice.from}
              onChange={({ target }) => choose({ from: target.value })}
            >
              {options}
            </Select>
          </label>
          <label className="flex min-w-0 items-center gap-2 text-sm text-muted">
            To
            <Select
              size="sm"
              aria-label="To revision"
              className="field-sizing-content max-w-72 text-fg"
              value={choice.to}
              onChange={({ target }) => choose({ to: target.value })}
            >
              {options}
            </Select>
          </label>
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
