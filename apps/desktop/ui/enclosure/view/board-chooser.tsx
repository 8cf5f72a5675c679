import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/floating-panel.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { Panel } from './panels.tsx'

/** For cases with several boards. */
export function BoardChooser({ designer }: { designer: EnclosureDesigner }) {
  const close = () => designer.set({ choosingBoards: false })
  return (
    <FloatingPanel
      as="aside"
      title="Choose enclosure boards"
      onClose={close}
      className="zq-enclosure-board-choice"
      footer={
        <Button variant="primary" size="sm" className="w-full" onClick={close}>
          Done
        </Button>
      }
    >
      <Panel name="BoardPicker" designer={designer} />
    </FloatingPanel>
  )
}
