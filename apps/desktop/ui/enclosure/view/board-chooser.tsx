/*
 * Shows the board picker in a floating panel of the enclosure designer, where the Done button and
 * the panel's own close control run the same handler.
 */
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { BoardPicker } from '../boards/board-picker.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'

/** For cases with several boards. */
export function BoardChooser({ designer }: { designer: EnclosureDesigner }) {
  // Closing merely hides the panel; no choice is committed or undone here.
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
      <BoardPicker designer={designer} />
    </FloatingPanel>
  )
}
