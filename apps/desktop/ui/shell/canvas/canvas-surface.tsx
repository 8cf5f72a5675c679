/*
 * Draws the layer behind the assistant: a bar at the top where one is needed, and below it the
 * screen for the current surface. The surface is decided beforehand in the canvas state, and the
 * switch here only turns it into a component. The bar holds either the ways to other areas or the
 * way back from a page, never both, since a page has no navigation. A floating bar reports its
 * height through a CSS variable, which sets where the content below begins.
 */
import { errorPayload } from '../../../data/connection/error-help.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { BoardPanel } from '../board/board-panel.tsx'
import { AREA_SCREENS } from '../../state/board-views.ts'
import { SCREENS } from '../../state/screens.ts'
import { SketchStartReference } from '../sketch-start-reference.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { tellBarHeight } from './bar-height.ts'
import { Destinations } from './destinations.tsx'
import type { Canvas } from './use-canvas.ts'

/** What lies behind the assistant, with the ways to other areas above it. */
export function CanvasSurface({ canvas }: { canvas: Canvas }) {
  const { surface, page } = canvas
  // On the board surface the navigation is inline instead, and the board panel receives the
  // destinations itself. This keeps them from appearing twice.
  const floats = canvas.navigation === 'floating'
  // A fresh project is left out because the header already says that it starts with a sketch, and
  // an idea because its sketch is no reference beside other work.
  const showsReference = surface === 'sketch' && !canvas.isDraft && !canvas.fresh
  // Such a page gets a bar of fixed height, so its content uses a fixed margin and not the
  // measured one.
  const isReturnable = page !== null && page !== 'orderFlow' // the order has a button of its own
  return (
    <div className={cn('zq-canvas-layers absolute inset-0', (isReturnable || isPlain(canvas)) && 'bg-bg')}>
      {floats && (
        <div ref={tellBarHeight} className="zq-canvas-bar">
          <div className="zq-float zq-toolbar">
            <Destinations canvas={canvas} />
            <div data-area-views-slot="" className="zq-toolbar min-w-0 p-0 empty:hidden" />
          </div>
          {showsReference && <span className="text-sm text-muted">Project reference</span>}
          {/* For the tools of areas that are no board views, as the place above is for their views: see `useToolbarSlot`. */}
          <div data-area-toolbar-slot="" className="flex min-w-0 grow flex-wrap justify-end gap-2 empty:hidden" />
        </div>
      )}
      {isReturnable && (
        <div className="zq-canvas-bar">
          <div className="zq-float zq-toolbar">
            <Button variant="ghost" size="sm" onClick={returnToCanvas}>
              ← Return to canvas
            </Button>
          </div>
        </div>
      )}
      <div
        className={cn(
          'relative scroll-pb-(--zq-foot-room) overflow-auto',
          surface !== 'board' && 'mr-(--zq-dock-room)', // its panel makes room itself, below a bar over the whole width
          isReturnable && 'mt-16',
          floats && surface !== 'sketch' && 'mt-(--zq-canvas-bar)',
        )}
      >
        <Surface canvas={canvas} />
      </div>
    </div>
  )
}

/** Whether what is shown is a page of its own, and no drawing on the canvas. */
const isPlain = ({ surface, isAssembly }: Canvas) =>
  ['status', 'connections', 'history'].includes(surface) || (surface === 'overview' && !isAssembly)

/**
 * Closes both kinds of page that have this button, whichever is open. The board is switched on as
 * well: a page may have been opened above a chat with the board off, and closing it alone would
 * lead back to that chat.
 */
function returnToCanvas(): void {
  const { setActiveOpenSourceId, setInventoryOpen, setBoardOpen } = useUiStore.getState()
  setActiveOpenSourceId(null)
  setInventoryOpen(false)
  setBoardOpen(true)
}

/**
 * Covers each member of the surface type, so the function needs no default case. Screens from the
 * registries may be missing, and nothing is drawn then.
 */
function Surface({ canvas }: { canvas: Canvas }) {
  const { surface, projectId, area } = canvas
  switch (surface) {
    case 'orderFlow':
    case 'inventory':
    case 'openSource': {
      // The three surface names are also the keys of their screens.
      const Page = SCREENS[surface]
      return Page && <Page />
    }
    case 'boardsFailed':
      return <BoardsFailed {...canvas.sources} />
    case 'sketch':
      return <Sketch canvas={canvas} />
    case 'empty':
      // The conversation or the start screen fills the canvas here, so there is nothing to draw
      // behind it.
      return null
    case 'board':
      return <BoardPanel canvas navigation={<Destinations canvas={canvas} />} />
    case 'status':
    case 'connections':
    case 'history':
    case 'overview': {
      // The key discards the state of the area when the project changes. The surface can be the
      // overview while the area is still "boards", as with an assembly on its PCB tab; the
      // overview then serves to pick a board.
      const Area = AREA_SCREENS[surface]
      return Area && projectId && <Area key={projectId} projectId={projectId} boardPicker={area === 'boards'} />
    }
  }
}

/**
 * Offers two ways on: a new check of the sources, or the files tab, which stays reachable because
 * only the boards and overview areas are blocked by the failure. The details appear only when
 * there is an error to explain.
 */
function BoardsFailed({ error, refetch }: Canvas['sources']) {
  return (
    <EmptyState
      title="Could not verify project board sources"
      action={
        <>
          <div className="zq-actions mt-3 justify-center">
            <Button onClick={() => void refetch()}>Try again</Button>
            <Button variant="ghost" onClick={() => useUiStore.getState().setBoardTab('files')}>
              Open project files
            </Button>
          </div>
          {error && (
            <details className="mt-3 max-w-xl text-start">
              <DisclosureSummary variant="compact" icon="warning" label="Source check details" />
              <p className="p-3 text-sm whitespace-pre-line text-muted">{errorPayload(error).message}</p>
            </details>
          )}
        </>
      }
    >
      <span role="alert">Review the project files or retry the source check before opening a board.</span>
    </EmptyState>
  )
}

/**
 * Needs both a project and a reference; the canvas state chooses this surface only when it has
 * both, and the check also narrows the types.
 */
function Sketch({ canvas }: { canvas: Canvas }) {
  // The reference is the preferred sketch, while the full list goes along for the others. A
  // refetch or an error of the project's record is passed on with it.
  const { projectId, sketchReference, record, area } = canvas
  // The flag may be on while the assistant has another form, so it counts below only together with
  // the dock.
  const assistantOpen = useUiStore((state) => state.assistantOpen)
  return (
    projectId &&
    sketchReference && (
      <SketchStartReference
        key={projectId}
        projectId={projectId}
        paths={canvas.sketches}
        preferred={sketchReference}
        checking={record.isFetching}
        failed={record.isError}
        conversation={canvas.isDraft || canvas.threadId !== null || area === 'overview'}
        assistantOpen={canvas.assistant === 'dock' && assistantOpen}
        attached={canvas.attachedSketch}
      />
    )
  )
}
