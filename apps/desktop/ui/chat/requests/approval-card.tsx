import { messageOf } from '@orvenix/common/message-of'
import type { ApprovalDecision } from '@orvenix/model/message-parts'
import { useEffect, useRef, useState } from 'react'
import { useAnswerApproval } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import type { ApprovalPart } from './pending-requests.ts'
import { RawText } from '../tools/raw-text.tsx'
import { stringifyInput } from '../tools/tool-names.ts'
import './requests.css'

/** A tool call that the agent may make only when the user agrees. The core service says what has been decided. */
export function PendingApprovalCard({ threadId, part }: { threadId: string; part: ApprovalPart }) {
  const { requestId, tool, input, summary, decision } = part
  const { mutate: answer, isPending: isSending, variables, error } = useAnswerApproval()
  const [open, setOpen] = useState(false)
  const header = useRef<HTMLButtonElement>(null)
  const pressed = useRef(false)
  const isPending = decision === 'pending'
  useEffect(() => {
    // The buttons go away with the decision, and the focus with the one that was pressed.
    return isPending || !pressed.current ? undefined : focusIfLost(() => header.current)
  }, [isPending])

  const decide = (choice: ApprovalDecision) => {
    pressed.current = true
    answer({ threadId, requestId, decision: choice })
  }

  const chevron = open ? 'chevronDown' : 'chevronRight'
  return (
    <div className="zq-request" data-state={decision}>
      <button
        ref={header}
        type="button"
        className={isPending ? 'flex w-full items-center gap-2 px-3 py-2.5 text-start' : 'zq-step'}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {isPending && <Icon name={chevron} width={14} height={14} className="text-muted" aria-hidden />}
        {decision === 'approve' && <Icon name="check" width={14} height={14} className="text-success" aria-hidden />}
        {decision === 'deny' && <Icon name="close" width={14} height={14} className="text-danger" aria-hidden />}
        <code className="min-w-0 flex-1 truncate">{summary}</code>
        {decision === 'approve' && <span>approved</span>}
        {decision === 'deny' && <span>denied</span>}
        {!isPending && <Icon name={chevron} width={14} height={14} aria-hidden />}
      </button>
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
        <div className="zq-actions px-2 pb-2">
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

const LABELS: Record<ApprovalDecision, string> = { approve: 'Approve', deny: 'Deny' }
