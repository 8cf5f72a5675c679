/*
 * Shows the designer's settings one step at a time, between the list of steps and a footer with
 * the way on. The step in the shared store picks a screen from STEP_SCREENS, and screens visited
 * before stay mounted but hidden. A hook on the scrolling body remembers a position per step, and
 * moves the body for errors and for a control that an issue points to. Turning advanced off hides
 * the panel by attribute and doesn't unmount it.
 */
import { Activity, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { useKeptFocus } from '../../kit/focus/use-kept-focus.ts'
import { PcbModelHealth } from '../../mechanical/embed/pcb-model-health.tsx'
import type { PcbModels } from '../../mechanical/models/pcb-models.ts'
import { BoardModels } from '../boards/board-models.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import {
  actionsDisabled,
  type DesignerState,
  modelsNeedAttention,
  stepNeedsAttention,
  workflowOf,
} from '../design/designer-state.ts'
import type { EnclosureStep } from '../design/workflow.ts'
import { OptionsFooter } from './options-footer.tsx'
import { RecoveryPrompt } from './recovery-prompt.tsx'
import { revealEnclosureControl } from './reveal-control.ts'
import { STEP_SCREENS } from './step-screens.tsx'
import { WorkflowSteps } from './workflow-steps.tsx'

interface Props {
  designer: EnclosureDesigner
  models: PcbModels
  /** Asks for a case file. */
  onChooseCase: () => void
}

/** All settings, step by step. It and its steps stay there while they are hidden: what was open and how far it was scrolled holds. */
export function OptionsPanel({ designer, models, onChooseCase }: Props) {
  const { run, save, set, view } = designer
  const state = useStore(view)
  const { advanced, busy, design, dirty, pendingRecovery, preview, step } = state
  const panelRef = useRef<HTMLElement>(null)
  const { bodyRef, keepPlace } = useScrolledBody(designer)
  useEffect(() => (advanced ? focusIfLost(() => panelRef.current) : undefined), [advanced]) // the button for it has gone
  const { Start, preparesCase } = STEP_SCREENS[step]
  // Steps opened so far, in order of first visit. Settings of a step that hasn't been opened
  // aren't mounted.
  const [seen, setSeen] = useState([step])
  // Setting state during render makes React run this component again at once, before its children;
  // the includes check ends the loop. Going from PCB to Start gives ["PCB", "Start"], and
  // returning to PCB adds nothing.
  if (!seen.includes(step)) setSeen([...seen, step])
  const { caseUnlocked } = workflowOf(state)
  // The PCB step stays editable while the case is locked, but running work or a pending recovery
  // switches off its settings too. The fieldset passes this on to the controls inside it; the
  // recovery prompt sits outside, so this doesn't disable the prompt that has to be answered.
  const areSettingsOff = busy !== '' || pendingRecovery !== null || (step !== 'PCB' && !caseUnlocked)
  useKeptFocus(bodyRef, areSettingsOff)
  return (
    <aside
      ref={panelRef}
      aria-label="Enclosure options"
      tabIndex={-1}
      data-step-attention={stepNeedsAttention(state)}
      hidden={!advanced}
      className="zq-enclosure-options zq-panel zq-float"
    >
      <header className="zq-head">
        <h2>Enclosure options</h2>
        {dirty && !preview && (
          <Button
            variant="ghost"
            size="sm"
            disabled={actionsDisabled(state)}
            onClick={() => void run('Saving settings…', () => save())}
          >
            Save draft
          </Button>
        )}
        <Button variant="ghost" size="sm" disabled={pendingRecovery !== null} onClick={() => set({ advanced: false })}>
          Done
        </Button>
      </header>
      <WorkflowSteps designer={designer} />
      <div ref={bodyRef} className="zq-body flex scroll-pt-10 flex-col gap-3.5 pt-3.5 *:flex-none" onScroll={keepPlace}>
        {modelsNeedAttention(state) && <PcbModelHealth {...models} />}
        {preparesCase && state.fitError && <Alert>{state.fitError}</Alert>}
        {Start && <Start designer={designer} />}
        {pendingRecovery && <RecoveryPrompt designer={designer} copy={pendingRecovery} />}
        <Messages state={state} />
        {design && (
          <fieldset disabled={areSettingsOff} className="grid min-w-0 gap-3.5">
            {seen.map((one) => {
              // A hidden Activity keeps state and DOM but cleans up its effects, so a settings
              // screen must be able to set them up again when its step returns.
              const { Settings } = STEP_SCREENS[one]
              return (
                <Activity key={one} mode={one === step ? 'visible' : 'hidden'}>
                  <Settings designer={designer} onChooseCase={onChooseCase} />
                </Activity>
              )
            })}
          </fieldset>
        )}
        {preparesCase && design && design.boards.length > 0 && <BoardModels designer={designer} models={models} />}
      </div>
      <OptionsFooter designer={designer} />
    </aside>
  )
}

/** The part of the panel that scrolls. Each step is found as it was left; errors, and what is asked for, come in sight. */
function useScrolledBody({ set, view }: EnclosureDesigner) {
  const bodyRef = useRef<HTMLDivElement>(null)
  // A ref and not state, since noting a position on a scroll event must not render the panel.
  const placesRef = useRef<Partial<Record<EnclosureStep, number>>>({})
  const step = useStore(view, (state) => state.step)
  const error = useStore(view, (state) => state.error)
  const issueControl = useStore(view, (state) => state.issueControl)
  // Runs before the browser paints, so a new step doesn't flash at the position of the old one. A
  // step without a noted position starts at 0.
  useLayoutEffect(() => {
    if (bodyRef.current) bodyRef.current.scrollTop = placesRef.current[step] ?? 0
  }, [step])
  // Messages come before the settings in the body, so a new error could go unseen from further
  // down. It runs after the layout effect and wins when step and error change together. The same
  // text set twice in a row doesn't scroll again.
  useEffect(() => {
    if (error && bodyRef.current) bodyRef.current.scrollTop = 0
  }, [error])
  // Declared after the error effect, so when both change at once the control is sought last. A new
  // issueControl object triggers this again even if it names the same target.
  useEffect(() => {
    if (!issueControl || !bodyRef.current) return
    revealEnclosureControl(bodyRef.current, issueControl.target, issueControl.boardPath)
    set({ notice: issueControl.notice })
  }, [issueControl, set])
  // Files the position under the step of the latest render. Scrolling done by code is noted too,
  // as it fires the same event.
  const keepPlace = () => {
    placesRef.current[step] = bodyRef.current?.scrollTop ?? 0
  }
  return { bodyRef, keepPlace }
}

const Alert = ({ children }: { children: string }) => (
  <p role="alert" className="zq-hint wrap-anywhere whitespace-pre-line">
    {children}
  </p>
)

/**
 * An error and a notice can stand together here, unlike in the compact view's bar, which shows one
 * of them.
 */
const Messages = ({ state: { error, notice, recoveryWarning } }: { state: DesignerState }) => (
  <>
    {recoveryWarning && (
      <p role="status" className="zq-hint text-warning">
        {recoveryWarning}
      </p>
    )}
    {error && <Alert>{error}</Alert>}
    {notice && (
      // In sight also for whoever has scrolled to the control that it answers.
      <p role="status" className="sticky -top-3.5 z-1 -mx-3.5 -my-1.5 bg-panel px-3.5 py-1.5 text-sm wrap-anywhere">
        {notice}
      </p>
    )}
  </>
)
