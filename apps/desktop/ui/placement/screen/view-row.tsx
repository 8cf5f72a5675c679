/*
 * Holds the controls for what the board shows, and the legend for its connections. The selects
 * write `side` and `net` to the store; the legend is worked out from the same `net` with the
 * selection and the analysis, so it follows a choice without being told.
 */
import { counted } from '@orvenix/common/counted'
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import type { ShownSide } from '../canvas/shown.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { netNames, type PlacementState, shownSession, visibleEdges } from '../workspace/workspace-state.ts'
import { EditingToolbar } from './editing-toolbar.tsx'
import { sizeText } from './numbers.ts'

interface Props {
  workspace: PlacementController
}

/** Above the board in the classic layout: what is done with it, and what of it is shown. */
export const ViewRow = ({ workspace }: Props) => (
  <div className="zq-placement-view">
    <EditingToolbar workspace={workspace} />
    <ViewControls workspace={workspace} />
    <BoardSize workspace={workspace} />
  </div>
)

export function ViewControls({ workspace: { canvas, selectParts, set, view } }: Props) {
  const side = useStore(view, (state) => state.side)
  // One string carries the fixed choices and the net names alike: `selected`, `off`, empty for all
  // connections, or else the name of one net.
  const net = useStore(view, (state) => state.net)
  const analysis = useStore(view, (state) => state.analysis)
  // The list is made again only when the analysis is replaced, not at each change of side or net.
  const nets = useMemo(() => netNames(analysis), [analysis])
  return (
    <div className={cn('zq-toolbar zq-placement-view-controls', canvas && 'zq-float')}>
      <Select
        size="sm"
        aria-label="Board side"
        value={side}
        onChange={({ target }) => {
          // The selection is dropped with the change, or it could still hold parts of a side that
          // is no longer shown.
          set({ side: target.value as ShownSide })
          selectParts([])
        }}
      >
        <option value="both">Both sides</option>
        <option value="F">Front</option>
        <option value="B">Back</option>
      </Select>
      <Select
        size="sm"
        aria-label="Show net connections"
        value={net}
        onChange={({ target }) => set({ net: target.value })}
      >
        <option value="selected">Selected part</option>
        <option value="off">Hide connections</option>
        <option value="">All connections</option>
        {nets.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </Select>
    </div>
  )
}

/**
 * The `!` relies on a draft being open, which holds as long as this stands inside the stage.
 */
const BoardSize = ({ workspace: { view } }: Props) => (
  <span className="ml-auto text-sm text-muted @max-[480.01px]:hidden">
    {useStore(view, (state) => sizeText(shownSession(state)!.board))}
  </span>
)

/** What the dashed lines are. */
export function ConnectionLegend({ workspace: { view } }: Props) {
  // The selector returns a plain string, so the legend renders again only when its words change.
  const text = useStore(view, legendText)
  if (text === null) return null
  return (
    <p className="zq-placement-legend">
      <i className="zq-swatch" data-line="dashed" />
      {text}
      <span className="max-[1400.01px]:hidden">Connection guides, not routed copper</span>
    </p>
  )
}

function legendText({ net, selection, analysis }: PlacementState): string | null {
  if (net === 'off') return null
  if (net === 'selected' && selection.length === 0) return 'Select a component to see its connections'
  // Counted from the last analysis and not from `airwires`, which leaves out the lines of moved
  // parts until the next analysis is done.
  const airwires = counted(visibleEdges({ net, selection }, analysis.edges).length, 'airwire')
  // A single net has its name before the count, as with `GND · `; for a selection or all
  // connections the count stands alone.
  return net === 'selected' || net === '' ? airwires : `${net} · ${airwires}`
}
