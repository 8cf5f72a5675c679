/*
 * Stacks the routing view's error notices below whatever the caller passes in. Failures to start
 * or cancel are only told, while a failed history or failed frames come with a button that loads
 * them again.
 */
import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { Routing } from './routing.ts'

/** What has gone wrong, above the film. */
export function RoutingFeedback({ routing, children }: { routing: Routing; children: ReactNode }) {
  const { startError, cancelError, history, recording, isCutOff } = routing
  // The box hides itself when nothing is rendered inside it, so its padding takes no room. While
  // the connection is cut off, the caller's children still show and only the notices are held
  // back.
  return (
    <div className="flex max-h-[40%] flex-none flex-col gap-2 overflow-auto px-(--zq-canvas-gutter) pt-2 empty:hidden">
      {children}
      {/* That the core service is out of reach is said above all screens, and they ask again by themselves. */}
      {!isCutOff && (
        <>
          {startError && <Notice text={startError} />}
          {cancelError && <Notice text={cancelError} />}
          {history.isError && (
            <Notice
              text="Routing history could not be loaded."
              action="Retry history"
              onAction={() => void history.refetch()}
            />
          )}
          {recording.state === 'failed' && (
            <Notice text="Recorded frames could not be loaded." action="Retry frames" onAction={recording.retry} />
          )}
        </>
      )}
    </div>
  )
}

/**
 * Without an action there is no button, so a handler given alone has no effect.
 */
const Notice = ({ text, action, onAction }: { text: string; action?: string; onAction?: () => void }) => (
  <div className="zq-error-notice" role="alert" data-tone="error">
    <Icon name="warning" width={17} height={17} aria-hidden />
    <b>{text}</b>
    {action && (
      <Button size="sm" onClick={onAction}>
        {action}
      </Button>
    )}
  </div>
)
