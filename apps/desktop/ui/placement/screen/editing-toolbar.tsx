/*
 * Draws the toolbar for the pointer mode, undo and redo, and a settings menu for snapping, pushing
 * and reserving space. Nothing is kept here: the controls read the workspace store and write back
 * through `set` or the controller's methods. What can't be done at the moment is disabled by the
 * same selectors, so the buttons follow the draft without any further wiring.
 */
import { useRef } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { MOST_PUSHED } from '../canvas/gesture.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, shownSession } from '../workspace/workspace-state.ts'

/**
 * Snap steps in millimetres. Off is no member of the list but an option of its own with the value
 * 0.
 */
const GRIDS = [0.1, 0.25, 0.5, 1]

/**
 * The store knows a further mode, 'area', which is switched on in the settings menu; while it is
 * on, neither of these buttons looks pressed. `as const` keeps the modes as literal types, which
 * `set` can take without a cast.
 */
const MODES = [
  { mode: 'select', icon: 'cursor', label: 'Select', hint: 'Select and move components (V)' },
  { mode: 'pan', icon: 'hand', label: 'Pan', hint: 'Pan canvas (H). Hold Space and drag for temporary pan.' },
] as const

/** What the pointer does on the board, and the way back. */
export function EditingToolbar({ workspace }: { workspace: PlacementController }) {
  const { set, view } = workspace
  const mode = useStore(view, (state) => state.mode)
  // `!!` turns both an empty past and a missing history into false, so the button is disabled
  // before a draft is there. The same holds for redo with the future.
  const canUndo = useStore(view, (state) => !isBlocked(state) && !!state.history?.past.length)
  const canRedo = useStore(view, (state) => !isBlocked(state) && !!state.history?.future.length)
  // The roving focus needs the toolbar element to find the buttons among which the keys move.
  const boxRef = useRef<HTMLDivElement>(null)
  const moveFocus = useRovingFocus(boxRef)
  return (
    <div
      ref={boxRef}
      role="toolbar"
      aria-label="Placement editing tools"
      className={cn('zq-toolbar', workspace.canvas && 'zq-float')}
      onKeyDown={moveFocus}
    >
      {MODES.map(({ mode: offered, icon, label, hint }) => (
        <Tooltip key={offered} text={hint}>
          <Button variant="ghost" size="sm" aria-pressed={mode === offered} onClick={() => set({ mode: offered })}>
            <Icon name={icon} width={16} height={16} aria-hidden />
            {label}
          </Button>
        </Tooltip>
      ))}
      <hr />
      <CanvasToolButton
        icon="undo"
        label="Undo placement change"
        hint="Undo (⌘Z / Ctrl+Z)"
        disabled={!canUndo}
        onClick={workspace.undo}
      />
      <CanvasToolButton
        icon="redo"
        label="Redo placement change"
        hint="Redo (⌘⇧Z / Ctrl+Shift+Z / Ctrl+Y)"
        disabled={!canRedo}
        onClick={workspace.redo}
      />
      <hr />
      <SettingsMenu workspace={workspace} />
    </div>
  )
}

function SettingsMenu({ workspace }: { workspace: PlacementController }) {
  const { fit, set, setInspector, view } = workspace
  // A number in the store, though a select deals in strings, hence the `Number` on change: "0.25"
  // becomes 0.25, and "0" turns snapping off.
  const grid = useStore(view, (state) => state.grid)
  // The limit itself is still allowed. Without a session the count is 0, so the box isn't disabled
  // for want of a board.
  const canPush = useStore(view, (state) => (shownSession(state)?.parts.length ?? 0) <= MOST_PUSHED)
  // The user's wish, kept apart from whether the board allows it: on too large a board the box
  // shows unchecked, but the stored value is left alone and shows again on a smaller one.
  const push = useStore(view, (state) => state.push)
  const isReserving = useStore(view, (state) => state.mode === 'area')
  // Only whether something is selected is followed here; the focus button reads the selection
  // itself at the moment of the click.
  const hasSelection = useStore(view, (state) => state.selection.length > 0)
  const blocked = useStore(view, isBlocked)
  return (
    <WorkspaceMenu
      ariaLabel="Placement settings"
      label={<Icon name="settings" width={16} height={16} aria-hidden />}
      className="zq-placement-settings"
    >
      <p className="zq-menu-caption">Movement</p>
      <label className="flex items-center gap-3 px-2.5 py-1">
        <span className="flex-1">Snap</span>
        <Select
          size="sm"
          aria-label="Placement snap grid"
          value={grid}
          onChange={({ target }) => set({ grid: Number(target.value) })}
        >
          <option value={0}>Off</option>
          {GRIDS.map((step) => (
            <option key={step} value={step}>
              {step} mm
            </option>
          ))}
        </Select>
      </label>
      <div className="px-2.5 py-1.5">
        <CheckLine
          label="Push neighbors"
          checked={push && canPush}
          disabled={!canPush}
          onChange={(isOn) => set({ push: isOn })}
        />
      </div>
      <button type="button" disabled={!hasSelection} onClick={() => fit(view.getState().selection)}>
        Focus selected parts (F)
      </button>
      <button
        type="button"
        aria-pressed={isReserving}
        disabled={blocked}
        onClick={() => {
          // A second click goes back to 'select', whatever mode came before 'area'. The board
          // panel opens either way.
          set({ mode: isReserving ? 'select' : 'area' })
          setInspector('board')
        }}
      >
        Reserve board space…
      </button>
      <p className="zq-hint px-2.5 py-1">Reserved space is a placement guide, not an enclosure.</p>
    </WorkspaceMenu>
  )
}
