import { onDemand } from '../kit/on-demand.tsx'
import { AutomaticProjectPreviews } from './board/automatic-project-previews.tsx'
import { CanvasWorkspace } from './canvas/canvas-workspace.tsx'
import { useUiStore } from '../state/ui-store.ts'
import type { WorkspaceProps } from './workspace.ts'

const ClassicAppShell = onDemand(async () => (await import('./classic/classic-app-shell.tsx')).ClassicAppShell)

/** The workspace in the layout that the user has chosen. With nothing open there is only one. */
export function AppShell(props: WorkspaceProps) {
  const onCanvas = useUiStore((ui) => ui.canvasMode || !(ui.activeProjectId || ui.activeThreadId))
  return (
    <>
      <AutomaticProjectPreviews />
      {onCanvas ? <CanvasWorkspace {...props} /> : <ClassicAppShell {...props} />}
    </>
  )
}
