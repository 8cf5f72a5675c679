/*
 * Shows the toolbar that leads from the draft back to the PCB, to the inspector's tabs or to the
 * assistant. The pressed button is derived from the store and not kept here, so it stays right
 * when the inspector is opened or closed elsewhere.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { askAboutDraft } from './questions.ts'

const TASKS = [
  { tab: 'parts', label: 'Arrange' },
  { tab: 'board', label: 'Resize' },
  { tab: 'review', label: 'Layout checks' },
] as const

/** What there is to do with the draft. */
export function TaskTools({ workspace }: { workspace: PlacementController }) {
  // Reduced to a boolean, so that a new busy text doesn't render the toolbar again.
  const busy = useStore(workspace.view, (state) => state.busy !== '')
  // Null while the inspector is closed, or the tab it still remembers would look pressed.
  const shown = useStore(workspace.view, (state) => (state.inspectorOpen ? state.inspector : null))
  return (
    <div role="group" aria-label="Placement tasks" className="zq-float zq-toolbar">
      <Button variant="ghost" size="sm" disabled={busy} onClick={workspace.exitPlacement}>
        <Icon name="chevronLeft" width={16} height={16} aria-hidden />
        Back to PCB
      </Button>
      <hr />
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
      <hr />
      <AskButton
        about="Ask about this placement draft"
        onClick={() => {
          // Closing comes first because `askAboutDraft` reads the state anew and builds its
          // surface from what it finds then.
          workspace.set({ inspectorOpen: false })
          askAboutDraft(workspace)
        }}
      />
    </div>
  )
}
