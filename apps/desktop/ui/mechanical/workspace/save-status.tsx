import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { Status } from '../../kit/feedback/status.tsx'
import type { SaveState } from '../assembly/assembly-session.ts'
import { isBusy, isDesigning, projectSaveState } from './mechanical-view.ts'
import type { Workspace } from './workspace.ts'

const STATES: Record<string, 'saved' | 'failed' | 'outdated'> = {
  'Saved in project': 'saved',
  'Enclosure settings loaded': 'saved',
  'Enclosure saved': 'saved',
  'Enclosure needs attention': 'outdated',
  'Board models need attention': 'outdated',
  'Save failed': 'failed',
  'Not loaded': 'failed',
}

interface Props {
  workspace: Workspace
  /** Says "Saved" for all that is saved. */
  short?: boolean
  className?: string
  /** Hides it where there is little room, unless there is something to do about it. */
  yielding: string
}

/** Whether the project is saved, and what is being done with it. */
export function SaveStatus({ workspace, short = false, className, yielding }: Props) {
  const { view } = workspace
  const text = useStore(view, projectSaveState)
  const busy = useStore(view, isBusy)
  const saveState = useStore(view, (shown) => (isDesigning(shown) ? null : shown.assembly.saveState))
  const isSaved = STATES[text] === 'saved'
  const isAtWork = busy || text.endsWith('…')
  const action = actionFor(saveState, workspace)
  return (
    <Status
      state={isAtWork ? 'checking' : (STATES[text] ?? 'unsaved')}
      action={action}
      className={cn(className, !action && yielding)}
    >
      {short && isSaved ? 'Saved' : text}
    </Status>
  )
}

function actionFor(saveState: SaveState | null, { saveAgain, openAgain }: Workspace) {
  if (saveState === 'Save failed') return { label: 'Retry save', onClick: saveAgain }
  return saveState === 'Not loaded' ? { label: 'Try again', onClick: openAgain } : undefined
}
