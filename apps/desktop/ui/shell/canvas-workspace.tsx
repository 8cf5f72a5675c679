/*
 * Shows the projects as a column of buttons below a header and a banner. A click writes the
 * project's id to the UI store, and the subscription to that id then moves the mark of the current
 * project.
 */
import { useProjects } from '../../core/projects.ts'
import { TallvineLogo } from '../kit/pictures.tsx'
import { useUiStore } from './state/ui-store.ts'
import type { WorkspaceProps } from './workspace.ts'

export function CanvasWorkspace({ banner }: WorkspaceProps) {
  // Until the query has data the list is empty, so header and banner are drawn without waiting for
  // it.
  const { data: projects = [] } = useProjects()
  const activeProjectId = useUiStore((state) => state.activeProjectId)
  return (
    <div className="zq-canvas-workspace flex h-full flex-col" data-testid="canvas-workspace">
      <header className="zq-header">
        <TallvineLogo />
        <b>Tallvine</b>
      </header>
      {banner}
      <main className="zq-canvas-main flex-1 overflow-auto p-6">
        <ul className="zq-float mx-auto max-w-[640px] p-1.5">
          {projects.map(({ id, name }) => (
            <li key={id}>
              <button
                type="button"
                className="zq-row"
                aria-current={id === activeProjectId || undefined}
                onClick={() => useUiStore.getState().setActiveProject(id)}
              >
                {name}
              </button>
            </li>
          ))}
        </ul>
      </main>
    </div>
  )
}
