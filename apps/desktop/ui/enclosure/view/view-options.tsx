import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/floating-panel.tsx'
import { MechanicalViewCube } from '../../mechanical/embed/mechanical-view-cube.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled } from '../design/designer-state.ts'

/** How the case is looked at. */
export function ViewOptions({ designer }: { designer: EnclosureDesigner }) {
  const { camera, history, readings, restoreHistory, set, view } = designer
  const state = useStore(view)
  const { transparent, caseVisible, openLid, preview } = state
  const orientation = useStore(readings, (reading) => reading.orientation)
  const isOff = actionsDisabled(state)
  const hasLid = preview?.meshes?.lid !== undefined
  const option = (label: string, onClick: () => void, rest: { disabled?: boolean; 'aria-pressed'?: boolean } = {}) => (
    <Button variant="ghost" size="sm" {...rest} onClick={onClick}>
      {label}
    </Button>
  )
  return (
    <FloatingPanel
      as="aside"
      title="View options"
      onClose={() => set({ viewMenu: false })}
      className="zq-enclosure-view-menu"
    >
      <MechanicalViewCube orientation={orientation} onView={(side) => camera.scene?.view(side)} />
      <div className="mt-2 grid grid-cols-2 gap-1">
        {option('See through', () => set({ transparent: !transparent }), { 'aria-pressed': transparent })}
        {option(caseVisible ? 'Hide case' : 'Show case', () => set({ caseVisible: !caseVisible }), {
          'aria-pressed': !caseVisible,
        })}
        {hasLid &&
          option(openLid ? 'Close lid' : 'Open lid', () => set({ openLid: !openLid }), { 'aria-pressed': openLid })}
        {option('Undo', () => restoreHistory(), { disabled: isOff || history.undoLabel === null })}
        {option('Redo', () => restoreHistory(true), { disabled: isOff || history.redoLabel === null })}
      </div>
    </FloatingPanel>
  )
}
