/*
 * Joins the session of the open project, the requests to start and stop it, and the agent choice
 * into the one object that the Finish it button and panel work from. The flags are derived anew on
 * each render, and begin and stop act on those of their own render. Failures of either request end
 * up as the error of the composer's draft.
 */
import {
  useFinishIt,
  useFinishItNeedsWork,
  useStartFinishIt,
  useStopFinishIt,
} from '../../../data/accessors/finish-it.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { AgentChoice } from '../agents/agent-choice.ts'
import { finishItActive } from './finish-it-progress.ts'
import { setComposerError } from './outbox.ts'

interface Place {
  draftKey: string
  projectId: string | null
  /** The open chat, if any. */
  threadId: string | undefined
  choice: AgentChoice
  /** Whether the project is one that an agent can finish by itself. */
  qualifies: boolean
}

export type FinishItRun = ReturnType<typeof useFinishItRun>

/** The run in which an agent finishes the open project's board. */
export function useFinishItRun({ draftKey, projectId, threadId, choice, qualifies }: Place) {
  const { data: session = null } = useFinishIt(projectId)
  const isCompleted = session?.status === 'completed'
  // As long as the answer is unknown needsWork is undefined, and a completed board counts as
  // finished rather than outdated.
  const { data: needsWork } = useFinishItNeedsWork(projectId, isCompleted)
  const { mutateAsync: start, isPending: isStarting } = useStartFinishIt()
  const { mutateAsync: requestStop, isPending: isStopping } = useStopFinishIt()

  const isActive = finishItActive(session)
  const isOutdated = isCompleted && needsWork === true
  const isFinished = isCompleted && !isOutdated
  // Covers the gap between pressing the button and the session turning active, as well as an
  // effort setting that is still being saved.
  const isBusy = isActive || isStarting || isStopping || choice.isSavingEffort
  const setError = (error: unknown) => setComposerError(draftKey, error)

  async function begin() {
    // Checks for itself instead of relying on a disabled button, and adds what canBegin doesn't
    // cover: the project and isReady. It returns without a message.
    if (!projectId || isBusy || isFinished || !choice.isReady()) return
    if (!qualifies) {
      return setError('Finish it currently supports single-board projects. Ask about the selected board instead.')
    }
    // An earlier error is cleared only now, once nothing stands in the way of a new attempt.
    setError(null)
    try {
      const { agentId, model } = choice
      // The chat to open is taken from the started session and not from threadId, which is
      // undefined when no chat is open.
      const { session: started } = await start({ projectId, threadId, agentId, model })
      if (!isActiveProject(projectId)) return // its chat would ask to close the one opened since
      useUiStore.getState().setActiveThread(started.threadId)
    } catch (error) {
      setError(error)
    }
  }

  async function stop() {
    if (!projectId) return
    try {
      await requestStop(projectId)
    } catch (error) {
      setError(error)
    }
  }

  return {
    session: session && (qualifies || isActive) ? session : null,
    isFinished,
    isOutdated,
    isStopping: isStopping || session?.status === 'stopping',
    canBegin: !isBusy && !isFinished && choice.isSettled && choice.agent?.installed !== false,
    begin,
    stop,
  }
}
