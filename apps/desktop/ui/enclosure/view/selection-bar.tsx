/*
 * Picks the toolbar that fits the selection: one for a board whose features are known, one for the
 * user's imported case, or none. Both share the placement tools and the clear button, so the mode
 * rules live in one place. The quarter turn is offered for boards only. The parts subscribe to the
 * view store themselves where they need to know whether actions are disabled.
 */
import type { BoardPlacement } from '@orvenix/model/enclosure'
import type { BoardFeatures } from '@orvenix/model/enclosure-fit'
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, currentBoard } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { turnBoard } from './preview-flow.ts'

/**
 * These modes are written to placementMode as they stand; the fourth value used here, 'orbit', has
 * no button because it means that no tool is on.
 */
const TOOLS = [
  { mode: 'translate', label: 'Move', icon: 'move' },
  { mode: 'rotate', label: 'Rotate', icon: 'rotate' },
  { mode: 'measure', label: 'Measure', icon: 'measure' },
] as const satisfies { mode: string; label: string; icon: IconName }[]

/**
 * Rounds to one decimal without a trailing zero: 80 stays 80 and 80.17 becomes 80.2. The thickness
 * is not passed through this.
 */
const rounded = (size = 0) => Number(size.toFixed(1))

/** What is selected and its tools, beside the card: a board, or the case that the user has. */
export function SelectionBar({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { design, selectedCase } = state
  const board = currentBoard(state)
  // A board takes precedence, so with both a board and a case selected the case bar stays away.
  if (board?.features) return <BoardBar designer={designer} placement={board.placement} features={board.features} />
  // The selected path must still be the source of an imported design. If the source has since been
  // replaced, or the design is a generated one, an old selection shows no bar.
  if (!selectedCase || design?.mode !== 'imported' || selectedCase !== design.source?.path) return null
  return (
    <div role="group" aria-label="Selected case" className="zq-enclosure-selection zq-float zq-toolbar">
      <Tooltip text={selectedCase}>
        <b className="truncate px-2">{enclosureFileLabel(selectedCase)}</b>
      </Tooltip>
      <hr />
      <PlacementTools designer={designer} isFixed={false} />
      <hr />
      <ClearSelection designer={designer} label="Clear case selection" />
    </div>
  )
}

/**
 * Placement and features come from the parent, which has already ruled out a board without
 * features, so the bar needs no null checks.
 */
interface BoardProps {
  designer: EnclosureDesigner
  placement: BoardPlacement
  features: BoardFeatures
}

function BoardBar({ designer, placement, features: { outline, thicknessMm } }: BoardProps) {
  // Passing the selector itself makes this render only when the answer changes, not on every
  // change of the store.
  const isFixed = useStore(designer.view, actionsDisabled) || placement.locked === true
  return (
    <div role="group" aria-label="Selected board" className="zq-enclosure-selection zq-float zq-toolbar">
      <span className="zq-lines px-2">
        <Tooltip text={placement.path}>
          <b className="truncate">{enclosureFileLabel(placement.path)}</b>
        </Tooltip>
        <small>
          {rounded(outline.widthMm)} × {rounded(outline.heightMm)} × {thicknessMm} mm
        </small>
      </span>
      <hr />
      <PlacementTools designer={designer} isFixed={isFixed} />
      <Tooltip text="Turn 90°">
        <Button
          variant="ghost"
          size="sm"
          aria-label="Turn selected board 90 degrees"
          disabled={isFixed}
          onClick={() => turnBoard(designer)}
        >
          90°
        </Button>
      </Tooltip>
      <hr />
      <ClearSelection designer={designer} label="Clear board selection" />
    </div>
  )
}

/** What is fixed can still be measured. */
function PlacementTools({ designer, isFixed }: { designer: EnclosureDesigner; isFixed: boolean }) {
  // Checked here as well as by the board bar, because the case bar passes a constant false for
  // isFixed. For a locked board with actions enabled, Move and Rotate are off and Measure stays
  // on; with actions disabled, all three are off.
  const isOff = useStore(designer.view, actionsDisabled)
  const placementMode = useStore(designer.view, (state) => state.placementMode)
  return TOOLS.map(({ mode, label, icon }) => {
    const isOn = placementMode === mode
    return (
      <Button
        key={mode}
        variant="ghost"
        size="sm"
        aria-pressed={isOn}
        disabled={isOff || (isFixed && mode !== 'measure')}
        onClick={() => designer.set({ placementMode: isOn ? 'orbit' : mode })}
      >
        <Icon name={icon} width={16} height={16} aria-hidden />
        {label}
      </Button>
    )
  })
}

/**
 * Serves the case bar too, although the call names a board. The case bar goes away once
 * selectedCase no longer matches the design's source.
 */
const ClearSelection = ({ designer, label }: { designer: EnclosureDesigner; label: string }) => (
  <IconButton title={label} size="sm" onClick={() => designer.selectBoard(null)}>
    <Icon name="close" width={16} height={16} aria-hidden />
  </IconButton>
)
