import { useEffect, useEffectEvent } from 'react'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Icon } from '../../kit/icon.tsx'
import { askAboutSurface, captureAssistantContext, selectAssistantState } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { DrcTab } from './drc-tab.tsx'

interface Props {
  projectId: string
  open: boolean
  onClose: () => void
}

const QUESTION =
  'Help me understand this board’s saved check results. Explain the selected finding, what has actually been checked, and the safest next step before changing anything.'

/** The checks over the board that they are about. */
export function BoardChecksDialog({ projectId, open, onClose }: Props) {
  const { data, isFetching, isError } = useBoardSources(projectId)
  const settingsOpen = useUiStore((ui) => ui.settingsOpen)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (open && settingsOpen) close()
  }, [open, settingsOpen])

  const showAll = () => {
    if (!isActiveProject(projectId)) return
    onClose()
    useUiStore.getState().setBoardTab('drc')
  }
  const ask = () => {
    if (!isActiveProject(projectId)) return
    const state = selectAssistantState(useUiStore.getState())
    const { label, details } = captureAssistantContext(state, data, isFetching || isError)
    askAboutSurface({ projectId, label, details }, QUESTION)
    onClose()
  }
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title="Board checks"
      className="h-full max-h-[880px] w-[1120px]"
      headerActions={
        <>
          <Button size="sm" onClick={showAll}>
            <Icon name="externalLink" width={16} height={16} aria-hidden />
            Full results
          </Button>
          <AskButton about="Ask about these checks" onClick={ask} />
        </>
      }
    >
      <DrcTab contextual onNavigate={onClose} />
    </Dialog>
  )
}
