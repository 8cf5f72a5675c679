/*
 * Handles undo, redo and the two mode keys through one listener on the window. A key has to pass
 * the test of whether it is meant for this screen and is then matched to an action. Only if there
 * is one is the event stopped and the action run, so other keys go on untouched.
 */
import { type RefObject, useEffect } from 'react'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { PlacementController } from '../workspace/controller.ts'

/** What takes letters and chords for itself. */
const FIELDS = 'input, textarea, select, [contenteditable], [role="combobox"], [role="listbox"]'

/** Keys that work wherever the focus is on the screen, before anything there hears of them. */
export function usePlacementKeys(workspace: PlacementController, rootRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      const act = isForUs(workspace, event) && keyAction(workspace, event, rootRef.current)
      if (!act) return
      event.preventDefault()
      event.stopPropagation()
      act()
    }
    // The removal has to pass the same `true`, or the capturing listener would stay after the
    // screen is gone.
    addEventListener('keydown', listener, true)
    return () => removeEventListener('keydown', listener, true)
  }, [workspace, rootRef])
}

function isForUs({ baseline }: PlacementController, { defaultPrevented, target }: KeyboardEvent): boolean {
  const { activeProjectId, boardTab } = useUiStore.getState()
  const isOnShow = activeProjectId === baseline.projectId && boardTab === 'placement' && modalDialogs().length === 0
  const isField = target instanceof HTMLElement && (target.isContentEditable || target.closest(FIELDS) !== null)
  return isOnShow && !defaultPrevented && !isField
}

function keyAction({ redo, set, undo }: PlacementController, event: KeyboardEvent, root: HTMLElement | null) {
  if (event.altKey) return null
  // With Shift held the key arrives as `Z`, so without lower-casing Ctrl+Shift+Z would miss the
  // redo below.
  const key = event.key.toLowerCase()
  if (event.ctrlKey || event.metaKey) {
    if (key === 'z') return event.shiftKey ? redo : undo
    return key === 'y' ? redo : null
  }
  const mode = ({ v: 'select', h: 'pan' } as const)[key]
  if (!mode) return null
  return () => {
    set({ mode })
    // The focus goes to the board along with the mode, without scrolling it into view.
    canvasOf(root)?.focus({ preventScroll: true })
  }
}

export const canvasOf = (screen: HTMLElement | null) => screen?.querySelector<HTMLElement>('.zq-placement-canvas')
