import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { build, continueFromBoards, download, makePreview } from '../design/case-actions.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf, workflowOf } from '../design/designer-state.ts'
import { steps } from '../design/workflow.ts'
import { StopSearch } from './stop-search.tsx'

/** How far the case is, and the way on. */
export function OptionsFooter({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { history } = designer
  const isOff = actionsDisabled(state)
  const { step, design } = state
  const mayLeaveBoards = !isOff && workflowOf(state).canContinue && !state.models.loading
  const main = mainAction(designer, state)
  return (
    <footer>
      <div className="flex min-h-7 items-center justify-between gap-2">
        <StatusLine state={state} />
        {state.searching && <StopSearch designer={designer} />}
      </div>
      <div className="mt-2.5 flex items-center gap-1">
        <div role="group" aria-label="Enclosure edit history" className="-ms-2 flex">
          <CanvasToolButton
            icon="undo"
            label="Undo enclosure edit"
            hint={history.undoLabel === null ? 'Nothing to undo' : `Undo: ${history.undoLabel} (Ctrl/⌘ Z)`}
            disabled={isOff || history.undoLabel === null}
            onClick={() => designer.restoreHistory()}
          />
          <CanvasToolButton
            icon="redo"
            label="Redo enclosure edit"
            hint={history.redoLabel === null ? 'Nothing to redo' : `Redo: ${history.redoLabel} (Ctrl/⌘ Shift Z)`}
            disabled={isOff || history.redoLabel === null}
            onClick={() => designer.restoreHistory(true)}
          />
        </div>
        <span className="flex-1" />
        {step !== 'PCB' && (
          <Button
            variant="ghost"
            size="sm"
            disabled={isOff}
            onClick={() => designer.set({ step: steps[steps.indexOf(step) - 1]!, notice: '' })}
          >
            Back
          </Button>
        )}
        {step === 'PCB' && isUnmade(design) && (
          <Button variant="ghost" size="sm" disabled={!mayLeaveBoards} onClick={() => continueFromBoards(designer)}>
            Case options
          </Button>
        )}
        <Button variant="primary" size="sm" disabled={main.disabled} onClick={main.run}>
          {main.label}
        </Button>
      </div>
    </footer>
  )
}

/** A new case of which nothing was seen yet. */
const isUnmade = (design: DesignerState['design']) => design?.mode === 'generated' && !design.confirmed

interface Action {
  label: string
  disabled: boolean
  run: () => void
}

function mainAction(designer: EnclosureDesigner, state: DesignerState): Action {
  const { archive, capabilities, design, layoutChoice, models, preview, step } = state
  const isOff = actionsDisabled(state)
  if (step === 'PCB') {
    const creates = isUnmade(design)
    return {
      label: creates ? 'Create case' : 'Continue to case',
      disabled: isOff || !workflowOf(state).canContinue || models.loading,
      run: () => continueFromBoards(designer, creates),
    }
  }
  if (step === 'Review' && archive) {
    return {
      label: 'Download files',
      disabled: isOff,
      run: () => void designer.run('Preparing download…', () => download(designer, archive)),
    }
  }
  if (step === 'Review' && preview && !preview.verificationPending) {
    return {
      label: 'Save design files',
      disabled: isOff || !readinessOf(state).canExport,
      run: () => void designer.run('Saving matched designs…', () => build(designer)),
    }
  }
  const isNew = design?.mode === 'generated'
  const isReady = isNew || (design?.confirmed && design.source?.path && capabilities.cad)
  return {
    label: previewLabel(state, isNew && layoutChoice !== 'keep'),
    disabled: isOff || models.loading || design?.boards.length === 0 || !isReady,
    run: () => void designer.run('Reading boards…', () => makePreview(designer)),
  }
}

function previewLabel({ busy, models }: DesignerState, arranges: boolean): string {
  if (busy) return busy
  if (models.loading) return 'Reading boards…'
  return arranges ? 'Arrange & fit case' : 'Preview case'
}

function StatusLine({ state }: { state: DesignerState }) {
  const { busy, models, preview } = state
  const isAtWork = busy !== '' || models.loading
  const needsLook = !isAtWork && preview !== null && ['blocked', 'review'].includes(readinessOf(state).kind)
  return (
    <p role="status" className="zq-status" data-tone={needsLook ? 'warning' : undefined}>
      {isAtWork && <Spinner aria-hidden />}
      {needsLook && <Icon name="warning" width={14} height={14} aria-hidden />}
      {statusText(state)}
    </p>
  )
}

function statusText(state: DesignerState): string {
  const { busy, cadRuntime, capabilities, design, layoutChoice, models, preview } = state
  if (busy) return busy
  if (models.loading) return 'Reading board shapes…'
  if (preview) return readinessOf(state).title
  if (design?.mode === 'imported' && !capabilities.cad) {
    return cadRuntime?.status === 'unsupported'
      ? 'Imported-case editing unavailable here'
      : 'Connect CAD to preview this case'
  }
  if (design?.confirmed) return 'Ready to preview'
  if (design?.mode !== 'generated') return 'Check your case measurements'
  return layoutChoice === 'keep' ? 'Using your current layout' : 'We’ll size the case for you'
}
