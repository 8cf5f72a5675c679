import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/** The layers of a project with several boards, which only the canvas tells apart. */
export function AssemblyLayers() {
  const { setCanvasMode, setWorkspaceArea } = useUiStore.getState()
  const openOverview = () => {
    setCanvasMode(true)
    setWorkspaceArea('overview')
  }
  return (
    <EmptyState
      icon="fileLayers"
      title="Layers belong to one board"
      action={<Button onClick={openOverview}>Open project overview</Button>}
    >
      This project has several boards. Choose one in its overview.
    </EmptyState>
  )
}
