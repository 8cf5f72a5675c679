/*
 * Lists board comments with their status, question, answer and buttons. The list holds no comment
 * data of its own: it hands the callbacks on to each item, and a click reports the comment to the
 * caller, which does the work. One key handler on the list serves the buttons of all items, so
 * focus can move between comments as well as along a row.
 */
import type { BoardComment, CommentStatus, CommentView } from '@orvenix/model/comments'
import { type KeyboardEvent, useRef } from 'react'
import { commentAnchorLabel } from '../../drawings/pins/comment-anchors.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { cardDestination } from '../../outputs/library/card-keys.ts'
import { hasUnverifiedOrigin } from './comment-filter.ts'

/**
 * As a Record over CommentView, this stops compiling when a view is added without a name here.
 */
const VIEW_NAMES: Record<CommentView, string> = { pcb: 'PCB', schematic: 'Schematic', '3d': '3D', product: 'Product' }

interface Props {
  comments: readonly BoardComment[]
  /** Whether a change of status is being saved. */
  isSaving: boolean
  /**
   * Decides whether the button for the drawing exists at all; it isn't merely disabled.
   */
  canShow: (comment: BoardComment) => boolean
  onShow: (comment: BoardComment) => void
  onAsk: (comment: BoardComment) => void
  onStatus: (comment: BoardComment, status: CommentStatus) => void
}

/** Questions with their answers. Their buttons are one tab stop, and arrow keys lead from one comment to the next. */
export function CommentList({ comments, ...actions }: Props) {
  // Shared with the roving focus, which handles the keys that the list's own handler passes on.
  const listRef = useRef<HTMLUListElement>(null)
  const moveInRow = useRovingFocus(listRef)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Only up and down are handled here, since they need the positions of the buttons on screen.
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return moveInRow(event)
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    // Measured at each key press, as wrapping and window width move the buttons. The places keep
    // the order of the buttons, so an index into one is an index into the other.
    const places = buttons.map((button) => button.getBoundingClientRect())
    const to = cardDestination(places, buttons.indexOf(event.target as HTMLButtonElement), event.key)
    // Without a destination the focus stays and the key keeps its default effect.
    if (to === undefined) return
    // Otherwise the arrow key would also scroll the page while the focus moves.
    event.preventDefault()
    buttons[to]?.focus()
  }
  return (
    <ul ref={listRef} className="zq-card mt-4 flex-none select-text" aria-label="Comments" onKeyDown={onKeyDown}>
      {comments.map((comment) => (
        <CommentItem key={comment.id} comment={comment} {...actions} />
      ))}
    </ul>
  )
}

function CommentItem({
  comment,
  isSaving,
  canShow,
  onShow,
  onAsk,
  onStatus,
}: Omit<Props, 'comments'> & { comment: BoardComment }) {
  const { anchor, status, question, answer } = comment
  // Only "resolved" offers Reopen, which asks for "open". Any other status offers Resolve.
  const isResolved = status === 'resolved'
  return (
    <li className="flex flex-wrap items-start gap-x-6 gap-y-2 border-t border-line px-4 py-3.5 [contain-intrinsic-height:auto_88px] [content-visibility:auto] first:border-0">
      <div className="min-w-0 flex-[1_1_24rem] wrap-anywhere">
        <p className="flex items-center gap-2 text-sm text-muted">
          <span className="truncate">{`${VIEW_NAMES[anchor.view]} · ${commentAnchorLabel(anchor)}`}</span>
          <span className="flex flex-none items-center gap-1.5">
            <i className="zq-dot" data-tone={status === 'open' ? 'accent' : undefined} />
            {status}
          </span>
        </p>
        {hasUnverifiedOrigin(anchor) && (
          <p className="zq-hint mt-1 text-warning">
            Drawing origin unverified · Confirm this pin on an updated PCB preview.
          </p>
        )}
        <h2 className="mt-1 text-md whitespace-pre-wrap">{question}</h2>
        {answer && <p className="mt-0.5 max-w-180 text-md text-pretty whitespace-pre-wrap">{answer}</p>}
      </div>
      <div className="-mx-2.5 flex flex-none flex-wrap" role="group" aria-label={question}>
        {canShow(comment) && (
          <Button variant="ghost" size="sm" onClick={() => onShow(comment)}>
            <Icon name="pin" width={16} height={16} aria-hidden />
            Show on drawing
          </Button>
        )}
        <Button variant="ghost" size="sm" onClick={() => onAsk(comment)}>
          <Icon name="sparkles" width={16} height={16} aria-hidden />
          Ask about this
        </Button>
        <Button
          variant="ghost"
          size="sm"
          disabled={isSaving}
          onClick={() => onStatus(comment, isResolved ? 'open' : 'resolved')}
        >
          {isResolved ? 'Reopen' : 'Resolve'}
        </Button>
      </div>
    </li>
  )
}
