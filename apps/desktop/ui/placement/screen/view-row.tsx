import { counted } from '@orvenix/common/counted'
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import type { ShownSide } from '../canvas/shown.ts'
import { isDirty } from '../drafts/draft-state.ts'
import { RECOVERY_FAILED } from '../drafts/recovery.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { netNames, type PlacementState, shownSession, visibleEdges } from '../workspace/workspace-state.ts'
import { EditingToolbar } from './editing-toolbar.tsx'
import { sizeText } from './numbers.ts'

interface Props {
  workspace: PlacementController
}

/** Above the board: what of it is shown, and which draft this is. */
export function ViewRow({ workspace }: Props) {
  return (
    <div className="zq-placement-view">
      {!workspace.canvas && <EditingToolbar workspace={workspace} />}
      <ViewControls workspace={workspace} />
      {workspace.canvas ? (
        <>
          <SourceChip workspace={workspace} />
          <ConnectionLegend workspace={workspace} />
        </>
      ) : (
        <BoardSize workspace={workspace} />
      )}
    </div>
  )
}

function ViewControls({ workspace: { canvas, selectParts, set, view } }: Props) {
  const side = useStore(view, (state) => state.side)
  const net = useStore(view, (state) => state.net)
  const analysis = useStore(view, (state) => state.analysis)
  const nets = useMemo(() => netNames(analysis), [analysis])
  return (
    <div className={cn('zq-toolbar', canvas && 'zq-float')}>
      <Select
        size="sm"
        aria-label="Board side"
        value={side}
        onChange={({ target }) => {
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

const BoardSize = ({ workspace: { view } }: Props) => (
  <span className="ml-auto text-sm text-muted @max-[480.01px]:hidden">
    {useStore(view, (state) => sizeText(shownSession(state)!.board))}
  </span>
)

/** Says that this is a draft, and whether it is saved. */
function SourceChip({ workspace: { view } }: Props) {
  const dirty = useStore(view, isDirty)
  const isAtRisk = useStore(view, ({ recovery }) => recovery === RECOVERY_FAILED)
  const facts = useStore(view, (state) => {
    const { board, parts } = shownSession(state)!
    return `${sizeText(board)} · ${parts.length} parts`
  })
  return (
    <p className="min-w-0 flex-1 text-sm leading-4.5">
      <span className="block truncate">
        <b className="font-medium">Editing placement · {dirty ? 'Unsaved changes' : 'Layout saved'}</b>
        <span className="text-muted"> · {facts}</span>
      </span>
      {isAtRisk ? (
        <span role="alert" className="text-danger">
          {RECOVERY_FAILED}
        </span>
      ) : (
        <span className="zq-placement-separate">Edits stay separate from the original PCB</span>
      )}
    </p>
  )
}

/** What the dashed lines are. */
function ConnectionLegend({ workspace: { view } }: Props) {
  const text = useStore(view, legendText)
  if (text === null) return null
  return (
    <p className="zq-placement-legend">
      <span className="flex items-center gap-2">
        <i className="zq-swatch" data-line="dashed" />
        {text}
      </span>
      <small>Connection guides, not routed copper</small>
    </p>
  )
}

function legendText({ net, selection, analysis }: PlacementState): string | null {
  if (net === 'off') return null
  if (net === 'selected' && selection.length === 0) return 'Select a component to see its connections'
  const airwires = counted(visibleEdges({ net, selection }, analysis.edges).length, 'airwire')
  return net === 'selected' || net === '' ? airwires : `${net} · ${airwires}`
}
