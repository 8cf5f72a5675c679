/*
 * Shows what a view says when it is empty, has failed, is busy or is done: placeholders, notices
 * in each tone used here, progress, skeletons and a toast. Only the toast has state; the other
 * examples are fixed, and their handlers do nothing.
 */
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { ConfirmationToast } from '../../kit/popups/confirmation-toast.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Progress } from '../../kit/feedback/progress.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { Section } from '../section.tsx'

/**
 * Stands in where an example needs a handler for its button to retry, dismiss or stop.
 */
const nothing = () => {}
/**
 * Taken once when the module loads. Were it read while rendering, each update of this section,
 * such as showing the toast, would move the start of the running progress to now.
 */
const STARTED_AT = Date.now()

/**
 * Some notices leave out their text, actions or dismiss handler to show that form too. The bare
 * progress element has no value, which in HTML means that its length is unknown, unlike the card
 * above it with a progress of 0.62.
 */
export default function Notices() {
  // Export turns the toast on and dismissing turns it off. Pressing Export again while it is shown
  // changes nothing, as the value is already true. The toast's wrapper is fixed to the lower edge
  // of the window, so it lies outside the section's flow.
  const [isToldElsewhere, setToldElsewhere] = useState(false)
  return (
    <Section
      title="Empty, failed, done"
      note="Say what will be here, what is happening or what went wrong, and offer the next step."
    >
      <div className="grid w-full grid-cols-2 gap-4">
        <div className="zq-card h-60">
          <EmptyState icon="pcb" title="Your board preview will appear here">
            Save a PCB to see its 2D, 3D and layer views automatically.
          </EmptyState>
        </div>
        <div className="zq-card h-60">
          <LoadError title="Could not load outputs" onRetry={nothing} />
        </div>
      </div>
      <div className="grid w-full grid-cols-2 items-start gap-3">
        <FeedbackNotice title="Sources are being checked">Labels follow when the check ends.</FeedbackNotice>
        <FeedbackNotice tone="success" title="Layout saved" onDismiss={nothing}>
          placement/usb-timer.json
        </FeedbackNotice>
        <FeedbackNotice
          tone="warning"
          title="Output removal check unavailable"
          actions={<Button size="sm">Retry removal check</Button>}
        >
          Preview and download remain available.
        </FeedbackNotice>
        <FeedbackNotice tone="error" title="Output action did not finish">
          Could not download the selection. Try again.
        </FeedbackNotice>
        <FeedbackNotice tone="progress" title="Sources are being read" />
        <div className="zq-card p-3">
          <Progress label="Rendering board image" startedAt={STARTED_AT} progress={0.62} onStop={nothing}>
            Top side, 2400 × 1508 px
          </Progress>
        </div>
        <ErrorNotice error="Not logged in · Please run /login" agentId="claude" onDismiss={nothing} />
      </div>
      <div className="grid w-full grid-cols-3 items-center gap-6">
        <progress aria-label="Unknown length" />
        <span className="grid gap-2">
          <i className="zq-skeleton h-4 w-2/3" />
          <i className="zq-skeleton h-4" />
        </span>
        <Button className="justify-self-start" onClick={() => setToldElsewhere(true)}>
          Export
        </Button>
      </div>
      {isToldElsewhere && (
        <div className="fixed inset-x-0 bottom-0">
          <ConfirmationToast title="Gerber files exported" onDismiss={() => setToldElsewhere(false)} />
        </div>
      )}
    </Section>
  )
}
