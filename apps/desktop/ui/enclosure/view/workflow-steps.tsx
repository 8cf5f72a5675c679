/*
 * Draws the navigation through the workflow steps and lets the user jump to those that are open.
 * The workflow derived from the designer's state goes through a small table that yields, per step,
 * whether it is locked or complete and why. That result then sets the label, icon, tooltip and
 * disabled state. A click writes the step to the store and clears the notice.
 */
import { useStore } from 'zustand'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, stepNeedsAttention, workflowOf } from '../design/designer-state.ts'
import { type EnclosureStep, type EnclosureWorkflowState, stepLabels, steps } from '../design/workflow.ts'

const STATE_LABELS = {
  locked: 'Locked',
  attention: 'Needs attention',
  current: 'Current',
  complete: 'Complete',
  available: 'Ready',
}

/**
 * Locked and complete are separate from being current, which the component adds from the state.
 */
interface Progress {
  isLocked: boolean
  isComplete: boolean
  /** Why it is locked. */
  hint: string | undefined
}

const PROGRESS: Record<EnclosureStep, (workflow: EnclosureWorkflowState) => Progress> = {
  PCB: ({ boardsComplete }) => ({ isLocked: false, isComplete: boardsComplete, hint: undefined }),
  // One flag, previewUnlocked, both completes this step and unlocks Review, so the two change
  // together. A null hint becomes undefined to fit the field.
  Start: ({ caseUnlocked, previewUnlocked, caseHint }) => ({
    isLocked: !caseUnlocked,
    isComplete: previewUnlocked,
    hint: caseHint ?? undefined,
  }),
  // The last step never counts as complete and so never gets a check mark.
  Review: ({ previewUnlocked, previewHint }) => ({
    isLocked: !previewUnlocked,
    isComplete: false,
    hint: previewHint,
  }),
}

/** The way through the options. */
export function WorkflowSteps({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const workflow = workflowOf(state)
  return (
    <nav aria-label="Enclosure workflow" className="zq-steps border-y border-line px-1.5 py-1">
      {steps.map((step) => {
        // Being locked outranks being current, and being current outranks being complete. A
        // current step that is complete and needs attention is therefore announced as 'Needs
        // attention'.
        const { isLocked, isComplete, hint } = PROGRESS[step](workflow)
        const isCurrent = step === state.step
        const stepState = isLocked
          ? 'locked'
          : isCurrent
            ? stepNeedsAttention(state)
              ? 'attention'
              : 'current'
            : isComplete
              ? 'complete'
              : 'available'
        // Ignores whether the step is current, so that same step still carries its check mark.
        const icon = isLocked ? 'lock' : isComplete ? 'check' : null
        return (
          <Tooltip key={step} text={isLocked ? hint : undefined} className="flex-1">
            <button
              type="button"
              className="flex-1 justify-center"
              data-step-state={stepState}
              aria-label={`${stepLabels[step]} — ${STATE_LABELS[stepState]}`}
              aria-current={isCurrent ? 'step' : undefined}
              disabled={isLocked || actionsDisabled(state)}
              onClick={() => designer.set({ step, notice: '' })}
            >
              {icon && <Icon name={icon} width={14} height={14} aria-hidden />}
              {stepLabels[step]}
            </button>
          </Tooltip>
        )
      })}
    </nav>
  )
}
