export const steps = ['PCB', 'Start', 'Review'] as const
export type EnclosureStep = (typeof steps)[number]

export const stepLabels: Record<EnclosureStep, string> = { PCB: 'Boards', Start: 'Case', Review: 'Preview' }

/** Equal for the same boards, in whichever order. */
export const enclosureSelectionKey = (paths: readonly string[]): string =>
  JSON.stringify([...new Set(paths)].toSorted())

interface Progress {
  /** The boards of the design. */
  paths: readonly string[]
  /** Those whose size is known. */
  readyPaths: readonly string[]
  /** The key of the boards that the user has confirmed. */
  confirmedSelection: string | null
  hasPreview: boolean
  /** Whether a draft waits for the user to decide about it. */
  recovering?: boolean
}

export interface EnclosureWorkflowState {
  canContinue: boolean
  boardsComplete: boolean
  caseUnlocked: boolean
  previewUnlocked: boolean
  boardsHint: string
  /** Why the case can't be designed yet. */
  caseHint: string | null
  previewHint: string
}

/** Which steps are open, and what is missing for the others. */
export function enclosureWorkflow(progress: Progress): EnclosureWorkflowState {
  const { paths, confirmedSelection, hasPreview } = progress
  const reason = reasonToStay(progress)
  const canContinue = reason === null
  const boardsComplete = canContinue && confirmedSelection === enclosureSelectionKey(paths)
  return {
    canContinue,
    boardsComplete,
    caseUnlocked: boardsComplete,
    previewUnlocked: boardsComplete && hasPreview,
    boardsHint: reason ?? 'Your boards are ready. Use automatic setup or choose your case options.',
    caseHint: boardsComplete ? null : (reason ?? 'Confirm your boards to unlock case setup.'),
    previewHint: boardsComplete ? 'Create a case preview to unlock this step.' : 'Complete Boards and Case first.',
  }
}

function reasonToStay({ paths, readyPaths, recovering = false }: Progress): string | null {
  if (recovering) return 'Resolve the saved draft first.'
  if (paths.length === 0) return 'Choose at least one board to continue.'
  return paths.every((path) => readyPaths.includes(path)) ? null : 'Reading the selected boards…'
}

/** Back to where the user can go on from, when what they were working on has gone; else the same step. */
export function correctedStep(
  step: EnclosureStep,
  { paths, confirmedSelection, hasPreview }: Omit<Progress, 'readyPaths' | 'recovering'>,
): EnclosureStep {
  if (paths.length === 0 || confirmedSelection !== enclosureSelectionKey(paths)) return 'PCB'
  return step === 'Review' && !hasPreview ? 'Start' : step
}
