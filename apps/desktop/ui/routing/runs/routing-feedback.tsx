import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback-notice.tsx'
import type { Routing } from './routing.ts'

/** What has gone wrong, above the film. */
export function RoutingFeedback({ routing, children }: { routing: Routing; children: ReactNode }) {
  const { startError, cancelError, failure, history, recording } = routing
  const notices = [
    // A run that was begun tells itself why it has stopped.
    startError && startError !== failure && <FeedbackNotice key="start" tone="error" title={startError} />,
    cancelError && <FeedbackNotice key="cancel" tone="error" title={cancelError} />,
    history.isError && (
      <FeedbackNotice
        key="history"
        tone="error"
        title="Routing history could not be loaded."
        actions={
          <Button size="sm" onClick={() => void history.refetch()}>
            Retry history
          </Button>
        }
      />
    ),
    recording.state === 'failed' && (
      <FeedbackNotice
        key="frames"
        tone="error"
        title="Recorded frames could not be loaded."
        actions={
          <Button size="sm" onClick={recording.retry}>
            Retry frames
          </Button>
        }
      />
    ),
  ]
  return (
    <div className="flex max-h-[40%] flex-none flex-col gap-2 overflow-auto px-(--zq-canvas-gutter) pt-2 empty:hidden">
      {children}
      {notices}
    </div>
  )
}
