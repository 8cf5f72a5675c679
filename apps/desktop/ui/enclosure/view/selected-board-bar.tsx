/*
 * Shows the selected board's name, size and tools, and nothing when no board with features is
 * selected. The tools share one field of the view store, placementMode, so choosing one replaces
 * another. Turning is different: it changes the placement at once through turnBoard and leaves the
 * mode alone.
 */
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, currentBoard } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { turnBoard } from './preview-flow.ts'

/**
 * The const assertion keeps the modes as literal types, and satisfies still checks the icon names
 * against the icon set.
 */
const TOOLS = [
  { mode: 'translate', label: 'Move', icon: 'move' },
  { mode: 'rotate', label: 'Rotate', icon: 'rotate' },
  { mode: 'measure', label: 'Measure', icon: 'measure' },
] as const satisfies { mode: string; label: string; icon: IconName }[]

/**
 * Converting back to a number drops a trailing zero: 50.04 becomes '50.0' and then 50, while 50.26
 * becomes 50.3. A missing size counts as 0.
 */
const rounded = (size = 0) => Number(size.toFixed(1))

/** The selected board and its tools, beside the card. */
export function SelectedBoardBar({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const board = currentBoard(state)
  if (!board?.features) return null
  const { placement, features } = board
  const { outline, thicknessMm } = features
  const isOff = actionsDisabled(state)
  // A locked board cannot be moved or rotated, but measuring changes nothing on it. That is why
  // the measure tool below follows isOff and not isFixed.
  const isFixed = isOff || placement.locked === true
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
      {TOOLS.map(({ mode, label, icon }) => {
        // Pressing the active tool again returns to orbit: with 'rotate' on, Rotate sets 'orbit',
        // while Move sets 'translate'.
        const isOn = state.placementMode === mode
        return (
          <Button
            key={mode}
            variant="ghost"
            size="sm"
            aria-pressed={isOn}
            disabled={mode === 'measure' ? isOff : isFixed}
            onClick={() => designer.set({ placementMode: isOn ? 'orbit' : mode })}
          >
            <Icon name={icon} width={16} height={16} aria-hidden />
            {label}
          </Button>
        )
      })}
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
      <IconButton title="Clear board selection" size="sm" onClick={() => designer.selectBoard(null)}>
        <Icon name="close" width={16} height={16} aria-hidden />
      </IconButton>
    </div>
  )
}
