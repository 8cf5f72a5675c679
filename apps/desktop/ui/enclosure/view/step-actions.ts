/*
 * Works out the buttons at the foot of a step: from the designer and a snapshot of its state come
 * a label, a disabled flag and a function to run. Nothing here keeps state, so the functions have
 * to be called again after a change. The review step falls back on the case step's action while
 * its preview is missing or unverified.
 */
import { build, continueFromBoards, download, makePreview } from '../design/case-actions.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf, workflowOf } from '../design/designer-state.ts'

export interface StepAction {
  label: string
  disabled: boolean
  run: () => void
}

/** The ways on from a step. */
export type StepActions = (
  designer: EnclosureDesigner,
  state: DesignerState,
) => { main: StepAction; other?: StepAction }

/**
 * A generated case that is not yet confirmed gets two ways on, and both call continueFromBoards;
 * the extra true marks the direct 'Create case'. Other designs get the single way to the case
 * step.
 */
export const boardsActions: StepActions = (designer, state) => {
  const { design, models } = state
  const disabled = actionsDisabled(state) || !workflowOf(state).canContinue || models.loading
  const isUnseen = design?.mode === 'generated' && !design.confirmed
  if (!isUnseen) return { main: { label: 'Continue to case', disabled, run: () => continueFromBoards(designer) } }
  return {
    main: { label: 'Create case', disabled, run: () => continueFromBoards(designer, true) },
    other: { label: 'Case options', disabled, run: () => continueFromBoards(designer) },
  }
}

export const caseActions: StepActions = (designer, state) => {
  const { capabilities, design, layoutChoice, models } = state
  const isNew = design?.mode === 'generated'
  // A generated case is always ready. An imported one needs confirmation, a source path and cad,
  // and with no design at all the action stays disabled.
  const isReady = isNew || (design?.confirmed && design.source?.path && capabilities.cad)
  return {
    main: {
      label: previewLabel(state, isNew && layoutChoice !== 'keep'),
      disabled: actionsDisabled(state) || models.loading || design?.boards.length === 0 || !isReady,
      run: () => void designer.run('Reading boards…', () => makePreview(designer)),
    },
  }
}

export const reviewActions: StepActions = (designer, state) => {
  const { archive, preview } = state
  const isOff = actionsDisabled(state)
  if (archive) {
    return {
      main: {
        label: 'Download files',
        disabled: isOff,
        run: () => void designer.run('Preparing download…', () => download(designer, archive)),
      },
    }
  }
  // A pending verification counts as no preview, so saving is not offered and the button prepares
  // the preview again.
  if (!preview || preview.verificationPending) return caseActions(designer, state)
  return {
    main: {
      label: 'Save design files',
      disabled: isOff || !readinessOf(state).canExport,
      run: () => void designer.run('Saving matched designs…', () => build(designer)),
    },
  }
}

/**
 * Running work names itself on the button, ahead of loading models. Otherwise a generated case
 * reads 'Arrange & fit case' unless its layout choice is 'keep'.
 */
function previewLabel({ busy, models }: DesignerState, arranges: boolean): string {
  if (busy) return busy
  if (models.loading) return 'Reading boards…'
  return arranges ? 'Arrange & fit case' : 'Preview case'
}
