/*
 * Closes the options panel with a status line, undo and redo, and the buttons that lead from step
 * to step. The current step supplies its main action and an optional second one through
 * STEP_SCREENS, so this code needn't know what a step does. The status line boils the designer
 * state down to one sentence, with work in progress first.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf } from '../design/designer-state.ts'
import { steps } from '../design/workflow.ts'
import { STEP_SCREENS } from './step-screens.tsx'
import { StopSearch } from './stop-search.tsx'

/** How far the case is, and the way on. */
export function OptionsFooter({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  // The history is read from the designer, not from the store's state, so a new undo or redo label
  // shows when something renders this footer again, such as the store subscription above.
  const { history } = designer
  const isOff = actionsDisabled(state)
  // On the first step the index is 0 - 1 = -1, and steps[-1] is undefined, which leaves out the
  // Back button.
  const stepBefore = steps[steps.indexOf(state.step) - 1]
  // Both actions are built from the current state on each render and carry their own disabled
  // flags; isOff covers the history buttons and Back, not these.
  const { main, other } = STEP_SCREENS[state.step].actions(designer, state)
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
        {stepBefore && (
          <Button
            variant="ghost"
            size="sm"
            disabled={isOff}
            onClick={() => designer.set({ step: stepBefore, notice: '' })}
          >
            Back
          </Button>
        )}
        {other && (
          <Button variant="ghost" size="sm" disabled={other.disabled} onClick={other.run}>
            {other.label}
          </Button>
        )}
        <Button variant="primary" size="sm" disabled={main.disabled} onClick={main.run}>
          {main.label}
        </Button>
      </div>
    </footer>
  )
}

function StatusLine({ state }: { state: DesignerState }) {
  const { busy, models, preview } = state
  const isAtWork = busy !== '' || models.loading
  // Readiness counts just when a preview is there and nothing is running, so the spinner and the
  // warning sign don't show together.
  const needsLook = !isAtWork && preview !== null && ['blocked', 'review'].includes(readinessOf(state).kind)
  return (
    <p role="status" className="zq-status" data-tone={needsLook ? 'warning' : undefined}>
      {isAtWork && <Spinner aria-hidden />}
      {needsLook && <Icon name="warning" width={14} height={14} aria-hidden />}
      {statusText(state)}
    </p>
  )
}

/**
 * The order of the checks is the priority: running work, loading shapes, an existing preview,
 * missing CAD, then the settings. A confirmed design that has a preview therefore shows the
 * readiness title, not "Ready to preview".
 */
function statusText(state: DesignerState): string {
  const { busy, cadRuntime, capabilities, design, layoutChoice, models, preview } = state
  if (busy) return busy
  if (models.loading) return 'Reading board shapes…'
  if (preview) return readinessOf(state).title
  // Comes before the check for confirmed: without CAD an imported case isn't called ready, even if
  // its measurements are confirmed.
  if (design?.mode === 'imported' && !capabilities.cad) {
    return cadRuntime?.status === 'unsupported'
      ? 'Imported-case editing unavailable here'
      : 'Connect CAD to preview this case'
  }
  if (design?.confirmed) return 'Ready to preview'
  // A design that is still null ends up here as well, since undefined isn't "generated".
  if (design?.mode !== 'generated') return 'Check your case measurements'
  return layoutChoice === 'keep' ? 'Using your current layout' : 'We’ll size the case for you'
}
