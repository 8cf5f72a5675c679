/*
 * Lays out the board with its tools, badges and hints, for the canvas as well as for the classic
 * layout. State flows from the workspace store into the board, and what the user does there comes
 * back through callbacks, either to the controller or as a small change to the store. The pieces
 * around the board each read their own part of the store, so they don't depend on one another.
 * `Board` needs an open draft, which the screen makes sure of by showing the stage only when there
 * is one.
 */
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { cn } from '../../kit/cn.ts'
import { Badge, Spinner } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { PlacementCanvas } from '../canvas/placement-canvas.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, type PlacementState, shownSession } from '../workspace/workspace-state.ts'
import { Banners } from './banners.tsx'
import { EditingToolbar } from './editing-toolbar.tsx'
import { Messages } from './messages.tsx'
import { fmt, sizeText } from './numbers.ts'
import { SpokenPlace } from './spoken-place.tsx'
import { ConnectionLegend, ViewRow } from './view-row.tsx'

interface Props {
  workspace: PlacementController
}

/** The board, with what belongs to looking at it around it. On the canvas all tools and messages stand here as well. */
export function PlacementStage({ workspace }: Props) {
  const { canvas, view } = workspace
  // This is the text of the notice as well as the sign that work is going on.
  const busy = useStore(view, (state) => state.busy)
  return (
    <div className="zq-placement-stage">
      {!canvas && <ViewRow workspace={workspace} />}
      <div className="zq-placement-board">
        <Board workspace={workspace} />
        <SpokenPlace workspace={workspace} />
        {canvas && <Messages workspace={workspace} />}
        {canvas && <Banners workspace={workspace} />}
      </div>
      <div className={canvas ? 'zq-canvas-foot items-center' : 'zq-placement-tools'}>
        <Zoom workspace={workspace} />
        {canvas && <EditingToolbar workspace={workspace} />}
        <GapBadge workspace={workspace} />
        <div className="grid min-w-0 flex-1">
          {canvas && <ConnectionLegend workspace={workspace} />}
          <InteractionHint workspace={workspace} />
        </div>
      </div>
      {busy && (
        <div role="status" className="zq-placement-busy">
          <Spinner aria-hidden />
          {busy}
        </div>
      )}
    </div>
  )
}

function Board({ workspace }: Props) {
  const { propose, replace, set, view } = workspace
  // The selector builds a new object at each call, so `useShallow` compares it field by field;
  // without it every change in the store would count as a change here. `baseline` is set only
  // during a preview: `session` is then what is shown, and `baseline` the present state of the
  // history.
  const shown = useStore(
    view,
    useShallow((state) => ({
      session: shownSession(state)!,
      baseline: state.preview ? state.history?.present : undefined,
      selection: state.selection,
      edges: state.airwires,
      findings: state.analysis.findings,
      net: state.net,
      side: state.side,
      push: state.push,
      grid: state.grid,
      mode: state.mode,
      disabled: isBlocked(state),
      focus: state.focus,
      zoom: state.zoom,
      gap: state.context.gap,
      swapActive: state.swap !== null,
    })),
  )
  // Errors, zoom and the footprint request are written straight to the store, while edits go
  // through the controller. A file goes through `replace` first, as in the screen's own file
  // chooser, since a draft is open here.
  return (
    <PlacementCanvas
      {...shown}
      onSelection={workspace.selectParts}
      onCommit={workspace.commit}
      onRotate={workspace.rotate}
      onUndo={workspace.undo}
      onRedo={workspace.redo}
      onError={(error) => set({ error })}
      onZoom={(zoomPercent) => set({ zoomPercent })}
      onResize={(w, h) => {
        // `adjust` is read when the resize arrives, not selected above, so the latest choice
        // counts and changing it doesn't render the board again.
        const { adjust } = view.getState()
        void propose({ kind: 'resize', w, h, adjust }, `Resize to ${sizeText({ w, h })}`)
      }}
      onArea={(x, y, w, h) => workspace.reserveArea({ x, y, w, h })}
      onEscape={workspace.escape}
      onFile={(file) => replace(() => void workspace.load(file.name, file))}
      onFootprint={(initial, target, at) => set({ library: { initial, target, at } })}
    />
  )
}

/**
 * The two factors cancel out: 1.25 × 0.8 = 1, so a step in and a step out lead back to the same
 * scale. Fitting the board is offered here only on the canvas.
 */
const Zoom = ({ workspace: { canvas, fit, view, zoomBy } }: Props) => (
  <ZoomTools
    label="View"
    zoom={useStore(view, (state) => state.zoomPercent)}
    onZoom={(direction) => zoomBy(direction > 0 ? 1.25 : 0.8)}
    fit={canvas ? { label: 'Fit board', keys: 'Home', onClick: () => fit() } : undefined}
    className={canvas ? 'zq-float' : ''}
  />
)

/** How close the selection is to its neighbour. */
function GapBadge({ workspace: { view } }: Props) {
  const gap = useStore(view, (state) => state.context.gap)
  if (!gap) return null
  return (
    <Badge tone={gap.overlap ? 'warning' : 'neutral'} className="zq-placement-gap">
      {gap.overlap ? `Envelope overlap · ${gap.ref}` : `${fmt(gap.distance)} mm gap · ${gap.ref}`}
    </Badge>
  )
}

/**
 * The `Record` type asks for a hint for each mode, so a new mode without one fails the type check.
 */
const HINTS: Record<PlacementState['mode'], string> = {
  pan: 'Pan: drag anywhere to move the view. Select (V) to move components.',
  area: 'Drag to reserve space. Escape cancels.',
  select: 'Select: click or drag a component · Shift-click selects more · Space + drag pans',
}

function InteractionHint({ workspace: { canvas, view } }: Props) {
  const mode = useStore(view, (state) => state.mode)
  // Only the canvas has a hint for each mode; the classic layout keeps one text whatever the mode
  // is.
  const text = canvas ? HINTS[mode] : 'Scroll to zoom · Space + drag to pan · Shift-click to select more'
  // The visible text is cut after two lines, and the tooltip is given the whole of it. In a narrow
  // container only the hint for selecting is dropped; those for panning and reserving an area
  // stay, as they tell how to get out of the mode or cancel it.
  return (
    <Tooltip
      cut
      text={text}
      className={cn('zq-placement-hint', canvas && mode === 'select' && '@max-[1000.01px]:hidden')} // it would say nothing
    >
      <span className="line-clamp-2">{text}</span>
    </Tooltip>
  )
}
