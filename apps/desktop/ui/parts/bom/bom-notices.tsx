/*
 * Shows up to three kinds of trouble above the parts list: a failed reading of the list or of the
 * hardware file, a failed export, and hardware changes that could not be saved. A hardware reading
 * error takes precedence: it hides the other two notices about reading and saving, says itself
 * what became of the list, and its retry reads both sources again. The export failure shows
 * regardless of the rest.
 */
import { messageOf } from '@orvenix/common/message-of'
import { PROJECT_PARTS_FILE } from '@orvenix/model/offboard-parts'
import type { ReactNode } from 'react'
import type { useProjectBom } from '../../../data/accessors/project-bom.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import type { Hardware } from '../hardware/use-hardware.ts'

interface Props {
  bom: ReturnType<typeof useProjectBom>
  hardware: Hardware
  /** Why the last export has failed. */
  exportFailure: string | null
}

/** What stands between the user and a complete, current list. */
export function BomNotices({ bom, hardware, exportFailure }: Props) {
  // The state tells how reading the hardware went, the failure why saving it did not work. With
  // nothing to show, the grid below is empty and hidden, so its margin takes no room.
  const { state, failure } = hardware
  return (
    <div className="mt-2 grid gap-2 empty:hidden">
      {bom.isError && state.status !== 'error' && (
        <Problem
          title="Could not refresh parts"
          onRetry={() => void bom.refetch()}
          details={messageOf(bom.error) || 'Could not read the project BOM.'}
        >
          Listed quantities may be from an earlier read.
        </Problem>
      )}
      {exportFailure && <p className="whitespace-pre-line text-danger">{exportFailure}</p>}
      {state.status === 'error' && (
        <div data-testid="bom-parts-error">
          <Problem
            title="Extra hardware could not be read"
            onRetry={() => void Promise.all([hardware.refetch(), bom.refetch()])}
            details={state.message}
          >
            Editing is paused to protect {PROJECT_PARTS_FILE}.
            {bom.isError &&
              (bom.data ? ' Listed quantities are from an earlier read.' : ' No complete parts list is available.')}
          </Problem>
        </div>
      )}
      {failure && state.status !== 'error' && (
        <FeedbackNotice
          tone="error"
          title="Your last changes are not saved yet"
          actions={
            <>
              <Button size="sm" disabled={hardware.isSaving} onClick={() => void hardware.edit()}>
                Save again
              </Button>
              <Button size="sm" variant="ghost" disabled={hardware.isSaving} onClick={hardware.discard}>
                Discard changes
              </Button>
            </>
          }
        >
          {failure}
        </FeedbackNotice>
      )}
    </div>
  )
}

/**
 * The children say what the trouble means for the user and stay in view; the details hold the raw
 * message and are folded away.
 */
interface ProblemProps {
  title: string
  onRetry: () => void
  details: string
  children: ReactNode
}

/**
 * Both reading errors share this form. It does not track a retry: the button stays enabled, and
 * the notice goes when its caller no longer draws it.
 */
const Problem = ({ title, onRetry, details, children }: ProblemProps) => (
  <FeedbackNotice
    tone="error"
    title={title}
    actions={
      <>
        <Button size="sm" className="self-start" onClick={onRetry}>
          Retry
        </Button>
        <details className="min-w-0">
          <DisclosureSummary variant="compact" icon="info" label="Read error details" />
          <p className="whitespace-pre-line wrap-anywhere text-muted">{details}</p>
        </details>
      </>
    }
  >
    {children}
  </FeedbackNotice>
)
