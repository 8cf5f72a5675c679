import type { AssistantSurface } from '../../state/ui-state.ts'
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
