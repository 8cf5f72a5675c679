/*
 * Maps the workflow steps to what the options panel draws for them: the settings, an optional part
 * above the messages, and the function that yields the buttons. Whoever renders a step looks it up
 * here instead of branching on its name. The opening part of the board step lives here too, and
 * explains why the user can't continue or why a board's model is missing.
 */
import type { ComponentType } from 'react'
import { useStore } from 'zustand'
import { BoardDimensions } from '../boards/board-dimensions.tsx'
import { BoardsStep } from '../boards/boards-step.tsx'
import { CaseStep } from '../case/case-step.tsx'
import { ReviewStep } from '../case/review-step.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { workflowOf } from '../design/designer-state.ts'
import type { EnclosureStep } from '../design/workflow.ts'
import { PositionBoard } from './position-board.tsx'
import { boardsActions, caseActions, reviewActions, type StepActions } from './step-actions.ts'

interface StepScreen {
  /** Stands above the messages, and can be used while the settings are off. */
  Start?: ComponentType<{ designer: EnclosureDesigner }>
  Settings: ComponentType<{ designer: EnclosureDesigner; onChooseCase: () => void }>
  /** Also shows how the boards fit and what their models lack. The preview tells that itself. */
  preparesCase: boolean
  actions: StepActions
}

/**
 * The Record type makes a new workflow step a compile error until it has a screen. BoardsStart can
 * be named before its definition because function declarations are hoisted; as a const it would
 * fail when the module loads.
 */
export const STEP_SCREENS: Record<EnclosureStep, StepScreen> = {
  PCB: { Start: BoardsStart, Settings: BoardsStep, preparesCase: true, actions: boardsActions },
  Start: { Settings: CaseStep, preparesCase: true, actions: caseActions },
  Review: { Settings: ReviewStep, preparesCase: false, actions: reviewActions },
}

function BoardsStart({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { canContinue, boardsHint } = workflowOf(state)
  // Models are looked up by the selected board. With none selected there is no message; with one
  // selected but no model found, the loading flag decides between 'Loading' and 'unavailable'.
  const { models, selectedBoard } = state
  return (
    <>
      {!canContinue && (
        <p role="status" className="zq-hint">
          {boardsHint}
        </p>
      )}
      <BoardDimensions designer={designer} />
      {selectedBoard !== null && !models.models[selectedBoard] && (
        <p role="status" className="zq-hint">
          {models.loading
            ? 'Loading this board’s 3D model… Its bounds are shown temporarily.'
            : 'This board’s 3D model is unavailable. The amber shape shows estimated bounds only. Open 3D details below for the cause and retry.'}
        </p>
      )}
      <PositionBoard designer={designer} />
    </>
  )
}
