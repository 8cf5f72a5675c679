import type { CheckFinding } from '../../../data/inspections/check-reports.ts'
import type { AssistantSurface } from '../../state/ui-store.ts'

/** What the assistant is told of the checks on show. Over the board they come before what lies under them. */
export const checksSurface = (
  projectId: string,
  contextual: boolean,
  finding: CheckFinding | undefined,
  details: object,
): AssistantSurface => ({
  projectId,
  label: finding ? 'Checks · Selected finding' : contextual ? 'Board / Checks' : 'Review / Checks',
  priority: contextual ? 50 : 10,
  details: JSON.stringify({ finding, ...details }),
})
