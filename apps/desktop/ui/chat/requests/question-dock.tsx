import type { MessageRecord } from '@orvenix/model/threads'
import { useCallback, useState } from 'react'
import { useMessages } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { activeQuestion } from './pending-requests.ts'

/**
 * The question that the agent waits for, as long as the user hasn't asked for the message field since it came up. Each
 * increase of the nonce asks for it.
 */
export function useQuestionDock(threadId: string | undefined, runId: string | undefined, focusNonce: number) {
  const select = useCallback((messages: MessageRecord[]) => activeQuestion(messages, runId)?.requestId ?? null, [runId])
  const { data: requestId } = useMessages(threadId, select)
  const question = requestId ? `${threadId}:${runId}:${requestId}` : null
  const [seen, setSeen] = useState({ question, focusNonce, isDismissed: false })
  if (seen.question !== question) setSeen({ question, focusNonce, isDismissed: false })
  else if (seen.focusNonce !== focusNonce) setSeen({ question, focusNonce, isDismissed: true })
  return {
    isWaiting: question !== null && !seen.isDismissed,
    dismiss: () => setSeen({ question, focusNonce, isDismissed: true }),
  }
}

/** Stands in place of the composer while the answer belongs into the conversation above. */
export const QuestionDock = ({ queued, onWrite }: { queued: number; onWrite: () => void }) => (
  <div className="flex items-center gap-1 text-sm text-muted">
    <p className="flex-1">Answer the question above{queued > 0 && ` · ${queued} queued`}</p>
    <Button size="sm" variant="ghost" className="px-1.5" onClick={onWrite}>
      <Icon name="compose" width={16} height={16} aria-hidden />
      Write a message instead
    </Button>
  </div>
)
