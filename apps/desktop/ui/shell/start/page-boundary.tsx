import { messageOf } from '@orvenix/common/message-of'
import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { ErrorBoundary } from '../../kit/feedback/error-boundary.tsx'
import { MissingPart } from '../../kit/on-demand.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { StartCard } from './start-card.tsx'

/** Around the whole page: whatever can't be drawn, the window offers ways on. */
export const PageBoundary = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary fallback={(error) => <BrokenPage error={error} />}>{children}</ErrorBoundary>
)

function BrokenPage({ error }: { error: unknown }) {
  const hasOpened = useUiStore((ui) => ui.activeProjectId !== null || ui.activeThreadId !== null)
  return (
    <StartCard>
      <p role="alert">
        {error instanceof MissingPart ? MISSING_PART : 'Tallvine hit an unexpected error. Please restart the app.'}
      </p>
      <ErrorDetails error={error} />
      <div className="zq-actions">
        {hasOpened && <Button onClick={leave}>Leave this chat and project</Button>}
        <Button variant="primary" onClick={reload}>
          Reload
        </Button>
      </div>
    </StartCard>
  )
}

export const MISSING_PART = 'A part of Tallvine couldn’t be loaded. It may have been updated: reload to go on.'

export const ErrorDetails = ({ error }: { error: unknown }) => (
  <details className="max-w-xl text-start">
    <DisclosureSummary variant="compact" icon="warning" label="Details" />
    <p className="p-3 text-sm break-words text-muted select-text">{messageOf(error)}</p>
  </details>
)

export const reload = (): void => location.reload()

/** What is open is remembered, and would break the next start as well. */
function leave(): void {
  useUiStore.setState({ activeProjectId: null, activeThreadId: null })
  reload()
}
