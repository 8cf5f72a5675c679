import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { askAboutDraft } from './questions.ts'

const TASKS = [
  { tab: 'parts', label: 'Arrange' },
  { tab: 'board', label: 'Resize' },
  { tab: 'review', label: 'Layout checks' },
] as const

/** What there is to do with the draft, in the bar above the canvas. */
export function TaskTools({ workspace }: { workspace: PlacementController }) {
  const inBar = useToolbarSlot('data-placement-toolbar-slot')
  const busy = useStore(workspace.view, (state) => state.busy !== '')
  const shown = useStore(workspace.view, (state) => (state.inspectorOpen ? state.inspector : null))
  return inBar(
    <div role="group" aria-label="Placement tasks" className="zq-toolbar p-0">
      <hr className="max-[1200.01px]:hidden" />
      <Button variant="ghost" size="sm" disabled={busy} onClick={workspace.exitPlacement}>
        <Icon name="chevronLeft" width={16} height={16} aria-hidden />
        Back to PCB
      </Button>
      {TASKS.map(({ tab, label }) => (
        <Button
          key={tab}
          variant="ghost"
          size="sm"
          aria-pressed={shown === tab}
          onClick={() => workspace.setInspector(tab)}
        >
          {label}
        </Button>
      ))}
      <CanvasToolButton
        icon="sparkles"
        label="Ask about this placement draft"
        onClick={() => {
          workspace.set({ inspectorOpen: false })
          askAboutDraft(workspace)
        }}
      />
    </div>,
  )
}
