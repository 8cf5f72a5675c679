import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/empty-state.tsx'
import { LoadError } from '../../kit/load-error.tsx'
import { BoardOutline } from '../../kit/pictures.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { MissingNativeSource } from '../embed/missing-native-source.tsx'
import { Loading } from '../previews/loading.tsx'
import { DrawingView } from './drawing-view.tsx'
import { type ShownDrawing, useDrawing } from './drawing.ts'
import type { NativeKind } from './missing-source.ts'

interface Props {
  kind: NativeKind
  /** Off while another of several views side by side is in use. */
  active?: boolean
}

export const PcbTab = () => <SvgTab kind="pcb" />
export const SchematicTab = () => <SvgTab kind="schematic" />

/** The saved drawing of the open project's board. */
function SvgTab({ kind, active = true }: Props) {
  const { baseUrl } = useCore()
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const pageKey = JSON.stringify([baseUrl, projectId, 'root-schematic'])
  const page = useUiStore((ui) => ui.schematicPageBySource[pageKey] ?? null)
  const drawing = useDrawing(projectId, kind, active, page)
  const { project, boards, saved, schematic } = drawing

  switch (drawing.state) {
    case 'no-project':
      return (
        <EmptyState icon={<BoardOutline />} title="Your board starts here">
          Choose a project to see its {kind}.
        </EmptyState>
      )
    case 'loading':
      return <Loading />
    case 'project-failed':
      return <LoadError title="Could not load project files" onRetry={() => void project.refetch()} />
    case 'boards-failed':
      return <LoadError title="Could not verify board source scope" onRetry={() => void boards.refetch()} />
    case 'assembly':
      return <ChooseBoard />
    case 'drawing-failed':
      return <LoadError title="Could not load board preview" onRetry={() => void saved.refetch()} />
    case 'sheet-failed': {
      const retry = () => (page ? useUiStore.getState().setSchematicPage(pageKey, null) : void schematic.refetch())
      return <LoadError title="Could not verify the selected schematic sheet" onRetry={retry} />
    }
    case 'drawing':
      return <DrawingView key={projectId} {...{ projectId: projectId!, kind, active, drawing, svg: drawing.svg! }} />
    case 'missing-source':
      return (
        <MissingNativeSource
          key={projectId}
          projectId={projectId!}
          kind={kind}
          enabled={drawing.scopeReady}
          visible={active}
        />
      )
    case 'preparing':
      return <Preparing kind={kind} {...drawing} />
  }
}

function ChooseBoard() {
  const { setCanvasMode, setBoardTab } = useUiStore.getState()
  const open = () => {
    setCanvasMode(true)
    setBoardTab('pcb')
  }
  return (
    <EmptyState
      icon="pcb"
      title="Open this assembly’s board canvas"
      action={<Button onClick={open}>Open assembly canvas</Button>}
    >
      Choose an individual board to view its own PCB and schematic.
    </EmptyState>
  )
}

const Preparing = ({ kind, live, error }: { kind: NativeKind } & Pick<ShownDrawing, 'live' | 'error'>) => (
  <EmptyState
    icon={<BoardOutline />}
    title="Preparing preview automatically…"
    action={
      error ? (
        <>
          <Button onClick={live.retry}>Retry preview</Button>
          <p role="alert" className="mt-2 text-sm text-danger">
            {error}
          </p>
        </>
      ) : (
        <i role="status" aria-label="Preparing" className="zq-spin mt-2 size-5" />
      )
    }
  >
    Your saved {kind === 'pcb' ? 'PCB' : kind} drawing appears here automatically.
  </EmptyState>
)
