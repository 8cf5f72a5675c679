/*
 * Gives the composer a function that makes a chat in the active project, or in a new idea where
 * none is active and startsProject allows it. Failures are thrown on to the caller once the
 * navigation state has been put in order.
 */
import type { CreateThreadInput, ThreadRecord } from '@orvenix/model/threads'
import { useCallback } from 'react'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { useCreateIdea } from '../../../data/accessors/projects.ts'
import { useThreadMutations } from '../../../data/accessors/threads.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

export type CreateThread = (choice: Pick<CreateThreadInput, 'agentId' | 'model'>) => Promise<ThreadRecord>

/** Gives the function that makes the chat for its first message, and a project for the idea where that begins one. */
export function useCreateThread(startsProject: boolean): CreateThread {
  const { mutateAsync: createIdea } = useCreateIdea()
  const { mutateAsync: create } = useThreadMutations().create

  return useCallback(
    async ({ agentId, model }) => {
      const { activeProjectId, activeThreadId, setProjectPickerOpen, adoptSketchProject } = useUiStore.getState()
      // A chat can already be active in the store while the caller still has no record of it;
      // making another now would split the conversation.
      if (activeThreadId) throw new Error('Wait for the current chat to load before sending.')
      if (!activeProjectId && !startsProject) {
        setProjectPickerOpen(true)
        throw new Error('Choose or create a project before sending a message.')
      }

      let ideaId: string | null = null
      try {
        if (!activeProjectId) ideaId = (await createIdea()).id
        // With no project active, ideaId has been set just above, so one of the two is there. A
        // missing model is left out of the input altogether.
        return await create({ projectId: activeProjectId ?? ideaId, agentId, ...(model && { model }) })
      } catch (error) {
        // The next try goes into this idea, or every failure would leave one behind.
        if (ideaId) adoptSketchProject(ideaId)
        const isMissing = error instanceof CoreHttpError && error.code === 'project_not_found'
        // The user may have moved on during the requests, so the selection is cleared only if this
        // project is still active and no chat has been opened meanwhile. That is also why the
        // state is read afresh.
        if (isMissing && isActiveProject(activeProjectId) && !useUiStore.getState().activeThreadId) {
          useUiStore.getState().setActiveProject(null)
          setProjectPickerOpen(true)
        }
        throw error
      }
    },
    [createIdea, create, startsProject],
  )
}
