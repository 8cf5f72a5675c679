/*
 * Leads from an issue to its control by changing the designer's choices in steps. The review is
 * closed first, then the step is chosen and the folded part opened, and last the control is named
 * in `issueControl`. Issues of placement take a detour to the board itself.
 */
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { EnclosureDesigner } from '../design/designer.ts'
import { type DesignerChoices, workflowOf } from '../design/designer-state.ts'
import { enclosureSelectionKey } from '../design/workflow.ts'
import { type CaseDisclosure, enclosureIssueRoute, type IssueGuidance } from './issue-codes.ts'
import { fitIssueBoardPath } from './issue-groups.ts'

const DISCLOSED: Record<CaseDisclosure, Partial<DesignerChoices>> = {
  case: { caseDetails: true },
  layout: { layoutDetails: true },
  size: { customSize: true },
}

const MOVE_BOARD = 'Move the highlighted board, or choose Auto arrange in Case. Preview again after making changes.'
const SIZE_LIMIT =
  'Auto arrange to fit your print area, or change the size limit below. Screw mounts count toward the outside size.'

/** Goes to the control that mends an issue, and brings it into sight. */
export function navigateIssue(
  designer: EnclosureDesigner,
  destination: IssueGuidance['destination'],
  { code, message }: EnclosureFitIssue,
): void {
  const { selectBoard, update, view } = designer
  const state = view.getState()
  const paths = state.design?.boards.map(({ path }) => path) ?? []
  const boardPath = fitIssueBoardPath(message, paths)
  const route = enclosureIssueRoute(code)
  update({
    reviewOpen: false,
    advanced: true,
    // As with the options' own button: the case can only be changed once its boards are settled.
    ...(workflowOf(state).canContinue && { confirmedSelection: enclosureSelectionKey(paths) }),
  })
  // Without a route only the step changes, and 'Space' ends up at 'Start' too.
  if (!route) return update({ step: destination === 'PCB' ? 'PCB' : 'Start' })

  const { target, step, disclosure } = route
  let notice = code === 'case-size-limit' ? SIZE_LIMIT : ''
  update({ step, ...(disclosure && DISCLOSED[disclosure]) })
  if (target === 'placement') {
    notice = MOVE_BOARD
    update({ step: 'PCB' })
    // A board named in the message is selected for moving. Otherwise manual placement is switched
    // on, but only if no board is selected; the state is read afresh for that, since the updates
    // above came after the first reading.
    if (boardPath !== null) {
      selectBoard(boardPath)
      update({ placementMode: 'translate' })
    } else if (view.getState().selectedBoard === null) update({ manualPlacement: true })
  }
  update({ issueControl: { target, boardPath, notice } })
}
