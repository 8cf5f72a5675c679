import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { BoardOutline } from '../../kit/pictures.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { MissingNativeSource } from '../embed/missing-native-source.tsx'
import { PreviewRecovery } from '../embed/preview-error.tsx'
import { SchematicFocusView } from '../embed/schematic-focus-view.tsx'
import { rootSheetKey, useChosenSheet, useSheetFollowing } from '../schematic/sheet-choice.ts'
import { DrawingView } from './drawing-view.tsx'
import { type ShownDrawing, useDrawing } from './drawing.ts'
import type { NativeKind } from './missing-source.ts'

interface Props {
  kind: NativeKind
  /** Off while another of several views side by side is in use. */
  active?: boolean
  onOpenChecks?: (() => void) | undefined
  /** Shows the board as it will look, in place of its drawing. */
  onShowPreview?: (() => void) | undefined
}

type ViewProps = Pick<Props, 'onOpenChecks' | 'onShowPreview'>

export const PcbTab = ({ onOpenChecks, onShowPreview }: ViewProps) => (
  <SvgTab kind="pcb" {...{ onOpenChecks, onShowPreview }} />
)
export const SchematicTab = ({ onOpenChecks }: ViewProps) => <SvgTab kind="schematic" onOpenChecks={onOpenChecks} />

/** The saved drawing of the open project's board. A part that is looked for shows over it, and leaves it as it was. */
export function SvgTab(props: Props) {
  const { kind, active = true } = props
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const request = useUiStore((ui) => ui.schematicFocus)
  const isOwn = request !== null && request.focus.projectId === projectId && !request.focus.board
  const focus = kind === 'schematic' && active && isOwn ? request : null
  return (
    <div className="relative h-full">
      <div inert={focus !== null} className={cn('h-full', focus && 'invisible')}>
        <SvgTabContent {...props} />
      </div>
      {focus && (
        <div className="absolute inset-0 pt-(--zq-canvas-bar)">
          <div className="relative h-full">
            <SchematicFocusView key={focus.focus.id} focus={focus.focus} endpoint={focus.endpoint} />
          </div>
        </div>
      )}
    </div>
  )
}

function SvgTabContent({ kind, active = true, ...ways }: Props) {
  const { baseUrl } = useCore()
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const sheetKey = rootSheetKey(baseUrl, projectId ?? '')
  const chosen = useChosenSheet(sheetKey)
  const drawing = useDrawing(projectId, kind, active, chosen)
  const { project, boards, saved, schematic, live, sheet } = drawing
  const latest = live.data && 'sheets' in live.data && !live.isEarlier ? live.data.sheets : undefined
  useSheetFollowing(sheetKey, sheet, latest)
  const selectSheet = (path: string | null) => useUiStore.getState().setSchematicPage(sheetKey, path)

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
      const retry = () => (chosen ? selectSheet(null) : void schematic.refetch())
      return <LoadError title="Could not verify the selected schematic sheet" onRetry={retry} />
    }
    case 'drawing':
      return (
        <DrawingView
          key={projectId}
          {...{ projectId: projectId!, kind, active, drawing, svg: drawing.svg!, ...ways }}
          onSelectSheet={selectSheet}
        />
      )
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

function Preparing({ kind, live, error }: { kind: NativeKind } & Pick<ShownDrawing, 'live' | 'error'>) {
  const label = kind === 'pcb' ? 'PCB' : kind
  if (error) {
    return (
      <EmptyState
        icon="warning"
        title={`Could not prepare your ${label} drawing`}
        action={<PreviewRecovery error={error} retry={live.retry} />}
      >
        <span role="alert">{error.message}</span>
      </EmptyState>
    )
  }
  return (
    <EmptyState
      icon={<BoardOutline />}
      title="Preparing preview automatically…"
      action={<i role="status" aria-label="Preparing" className="zq-spin mt-2 size-5" />}
    >
      Your saved {label} drawing appears here automatically.
    </EmptyState>
  )
}
