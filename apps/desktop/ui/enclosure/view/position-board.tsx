/*
 * Gives the selected board its tools: a choice of what dragging does, a quarter turn, and a lock.
 * The drag mode goes into the shared store, the lock is written into the design through edit, and
 * the turn goes through the preview flow. Without a design or a current board nothing is shown.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import type { SceneMode } from '../../mechanical/scene/scene-types.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, currentBoard } from '../design/designer-state.ts'
import { turnBoard } from './preview-flow.ts'

/**
 * The lock is tested before the mode, because the lock handler below doesn't set the mode back: a
 * board locked while in "translate" gets the hint to unlock it, not the one about arrows.
 */
function helpFor(mode: SceneMode, isLocked: boolean): string {
  if (isLocked) return 'Unlock to move or rotate this board.'
  if (mode === 'translate') return 'Drag an arrow or square handle. Empty space moves the camera.'
  return mode === 'rotate' ? 'Drag the ring, or use Turn 90°.' : 'Choose Move or Rotate to position this board.'
}

/** Tools for the board that is selected. */
export function PositionBoard({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { design, placementMode } = state
  const board = currentBoard(state)
  if (!design || !board) return null
  const { placement, features } = board
  const isLocked = placement.locked === true
  const isOff = actionsDisabled(state)
  // Moving and turning need the board's features as well as an unlocked placement. The lock button
  // goes by isOff alone, otherwise a locked board could not be unlocked here.
  const isFixed = isOff || isLocked || !features
  const lock = () => {
    // The entry is found by identity, so currentBoard has to return the very object held in
    // design.boards; a copy would match nothing and leave the lock as it was. Other entries keep
    // their references.
    const boards = design.boards.map((one) => (one === placement ? { ...one, locked: !isLocked } : one))
    designer.edit({ ...design, boards }, 'Board position lock')
  }
  return (
    <section
      aria-label="Selected board controls"
      data-enclosure-control="placement"
      className="grid justify-items-start gap-2"
    >
      <h3 className="flex items-baseline gap-2 text-sm">
        Position selected board
        <small className="font-normal text-muted">{isLocked ? 'Locked' : 'Case stays fixed'}</small>
      </h3>
      <Segment
        label="What dragging does"
        options={[
          { id: 'orbit', label: 'Camera', disabled: isOff },
          { id: 'translate', label: 'Move', disabled: isFixed },
          { id: 'rotate', label: 'Rotate', disabled: isFixed },
        ]}
        value={placementMode}
        onChange={(mode) => designer.set({ placementMode: mode })}
      />
      <div className="flex gap-2">
        <Button size="sm" disabled={isFixed} onClick={() => turnBoard(designer)}>
          Turn 90°
        </Button>
        <Button size="sm" disabled={isOff} onClick={lock}>
          {isLocked ? 'Unlock board' : 'Lock board'}
        </Button>
      </div>
      <p role="status" className="zq-hint">
        {helpFor(placementMode, isLocked)}
      </p>
      <small className="text-muted">Moving a board requires a new preview to recheck ports and fit.</small>
    </section>
  )
}
