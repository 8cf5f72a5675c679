/*
 * Shows a tool call with buttons to approve or deny it, and shrinks to one row with the outcome
 * once that is decided. A press sends the choice, but the card changes its form when
 * `part.decision` comes back changed, so the props decide and not the click. The details of the
 * call stay folded behind a toggle that both forms share, and the focus goes to that toggle when
 * the pressed button disappears.
 */
import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import type { ApprovalDecision } from '@orvenix/model/message-parts'
import { useEffect, useId, useRef, useState } from 'react'
import { useAnswerApproval } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import type { ApprovalPart } from './pending-requests.ts'
import { RawText } from '../tools/raw-text.tsx'
import { isCommandTool, stringifyInput } from '../tools/tool-names.ts'
import './requests.css'

/** A tool call that the agent may make only when the user agrees. The core service says what has been decided. */
export function PendingApprovalCard({ threadId, part }: { threadId: string; part: ApprovalPart }) {
  // `by` tells two kinds of refusal apart: a call that wasn't approved reads 'denied' if `by` is
  // set and 'not answered' if it isn't.
  const { requestId, tool, input, summary, forChat, decision, by } = part
  const { mutate: answer, isPending: isSending, variables, error } = useAnswerApproval()
  const [open, setOpen] = useState(false)
  const id = useId()
  const header = useRef<HTMLButtonElement>(null)
  // A ref, because a change needs no new render. It keeps a card that was decided elsewhere from
  // pulling the focus to itself.
  const pressed = useRef(false)
  const isPending = decision === 'pending'
  // Commands are set in monospace, recognized by the tool or by a `command` field in its input.
  const face = isCommandTool(tool) || record(input)?.['command'] !== undefined ? 'font-mono' : 'font-sans'
  // Acts when `isPending` turns false after a press here. The header is looked up through a
  // function because the toggle of the decided form is a different button from the one before.
  // What `focusIfLost` returns becomes the cleanup of the effect.
  useEffect(() => {
    // The buttons go away with the decision, and the focus with the one that was pressed.
    return isPending || !pressed.current ? undefined : focusIfLost(() => header.current)
  }, [isPending])

  // If sending fails, the decision stays pending: the buttons are enabled again and the error
  // appears above them, so the user can repeat the choice.
  const decide = (choice: ApprovalDecision) => {
    pressed.current = true
    answer({ threadId, requestId, decision: choice })
  }

  const chevron = <Icon name={open ? 'chevronDown' : 'chevronRight'} width={14} height={14} aria-hidden />
  // Spread onto whichever toggle is drawn, so `header` points to the present one. `as const` keeps
  // `type` the literal 'button' that the element's props demand.
  const toggle = { ref: header, type: 'button', 'aria-expanded': open, onClick: () => setOpen(!open) } as const
  return (
    <div className="zq-request" data-state={decision}>
      {isPending ? (
        <div className="flex items-start gap-2 px-3 py-2.5">
          <span role="status" className="sr-only">
            Waiting for approval
          </span>
          <button {...toggle} className="grid size-5 flex-none place-items-center text-muted" aria-labelledby={id}>
            {chevron}
          </button>
          <pre
            id={id}
            tabIndex={0}
            className={cn('max-h-60 flex-1 overflow-auto wrap-anywhere whitespace-pre-wrap select-text', face)}
          >
            {summary}
          </pre>
        </div>
      ) : (
        <button {...toggle} className="zq-step">
          {decision === 'approve' && <Icon name="check" width={14} height={14} className="text-success" aria-hidden />}
          {decision === 'deny' && <Icon name="close" width={14} height={14} className="text-danger" aria-hidden />}
          <span className={cn('min-w-0 flex-1 truncate', face)}>{summary}</span>
          <span>{decision === 'approve' ? 'approved' : by ? 'denied' : 'not answered'}</span>
          {chevron}
        </button>
      )}
      {error && (
        <p role="alert" className="px-3 pb-2 text-sm text-danger">
          {messageOf(error)}
        </p>
      )}
      {open && (
        <div className="flex flex-col gap-1 px-3 pb-2">
          <span className="text-xs text-muted uppercase">{tool}</span>
          <RawText text={stringifyInput(input)} />
        </div>
      )}
      {isPending && (
        <div className="zq-actions">
          {forChat && <p className="zq-hint flex-1">Also holds for later commands of this chat.</p>}
          {(['deny', 'approve'] as const).map((choice) => (
            <Button
              key={choice}
              variant={choice === 'approve' ? 'primary' : 'ghost'}
              size="sm"
              aria-label={LABELS[choice]}
              disabled={isSending}
              onClick={() => decide(choice)}
            >
              {isSending && variables.decision === choice ? '…' : LABELS[choice]}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}

/**
 * Also the accessible name of the buttons, which therefore stays readable while the visible text
 * is '…' during sending.
 */
const LABELS: Record<ApprovalDecision, string> = { approve: 'Approve', deny: 'Deny' }
