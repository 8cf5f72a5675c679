/*
 * Presents the two sources of a project with one board and offers the next step that fits. With
 * both present, the main button drafts a comparison for the agent; with one missing, it opens the
 * tab of the missing one. The two synchronization directions go to the agent as questions too, so
 * nothing is changed from here.
 */
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { comparisonText } from './standing.ts'
import { SyncDetails } from './sync-details.tsx'
import { ReviewDesignSources } from './widgets.tsx'

interface Props {
  projectId: string
  hasPcb: boolean
  hasSchematic: boolean
  /** The last check has compared them, and nothing has changed since. */
  isCompared: boolean
  /** Drafts a question for the agent. */
  onAsk: (question: string) => void
}

/**
 * The prompts tell the agent to apply nothing yet, since neither file is known to be the right
 * one.
 */
const COMPARE =
  'Review the saved schematic and PCB. Explain their differences and which synchronization direction is appropriate. Do not apply any change or save an open native document until I have chosen a direction.'
const TO_PCB =
  'Review updating this PCB from the saved schematic. Explain the proposed footprint and connection changes, preserve board-only items, and name every native document save that is needed. Do not apply anything yet.'
const TO_SCHEMATIC =
  'Review bringing the saved PCB changes back into the schematic. Identify the electrical and footprint differences, explain what can be brought back, and propose native schematic edits without applying them.'

/** The PCB and the schematic of a project with one board, which nobody but the user can call equal. */
export function SingleBoardSources({ projectId, hasPcb, hasSchematic, isCompared, onAsk }: Props) {
  // Governs the status, the icon, the label and the action together, so the button does what it
  // says.
  const hasBoth = hasPcb && hasSchematic
  const act = () => {
    // Guards against a click that arrives after another project was opened; the tab in the UI
    // store would then change for the wrong one.
    if (!isActiveProject(projectId)) return
    // With only a PCB the schematic tab opens. With only a schematic, or with neither, it is the
    // PCB tab, matching the label "Add PCB".
    if (hasBoth) onAsk(COMPARE)
    else useUiStore.getState().setBoardTab(hasPcb ? 'schematic' : 'pcb')
  }
  const textOf = (exists: boolean) => (exists ? 'Saved source' : 'Not added')
  return (
    <ReviewDesignSources
      pcb={textOf(hasPcb)}
      schematic={textOf(hasSchematic)}
      status={hasBoth ? comparisonText(isCompared) : 'Both sources are needed for comparison'}
      note="Review the differences before choosing a synchronization direction."
      action={
        <Button variant="primary" size="sm" onClick={act}>
          {hasBoth && <Icon name="sparkles" width={16} height={16} aria-hidden />}
          {hasBoth ? 'Ask about differences' : hasPcb ? 'Add schematic' : 'Add PCB'}
        </Button>
      }
    >
      <SyncDetails onReviewPcb={() => onAsk(TO_PCB)} onReviewSchematic={() => onAsk(TO_SCHEMATIC)}>
        <p>
          A newer timestamp does not identify which design should change. Generated-output freshness does not establish
          schematic/PCB equivalence.
        </p>
        <p>
          Ask the agent to review the intended direction and native source changes before saving. Some native preview
          tools also save the live schematic; the review must explain that before running them.
        </p>
      </SyncDetails>
    </ReviewDesignSources>
  )
}
