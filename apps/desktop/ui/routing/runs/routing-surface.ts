/*
 * Describes the routing view to the assistant and sends it a ready-made question about the board.
 * The description is built from the current routing state as JSON, where undefined fields drop
 * out, so a view without a run simply has no run id.
 */
import { askAboutSurface, focusedSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import type { AssistantSurface } from '../../state/ui-state.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Routing } from './routing.ts'

const INSTRUCTION =
  'Candidate creation and explicit Apply are separate. Partial routing and recorded playback do not establish electrical checks or manufacturing readiness.'

/** What the agent gets to know of the routing view. */
export const routingSurface = (routing: Routing, isSetupOpen: boolean): AssistantSurface => ({
  projectId: routing.projectId,
  label: routing.sourceName ? `Routing / ${routing.sourceName}` : 'Routing',
  priority: 10,
  details: JSON.stringify({
    board: routing.board,
    sourceSha256: routing.sourceSha256,
    sourceDirectory: routing.prefix || '.',
    router: routing.router?.id,
    setupOpen: isSetupOpen,
    runId: routing.runId,
    runStatus: routing.run?.status,
    creatingCandidate: routing.isBusy,
    error: routing.failure ?? routing.startError,
    instruction: INSTRUCTION,
  }),
})

const QUESTION =
  'Review this board’s saved source and routing needs. Explain the remaining connections, current candidate and router settings before proposing changes.'

/** With what the screen in front tells of itself. */
export function askAboutRouting(projectId: string): void {
  // Without this check the question could carry the state of a project that is no longer in front.
  if (!isActiveProject(projectId)) return
  const state = useUiStore.getState()
  const details = JSON.stringify({ board: state.assemblyBoardByProject[projectId] })
  // The focused surface knows more than the board selection, so the details built above serve only
  // when there is none.
  askAboutSurface(focusedSurface(state) ?? { projectId, label: 'Board / Routing', details }, QUESTION)
}
