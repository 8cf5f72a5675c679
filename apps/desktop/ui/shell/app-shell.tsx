import { Button } from '../kit/button.tsx'
import { ErrorBoundary } from '../kit/feedback/error-boundary.tsx'
import { onDemand } from '../kit/on-demand.tsx'
import { useArrival } from './arrival.ts'
import { AutomaticProjectPreviews } from './board/automatic-project-previews.tsx'
import { CanvasWorkspace } from './canvas/canvas-workspace.tsx'
import { BrokenPlace } from './guards.tsx'
import { useUiStore } from '../state/ui-store.ts'
import type { WorkspaceProps } from './workspace.ts'

const ClassicAppShell = onDemand(async () => (await import('./classic/classic-app-shell.tsx')).ClassicAppShell)

/** The workspace in the layout that the user has chosen. With nothing open there is only one. */
export function AppShell(props: WorkspaceProps) {
  useArrival()
  const onCanvas = useUiStore((ui) => ui.canvasMode || !(ui.activeProjectId || ui.activeThreadId))
  return (
    <>
      <AutomaticProjectPreviews />
      {onCanvas ? (
        <CanvasWorkspace {...props} />
      ) : (
        <ErrorBoundary fallback={(error, retry) => <BrokenLayout error={error} retry={retry} />}>
          <ClassicAppShell {...props} />
        </ErrorBoundary>
      )}
    </>
  )
}

/** The chosen layout is remembered: without a way out it would break again at every start. */
const BrokenLayout = (failure: { error: unknown; retry: () => void }) => (
  <BrokenPlace {...failure}>
    <Button onClick={() => useUiStore.getState().setCanvasMode(true)}>Return to canvas</Button>
  </BrokenPlace>
)
