/*
 * Picks the one thing to show for the CAD session through a chain of early returns, whose order
 * matters: no project, an engine that isn't ready, a failure, a connection under way, a bridge
 * without a viewer, and last the bridge's page in a sandboxed frame. It keeps no state of its own.
 */
import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Spinner } from '../../kit/marks.tsx'
import type { CadSession, CadSessionState } from './cad-session.ts'
import { CAD_FRAME_SANDBOX } from './cad-tab.ts'
import { CadRuntimePanel } from './cad-runtime-panel.tsx'

interface Props {
  hasProject: boolean
  state: CadSessionState
  session: CadSession
}

/** The CAD bridge's own page, or what stands in its way. */
export function CadScreen({ hasProject, state, session }: Props) {
  const { runtime, busy, view, error } = state
  // Passing `true` lets a host that can do so start the engine anew, where a plain refresh only
  // prepares it.
  const disconnected = (title: string, text: ReactNode) => (
    <EmptyState
      title={title}
      action={
        <Button size="sm" disabled={busy} onClick={() => void session.refresh(true)}>
          Retry connection
        </Button>
      }
    >
      {text}
    </EmptyState>
  )
  if (!hasProject) return <EmptyState title="No project selected" />
  // A null runtime passes, as in a browser, which has no engine to install. Below this point a
  // runtime that exists is `ready`.
  if (runtime && runtime.status !== 'ready') {
    return <CadRuntimePanel runtime={runtime} busy={busy} error={error} session={session} />
  }
  // Has to come before the spinner: a failed refresh leaves `view` null, so the next condition
  // would show "Connecting" without end.
  if (error) {
    return disconnected(
      runtime ? 'CAD bridge connection lost' : 'CAD bridge is unavailable',
      <>
        <p role="alert">{error}</p>
        <p className="mt-2">
          {runtime
            ? 'Your CAD runtime is installed. Retry to reconnect.'
            : 'Check that your CAD bridge is running and reachable.'}
        </p>
      </>,
    )
  }
  if (busy || !view) {
    return (
      <p role="status" className="flex h-full items-center justify-center gap-2 p-6 text-muted">
        <Spinner aria-hidden />
        Connecting to CAD…
      </p>
    )
  }
  // The session accepts a view whose `uiUrl` is null, so a connection can succeed and still have
  // no page to embed.
  if (!view.uiUrl) {
    return disconnected(
      'This CAD bridge has no viewer',
      'Your FreeCAD session is running, but this bridge does not provide a CAD viewer. Update the bridge and retry.',
    )
  }
  return (
    <iframe
      title="FreeCAD"
      src={view.uiUrl}
      sandbox={CAD_FRAME_SANDBOX}
      referrerPolicy="no-referrer"
      className="block size-full border-0"
    />
  )
}
