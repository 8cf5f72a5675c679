import type { IconName } from '../kit/icon.tsx'
import { TaskButton } from '../kit/bars/task-button.tsx'
import type { BoardTab } from '../state/view-facts.ts'

interface Props {
  /** The view that is shown. */
  tab: BoardTab
  disabled?: boolean
  onOpen: (view: BoardTab) => void
  onOpenChecks: () => void
}

/** What there is to do with a board, at the end of the bar above it. A task that is open leads back from here as well. */
export function BoardTasks({ tab, disabled, onOpen, onOpenChecks }: Props) {
  const task = (view: BoardTab, label: string, icon: IconName, wayBack: string) => (
    <TaskButton
      {...{ label, icon, disabled }}
      {...(tab === view && { hint: wayBack, 'aria-current': 'page' })}
      onClick={() => onOpen(tab === view ? 'pcb' : view)}
    />
  )
  const isFlat = tab === 'pcb' || tab === 'placement' || tab === 'cinema'
  return (
    <>
      {isFlat && task('placement', 'Edit placement', 'move', 'Close placement and return to PCB')}
      {task('cinema', 'Routing', 'route', 'Close routing and return to PCB')}
      <TaskButton label="Checks" icon="checkCircle" disabled={disabled} onClick={onOpenChecks} />
    </>
  )
}
