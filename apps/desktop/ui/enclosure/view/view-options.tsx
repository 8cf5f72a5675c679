/*
 * Shows a floating panel with the view cube, the sight toggles, and undo and redo. The cube's
 * orientation comes from the readings store, and picking a side goes to the scene. Closing sets
 * viewMenu to false in the view store, so the owner decides whether the panel is drawn.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { MechanicalViewCube } from '../../mechanical/embed/mechanical-view-cube.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled } from '../design/designer-state.ts'
import { CaseButton, LidButton, SeeThroughButton } from './sight.tsx'

/** How the case is looked at. */
export function ViewOptions({ designer }: { designer: EnclosureDesigner }) {
  // The history is a plain object read while rendering, not a store with a hook. A null label
  // means there is nothing to undo or redo. The undo click is wrapped in a function so that the
  // click event is not passed on as the argument, where true asks for redo.
  const { camera, history, readings, restoreHistory, set, view } = designer
  const orientation = useStore(readings, (reading) => reading.orientation)
  const isOff = useStore(view, actionsDisabled)
  useStore(view, ({ design }) => design) // the history changes with it
  return (
    <FloatingPanel
      as="aside"
      title="View options"
      onClose={() => set({ viewMenu: false })}
      className="zq-enclosure-view-menu"
    >
      <MechanicalViewCube orientation={orientation} onView={(side) => camera.scene?.view(side)} />
      <div className="mt-2 grid grid-cols-2 gap-1">
        <SeeThroughButton designer={designer} />
        <CaseButton designer={designer} />
        <LidButton designer={designer} />
        <Button
          variant="ghost"
          size="sm"
          disabled={isOff || history.undoLabel === null}
          onClick={() => restoreHistory()}
        >
          Undo
        </Button>
        <Button
          variant="ghost"
          size="sm"
          disabled={isOff || history.redoLabel === null}
          onClick={() => restoreHistory(true)}
        >
          Redo
        </Button>
      </div>
    </FloatingPanel>
  )
}
