import { Status } from '../../kit/status.tsx'
import type { Workspace } from './use-workspace.ts'

const SAVED = ['Saved in project', 'Enclosure settings loaded', 'Enclosure saved']
const FAILED = ['Save failed', 'Not loaded']

interface Props {
  workspace: Workspace
  /** Says "Saved" for all that is saved. */
  short?: boolean
  className: string
}

/** Whether the project is saved, and what is being done with it. */
export function SaveStatus({ workspace, short = false, className }: Props) {
  const { projectSaveState: text, isDesigning, assembly } = workspace
  const { busy, saveState } = assembly
  const isSaved = SAVED.includes(text)
  const isAtWork = busy !== '' || text.endsWith('…')
  return (
    <Status
      state={isSaved ? 'saved' : FAILED.includes(text) ? 'failed' : isAtWork ? 'checking' : 'unsaved'}
      action={
        !isDesigning && saveState === 'Save failed' ? { label: 'Retry save', onClick: workspace.saveAgain } : undefined
      }
      className={className}
    >
      {short && isSaved ? 'Saved' : text}
    </Status>
  )
}
