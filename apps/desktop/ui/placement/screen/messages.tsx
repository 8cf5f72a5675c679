/*
 * Gathers the messages of the workspace in one box: a warning about the recovery copy, an error
 * and a success notice, each shown independently of the others. Error and notice are dismissed by
 * setting them back to null in the store. The recovery warning has no such button and stays until
 * the recovery state itself changes.
 */
import { useStore } from 'zustand'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { RECOVERY_FAILED } from '../drafts/recovery.ts'
import type { PlacementController } from '../workspace/controller.ts'

/** What went wrong, and below it what has been done. */
export function Messages({ workspace }: { workspace: PlacementController }) {
  const error = useStore(workspace.view, (state) => state.error)
  const notice = useStore(workspace.view, (state) => state.notice)
  // The classic layout has a line for how that copy stands.
  const isAtRisk = useStore(workspace.view, ({ recovery }) => workspace.canvas && recovery === RECOVERY_FAILED)
  // Without this, an empty box would remain in the layout when there is nothing to say.
  if (!error && !notice && !isAtRisk) return null
  return (
    <div className="zq-placement-messages">
      {isAtRisk && <FeedbackNotice tone="error">{RECOVERY_FAILED}</FeedbackNotice>}
      {error && (
        <FeedbackNotice
          tone="error"
          dismissLabel="Dismiss placement error"
          onDismiss={() => workspace.set({ error: null })}
        >
          {error}
        </FeedbackNotice>
      )}
      {notice && (
        <FeedbackNotice
          tone="success"
          dismissLabel="Dismiss placement notice"
          onDismiss={() => workspace.set({ notice: null })}
        >
          {notice}
        </FeedbackNotice>
      )}
    </div>
  )
}
