/*
 * Presents what the source comment tools hold, and keeps no data itself. The same dialog has two
 * faces: with a draft point it is the form for a new pin, without one it is the list with the
 * selected comment. Saving, closing and status changes are calls back into the tools, whose next
 * state decides what is shown.
 */
import { useEffect, useRef } from 'react'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { commentAnchorLabel } from '../../drawings/pins/comment-anchors.ts'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Select, Textarea } from '../../kit/fields/field.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import type { SourceComments } from './source-comments.ts'

/**
 * Cuts the question in the list: of 140 characters the option shows the first 100. The whole text
 * stands below once the comment is selected.
 */
const LISTED_LENGTH = 100

/** The discussion of one board, and the question for a new pin. */
export function SourceCommentsDialog({ comments }: { comments: SourceComments }) {
  // `isSaving` also locks the closing of the dialog, so the outcome of a save is seen where it was
  // begun.
  const { board, directory, isOpen, close, draftPoint, isSaving } = comments
  return (
    <Dialog
      open={isOpen}
      title={draftPoint ? 'Pin a board comment' : 'Board comments'}
      closeDisabled={isSaving}
      onClose={close}
    >
      <div className="flex flex-col gap-4">
        <p className="zq-hint wrap-anywhere">
          Source: {board.sourceId} · {directory}/comments.json. Shared instances use the same discussion.
        </p>
        <Content {...comments} />
      </div>
    </Dialog>
  )
}

/**
 * The order matters: a draft comes before all checks, then the source must be enabled, then the
 * list must be readable and loaded. `Comments` can therefore take an empty list to mean that there
 * are none.
 */
function Content(comments: SourceComments) {
  const { enabled, list, draftPoint, close } = comments
  // Whatever is being found out meanwhile: nobody is interrupted while writing.
  if (draftPoint) return <NewPin point={draftPoint} {...comments} />
  if (!enabled) {
    // The open flag lives in the tools, and changing the tab doesn't clear it; hence the explicit
    // `close()`.
    const review = () => {
      close()
      useUiStore.getState().setBoardTab('updates')
    }
    return (
      <EmptyState title="Board source needs to be checked" action={<Button onClick={review}>Review source</Button>}>
        Return to source review before changing this discussion.
      </EmptyState>
    )
  }
  if (isUnreadable(list)) {
    return <ReadError title="Could not load this board’s comments" query={list} />
  }
  if (list.isPending) return <i role="status" aria-label="Loading" className="zq-spin zq-late size-5 self-center" />
  return <Comments {...comments} />
}

/**
 * Each change of the text goes straight to the shared draft, so it outlives this form. Without
 * `canPin` one can go on writing, but the save button stays disabled, since `canSave` includes it.
 */
function NewPin({ point, question, write, canPin, canSave, isSaving, saveError, save, cancel }: Written) {
  const fieldRef = useRef<HTMLTextAreaElement>(null)
  // Runs once per mount. As the form is mounted when a point is set, the field gets the focus
  // then, and typing doesn't trigger it again.
  useEffect(() => fieldRef.current?.focus(), [])
  return (
    <>
      <p className="tabular-nums">
        {point.x.toFixed(2)}, {point.y.toFixed(2)} mm · saved PCB location
      </p>
      <Textarea
        ref={fieldRef}
        aria-label="Board source comment"
        placeholder="What would you like to ask about this location?"
        rows={4}
        disabled={isSaving}
        value={question}
        onChange={({ target }) => write(target.value)}
      />
      {!canPin && (
        <p role="status" className="text-sm text-warning">
          Refresh the saved PCB preview and source ownership before saving this location.
        </p>
      )}
      {saveError && <ErrorNotice error={saveError} />}
      <div className="zq-actions">
        <Button variant="ghost" disabled={isSaving} onClick={cancel}>
          Cancel
        </Button>
        <Button variant="primary" disabled={!canSave} onClick={save}>
          {isSaving ? 'Saving…' : 'Save pin'}
        </Button>
      </div>
    </>
  )
}

/**
 * Adds a point that can't be null, which `Content` has already checked, so the form needn't test
 * `draftPoint` again.
 */
type Written = SourceComments & { point: Point }

/**
 * `actions` gathers what isn't named here, among it `ask`, `changeStatus` and `close`.
 */
function Comments({ comments, selected, select, ready, isChangingStatus, statusError, ...actions }: SourceComments) {
  if (comments.length === 0) {
    return (
      <EmptyState title="No comments on this source yet">
        Select a location on the PCB, then choose Pin comment.
      </EmptyState>
    )
  }
  // With nothing selected the value is '', which matches the disabled placeholder; it can't be
  // chosen again afterwards. Asking stays possible while a status is being changed. "Show on
  // board" merely closes the dialog and leaves the comment selected, which is why it is offered
  // for PCB anchors alone.
  return (
    <>
      <Select
        aria-label="Board source comment"
        value={selected?.id ?? ''}
        onChange={({ target }) => select(target.value)}
      >
        <option value="" disabled>
          Choose a comment…
        </option>
        {comments.map(({ id, status, question }) => (
          <option key={id} value={id}>
            {status} · {question.slice(0, LISTED_LENGTH)}
          </option>
        ))}
      </Select>
      {selected && (
        <div className="flex flex-col gap-3 wrap-anywhere select-text">
          <p className="text-sm text-muted">
            {selected.anchor.view} · {commentAnchorLabel(selected.anchor)} · {selected.status}
          </p>
          <p className="font-medium whitespace-pre-wrap">{selected.question}</p>
          {selected.answer && <p className="whitespace-pre-wrap">{selected.answer}</p>}
          <div className="flex flex-wrap gap-2">
            <Button variant="primary" size="sm" onClick={actions.ask}>
              Ask Tallvine
            </Button>
            <Button size="sm" disabled={!ready || isChangingStatus} onClick={actions.changeStatus}>
              {selected.status === 'resolved' ? 'Reopen' : 'Resolve'}
            </Button>
            {selected.anchor.view === 'pcb' && (
              <Button variant="ghost" size="sm" onClick={actions.close}>
                Show on board
              </Button>
            )}
          </div>
          <p className="zq-hint">
            Pins record discussion. Recheck the latest source before relying on their locations or answers.
          </p>
        </div>
      )}
      {statusError && <ErrorNotice error={statusError} />}
    </>
  )
}
