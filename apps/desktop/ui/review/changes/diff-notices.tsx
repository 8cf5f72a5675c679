/*
 * Stacks the messages about comparing, saving and listing revisions, followed by what the
 * comparison could not cover. The messages are independent, so several can stand together. The
 * state comes from `revisions`, and the one action here is to load the history again after a
 * listing has failed.
 */
import { Button } from '../../kit/button.tsx'
import type { Revisions } from './use-revisions.ts'

interface Props {
  revisions: Revisions
  /** What the comparison on show had to leave out. */
  problems: readonly string[] | undefined
}

/** What went wrong, and what has been done. */
export function DiffNotices({ revisions, problems = [] }: Props) {
  const { comparingFailure, savingFailure, listingFailure, unlisted, isPointSaved, canAct, loadRevisions } = revisions
  // Joins what the listing could not tell with what the comparison left out; a missing `problems`
  // has become an empty list by now, which the spread needs.
  const leftOut = [...unlisted, ...problems]
  // With nothing to tell, the grid has no children, and `empty:hidden` removes its padding too.
  return (
    <div className="grid flex-none gap-1 px-(--zq-canvas-gutter) py-1.5 text-sm empty:hidden">
      {comparingFailure && (
        <p role="alert" className="text-danger">
          {comparingFailure}
        </p>
      )}
      {savingFailure && (
        <p role="alert" className="text-warning">
          {savingFailure}
        </p>
      )}
      {isPointSaved && <p role="status">Comparison point saved. Make a change, then compare it with Current files.</p>}
      {listingFailure && (
        <div className="flex flex-wrap items-center gap-2">
          <p role="alert" className="text-warning">
            Could not load revision history. {listingFailure}
          </p>
          <Button size="sm" disabled={!canAct} onClick={() => void loadRevisions()}>
            Retry revision history
          </Button>
        </div>
      )}
      {leftOut.length > 0 && (
        <ul aria-label="What the comparison leaves out" tabIndex={0} className="max-h-16 overflow-y-auto text-warning">
          {leftOut.map((problem) => (
            <li key={problem}>{problem}</li>
          ))}
        </ul>
      )}
    </div>
  )
}
