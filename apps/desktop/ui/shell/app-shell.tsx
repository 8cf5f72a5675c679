import { CanvasWorkspace } from './canvas-workspace.tsx'
import type { WorkspaceProps } from './workspace.ts'

/** The workspace in the layout that the user has chosen. */
export function AppShell(props: WorkspaceProps) {
  return <CanvasWorkspace {...props} />
}
