/*
 * Translates clicks in the compact view into designer calls, reading the store at the moment of
 * the click instead of taking state from the component. Long work goes through designer.run with a
 * progress text; the rest are direct store updates or edits. Where a case can't be previewed yet,
 * the user is sent to the step that needs attention.
 */
import { editEnclosureBoardPose } from '@orvenix/common/board-in-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { build, download, makePreview } from '../design/case-actions.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { currentBoard, workflowOf } from '../design/designer-state.ts'
import { enclosureSelectionKey } from '../design/workflow.ts'
import { selectEnclosureBoards } from '../geometry/design-boards.ts'

// What the buttons of the compact view do.

const pathsOf = ({ boards }: EnclosureDesign) => boards.map(({ path }) => path)

/** Opens the options where the user can go on. */
export function openOptions({ update, view }: EnclosureDesigner): void {
  // Without a design, or with boards that do not let the user continue, the options open at PCB
  // and no selection is recorded as confirmed.
  const state = view.getState()
  if (!state.design || !workflowOf(state).canContinue) return update({ advanced: true, step: 'PCB', notice: '' })
  const confirmedSelection = enclosureSelectionKey(pathsOf(state.design))
  update({ confirmedSelection, advanced: true, step: 'Start', notice: '' })
}

/** Shows the case; an existing one is measured first. */
export function preview(designer: EnclosureDesigner): void {
  // An imported case needs three things here: confirmed, a source path and the cad capability.
  // Confirmed with a path but without cad still ends at the Start step, and no preview is made.
  const { design, capabilities, layoutChoice } = designer.view.getState()
  if (!design) return
  if (design.mode === 'imported' && !(design.confirmed && design.source?.path && capabilities.cad)) {
    const confirmedSelection = enclosureSelectionKey(pathsOf(design))
    return designer.update({ confirmedSelection, advanced: true, step: 'Start', notice: '' })
  }
  designer.set({ reviewOpen: false })
  void designer.run('Preparing preview…', () => makePreview(designer, layoutChoice, true))
}

export const apply = (designer: EnclosureDesigner): void =>
  void designer.run('Applying enclosure…', () => build(designer))

/** The files that were built of this preview; without any they are built first. */
export const downloadFiles = (designer: EnclosureDesigner): void =>
  void designer.run('Preparing download…', () => {
    // Read inside the task, so the store's archive at the time the task runs decides between
    // download and build.
    const { archive } = designer.view.getState()
    return archive ? download(designer, archive) : build(designer, true)
  })

/**
 * A new choice of boards drops the confirmation, so an imported case falls back to the Start step
 * in preview() until it is confirmed again. The compact layout is set just for generated cases.
 */
export function chooseBoards({ edit, set, view }: EnclosureDesigner, paths: readonly string[], label: string): void {
  const { design } = view.getState()
  if (!design) return
  edit({ ...selectEnclosureBoards(design, paths), confirmed: false }, label)
  if (design.mode === 'generated') set({ layoutChoice: 'compact' })
}

/** Turns the selected board a quarter further. */
export function turnBoard({ changePlacement, view }: EnclosureDesigner): void {
  // The empty object lets a missing board fall through to the guard. The remainder keeps the angle
  // below a full turn: 180 becomes 270, and 270 becomes 0 instead of 360.
  const { placement, features } = currentBoard(view.getState()) ?? {}
  if (!placement || !features) return
  changePlacement(editEnclosureBoardPose(placement, features.outline, 'rotation', (placement.rotation + 90) % 360))
}
