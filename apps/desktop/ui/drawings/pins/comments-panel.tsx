/*
 * Lists the pins of a drawing and, below them, shows the one thing at hand: the form for a new
 * pin, the chosen pin with its answer, or a hint on how to begin. The footer starts another pin
 * and hands the unanswered ones over to be asked about. Nothing here keeps state of its own: all
 * parts read the same DrawingComments object and change it through its edit and ask functions.
 */
import { counted } from '@orvenix/common/counted'
import type { BoardComment } from '@orvenix/model/comments'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { commentAnchorLabel, commentMillimetrePoint } from './comment-anchors.ts'
import type { DrawingComments } from './drawing-comments.ts'
import { PinForm } from './pin-form.tsx'
import '../viewer/marks.css'
import './comments.css'

interface Props {
  /**
   * PinList and Footer get this object spread as props, so its field names are their prop names.
   */
  comments: DrawingComments
  onClose: () => void
}

/** The comments on a drawing, beside it: what was asked, what the agent has answered, and the next question. */
export function CommentsPanel({ comments, onClose }: Props) {
  // A draft goes before a chosen pin, and a chosen pin before the hint. While there is a draft the
  // footer is away, so no second pin can be started from it. Closing is blocked while a pin is
  // being saved.
  const { pins, selected, draftPoint, commentMode, isSavingPin } = comments
  return (
    <aside className="zq-panel zq-float zq-pinned-comments" aria-label="Pinned comments">
      <header className="zq-head">
        <h2>Pinned comments</h2>
        <IconButton title="Close comments" size="sm" disabled={isSavingPin} onClick={onClose}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      <div className="zq-body flex flex-col gap-4 select-text">
        {pins.length > 0 && <PinList {...comments} />}
        {draftPoint ? (
          <PinForm comments={comments} />
        ) : selected ? (
          <SelectedPin comments={comments} comment={selected} />
        ) : (
          commentMode && (
            <p className="zq-hint">
              Click a location on the board to add a pin. Collect your comments, then ask the agent about them together.
            </p>
          )
        )}
      </div>
      {!draftPoint && <Footer {...comments} />}
    </aside>
  )
}

/**
 * While a new pin is drafted no row is marked as chosen, even if a pin is still selected. Numbers
 * are positions in the list, counted from 1.
 */
function PinList({ kind, pins, selected, draftPoint, edit }: DrawingComments) {
  const label = `Pins on this ${kind === 'pcb' ? 'PCB' : 'schematic'}`
  const ref = useRef<HTMLDivElement>(null)
  // The effect depends on the id and not on the comment, so a new answer or status for the same
  // pin doesn't scroll the list.
  const chosenId = selected?.id
  // The list gets shorter for the details of the chosen pin, which can be the last.
  useLayoutEffect(() => {
    // By now the list has its lower height but isn't painted yet, so no jump is seen. "nearest"
    // leaves a row that is already in sight where it is.
    if (chosenId) ref.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [chosenId])
  return (
    <div ref={ref}>
      <p className="zq-hint mb-1">{label}</p>
      <List
        label={label}
        items={pins}
        keyOf={pinKey}
        textOf={pinText}
        chosen={selected && !draftPoint ? [selected.id] : []}
        onChoose={([id]) => id && edit.selectInList(id)}
        className={cn('-mx-2.5', (selected || draftPoint) && 'max-h-[30vh]')}
      >
        {(comment) => (
          <>
            <i className="zq-pin flex-none not-italic shadow-none" data-status={comment.status}>
              {pins.indexOf(comment) + 1}
            </i>
            <Tooltip cut text={comment.question} className="min-w-0">
              <span className="block truncate">{comment.question}</span>
            </Tooltip>
            <small>{comment.status === 'resolved' ? 'Resolved' : comment.answer ? 'Answered' : 'Pending'}</small>
          </>
        )}
      </List>
    </div>
  )
}

/**
 * Kept outside the component, so the list gets the same functions at each render.
 */
const pinKey = ({ id }: BoardComment) => id
const pinText = ({ question }: BoardComment) => question

function SelectedPin({ comments, comment }: { comments: DrawingComments; comment: BoardComment }) {
  // The answer is shown whatever the status, so a resolved pin keeps its text here although its
  // row says only "Resolved". An empty answer counts as none and gives way to the hint.
  const { anchor, question, answer, status } = comment
  // The one button goes both ways: a resolved pin is opened again, and any other is resolved.
  const isResolved = status === 'resolved'
  return (
    <div className="border-t border-line pt-3.5 wrap-anywhere first:border-0 first:pt-0">
      <p className="zq-ref text-muted">{commentAnchorLabel(anchor)}</p>
      {anchor.view === 'pcb' && !commentMillimetrePoint(anchor) && (
        <p className="zq-hint mt-1 text-warning">
          This pin’s PCB origin is unverified. Confirm its location on an updated preview before using it for native
          edits.
        </p>
      )}
      <p className="mt-1 font-medium whitespace-pre-wrap">{question}</p>
      <p className={cn('mt-1.5 whitespace-pre-wrap', !answer && 'zq-hint')} role="status">
        {answer || 'Saved. Add more pins, or ask the agent when you’re ready.'}
      </p>
      <Button
        size="sm"
        className="mt-3"
        disabled={comments.isSaving}
        onClick={() => void comments.edit.setStatus(comment, isResolved ? 'open' : 'resolved')}
      >
        {isResolved ? 'Reopen' : 'Resolve'}
      </Button>
    </div>
  )
}

/**
 * "next" is the part of "pending" that fits into one request: with 12 pending and 8 next, the text
 * says that the first 8 fit and the button asks about 8. With nothing pending, a chosen pin can be
 * asked about again.
 */
function Footer({ pending, next, selected, edit, ask, isSaving, statusFailure }: DrawingComments) {
  const addRef = useRef<HTMLButtonElement>(null)
  // Runs once, when the footer appears, so choosing another pin later doesn't pull the focus here.
  useEffect(() => focusIfLost(() => addRef.current), []) // it comes when the form of a new pin goes
  const unanswered = counted(pending.length, 'unanswered pin')
  return (
    <footer className="flex flex-col gap-2">
      <Button
        ref={addRef}
        variant="ghost"
        size="sm"
        className="-ml-2.5 self-start"
        disabled={isSaving}
        onClick={edit.begin}
      >
        <Icon name="plus" width={16} height={16} aria-hidden />
        Add another pin
      </Button>
      {pending.length > 0 ? (
        <>
          <p className="zq-hint">
            {next.length === pending.length
              ? `Send all ${unanswered} in this view as one request.`
              : `The first ${next.length} of ${unanswered} fit into one request. Ask about the others afterwards.`}
          </p>
          <Button variant="primary" size="sm" onClick={() => ask(next)}>
            Ask Tallvine about {counted(next.length, 'pin')}
          </Button>
        </>
      ) : (
        selected && (
          <Button size="sm" onClick={() => ask([selected])}>
            Ask again about this pin
          </Button>
        )
      )}
      {(pending.length > 0 || selected) && (
        <p className="zq-hint">Review the question in Ask Tallvine, then send when ready.</p>
      )}
      {statusFailure !== null && <ErrorNotice error={statusFailure} />}
    </footer>
  )
}
