/*
 * Shows the state of the core service in one of two forms. A crashed or stopped service gets an
 * alert with its message and the actions passed in; any other state, also the unknown one, gets a
 * spinner and a line of text. The component keeps no state, so it changes only with its props.
 */
import type { CoreSupervisorStatus } from '../../../bridge/contract/channels.ts'
import { Button } from '../../kit/button.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { StartCard } from './start-card.tsx'

interface Props {
  /** Null until the host has told it. */
  status: CoreSupervisorStatus | null
  /**
   * Without its handler, an action's button is left out.
   */
  onRestart?: () => void
  onOpenLogs?: () => void
}

/** Stands in place of the application while there is no core service to work with. */
export function CoreStatusScreen({ status, ...actions }: Props) {
  // This also tells TypeScript that `status` isn't null in the first branch, which `Ended` relies
  // on. A restart without a number is shown as attempt 1.
  const hasEnded = status?.state === 'crashed' || status?.state === 'stopped'
  return (
    <StartCard waiting={!hasEnded}>
      {hasEnded ? (
        <Ended status={status} {...actions} />
      ) : (
        <div role="status">
          <p className="flex items-center gap-2">
            <Spinner />
            {status?.state === 'restarting'
              ? `Restarting core (attempt ${status.attempt ?? 1})...`
              : 'Starting core daemon...'}
          </p>
          {status?.message && <p className="mt-2 text-muted">{status.message}</p>}
        </div>
      )}
    </StartCard>
  )
}

/**
 * The intersection takes null out of `status`, so its fields can be read here without a check.
 */
function Ended({ status, onRestart, onOpenLogs }: Props & { status: CoreSupervisorStatus }) {
  return (
    <>
      <div role="alert">
        <p>
          Core daemon <span className="text-danger">{status.state === 'crashed' ? 'is unavailable' : 'stopped'}</span>
        </p>
        {status.message && (
          <pre className="mt-4 max-h-64 overflow-auto rounded-md bg-code p-3 text-sm whitespace-pre-wrap select-text">
            {status.message}
          </pre>
        )}
      </div>
      <div className="zq-actions">
        {onOpenLogs && <Button onClick={onOpenLogs}>Open logs</Button>}
        {onRestart && (
          <Button variant="primary" onClick={onRestart}>
            Restart core
          </Button>
        )}
      </div>
    </>
  )
}
