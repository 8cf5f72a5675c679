/*
 * Draws four buttons for the selected parts: rotate, lock or unlock, group and ungroup. Selection
 * and session are read from the store `view`, while edits go through `change`, whose callbacks
 * work on the session they are given. The limits from useSelectionLimits decide what is disabled.
 * Rotating stops at a locked part, whereas the lock button stays usable then, as it is also the
 * way to unlock.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { groupParts, ungroupParts } from '../geometry/moves/groups.ts'
import { expanded } from '../geometry/moves/units.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'
import { useSelectionLimits } from './selection.ts'

/** What is done with all selected parts at once. */
export function SelectionActions({ workspace }: { workspace: PlacementController }) {
  const { change, rotate, view } = workspace
  const { blocked, locked, fixed } = useSelectionLimits(workspace)
  const selection = useStore(view, (state) => state.selection)
  // True as soon as one selected part carries a group; without a session it is false.
  const hasGroup = useStore(
    view,
    (state) => shownSession(state)?.parts.some(({ id, group }) => group && state.selection.includes(id)) ?? false,
  )
  // All parts get the same value, whatever each had before. If one of three is locked, `locked` is
  // true and all three become free; only when none is locked are all locked.
  const toggleLock = () =>
    change((session) => {
      const ids = new Set(expanded(session, selection))
      for (const part of session.parts) if (ids.has(part.id)) part.locked = !locked
    })
  return (
    <div className="mt-3 grid grid-cols-2 gap-1.5">
      <Button size="sm" disabled={fixed} onClick={rotate}>
        <Icon name="rotate" width={16} height={16} aria-hidden />
        Rotate 90°
      </Button>
      <Button size="sm" disabled={blocked} onClick={toggleLock}>
        <Icon name="lock" width={16} height={16} aria-hidden />
        {locked ? 'Unlock' : 'Lock position'}
      </Button>
      <Button
        size="sm"
        disabled={blocked || selection.length < 2}
        onClick={() => change((session) => void groupParts(session, selection))}
      >
        Group
      </Button>
      <Button
        size="sm"
        disabled={blocked || !hasGroup}
        onClick={() => change((session) => ungroupParts(session, selection))}
      >
        Ungroup
      </Button>
    </div>
  )
}
