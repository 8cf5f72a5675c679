/*
 * Holds which project dialog is open and renders it. The state is null or an object whose one key,
 * `create`, `promote` or `change`, selects the component, which comes from `SCREENS` and is
 * skipped if it isn't there. The project picker stands apart from this state and is rendered
 * whenever it exists.
 */
import type { ProjectDetail } from '@orvenix/model/projects'
import { useEffect, useRef, useState } from 'react'
import { openProject } from '../../state/opening.ts'
import { type ProjectAction, SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Canvas } from './use-canvas.ts'

export type ProjectDialog =
  | { create: 'create' | 'github' }
  /** An idea that becomes a project. */
  | { promote: ProjectDetail }
  | { change: ProjectAction }

/** The dialog that is open. One for an idea opens by itself when its agent has been asked to build something. */
export function useProjectDialog({ record, isReplying }: Canvas) {
  const [dialog, setDialog] = useState<ProjectDialog | null>(null)
  const lastRequest = useRef('')
  // While a reply runs or a dialog is open there is no idea to look at. When that ends the idea
  // comes back, and the effect below runs again.
  const idea = isReplying || dialog ? undefined : record.data
  useEffect(() => {
    const requestedBuild = idea?.manifest.ideaDraft?.requestedBuild
    if (!idea || !requestedBuild) return
    // For idea `amp` with request `r1` the key is `amp:r1`. Closing the dialog leads back here
    // with the same key and nothing opens, while `amp:r2` would open it again.
    const request = `${idea.id}:${requestedBuild}`
    if (request === lastRequest.current) return // the user has closed its dialog
    lastRequest.current = request
    setDialog({ promote: idea })
  }, [idea])
  return [dialog, setDialog] as const
}

interface Props {
  dialog: ProjectDialog | null
  threadId: string | null
  onClose: () => void
}

export function ProjectDialogs({ dialog, threadId, onClose }: Props) {
  const { createProject: Create, promoteIdea: Promote, projectAction: Change, projectPicker: Picker } = SCREENS
  return (
    <>
      {Picker && <Picker />}
      {dialog && 'create' in dialog && Create && (
        <Create
          initialMode={dialog.create}
          onClose={onClose}
          onCreated={(projectId) => {
            openProject(projectId)
            useUiStore.getState().setBoardOpen(true)
            onClose()
          }}
        />
      )}
      {dialog && 'promote' in dialog && Promote && (
        <Promote key={dialog.promote.id} project={dialog.promote} threadId={threadId} onClose={onClose} />
      )}
      {dialog && 'change' in dialog && Change && (
        <Change key={dialog.change.id} project={dialog.change} onClose={onClose} />
      )}
    </>
  )
}
