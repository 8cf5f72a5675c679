/*
 * Takes a design through reading its boards, arranging them, previewing the case and building its
 * files. `makePreview` either hands a generated design to `autoArrange` or prepares the design
 * without a layout search; both end in `designer.showPreview`. `build` then saves and writes what
 * was previewed. State is shared through the designer's store, and after most waits
 * `designer.signal` is checked, so that an aborted job stops before it writes more.
 */
import { counted } from '@orvenix/common/counted'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { offerDownload } from '../../kit/download.ts'
import { isStepPath } from '../../kit/file-kinds.ts'
import { resizeEnclosureToFit, withModelBounds } from '../geometry/design-boards.ts'
import type { EnclosureLayoutProposal, LayoutGoal } from '../geometry/layout/layout-records.ts'
import { prepareEnclosurePreview } from '../geometry/layout/prepare-preview.ts'
import type { EnclosureDesigner } from './designer.ts'
import { actionsDisabled, type LayoutChoice, workflowOf } from './designer-state.ts'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { enclosureSelectionKey } from './workflow.ts'

// From a design to its case. All but `continueFromBoards` run within `designer.run`.

/** Until the preview is applied, cancelling brings back what was there before the first one. */
function keepStart({ view, update }: EnclosureDesigner): void {
  // Kept once: a second preview finds `previewStart` set and leaves it alone, so cancelling goes
  // back to before the first. The design is cloned so that the snapshot shares nothing with the
  // working one.
  const { design, layoutChoice: layout, confirmedSelection: confirmed, previewStart } = view.getState()
  if (design && !previewStart) update({ previewStart: { design: structuredClone(design), layout, confirmed } })
}

/** Asks what is known of the boards as they are saved now. */
export async function readBoards(designer: EnclosureDesigner, design: EnclosureDesign): Promise<EnclosureBoardInput[]> {
  // The store gets the boards as the check returned them; the caller gets them with the bounds of
  // the loaded models worked in. An answer without boards counts as an empty list.
  const { boards = [] } = await designer.call('check', { design })
  designer.update({ fitBoards: boards })
  return withModelBounds(boards, designer.view.getState().models.models)
}

/** Readies the design and shows its case. */
export async function makePreview(
  designer: EnclosureDesigner,
  choice: LayoutChoice = designer.view.getState().layoutChoice,
  confirmBoards = false,
): Promise<void> {
  const state = designer.view.getState()
  const { design } = state
  if (!design) return
  const { caseUnlocked, canContinue, caseHint } = workflowOf(state)
  // Nothing has been written yet, so a refusal leaves the state as it was. A locked case gets
  // through only if this call confirms the boards and the workflow lets them be confirmed.
  if (!caseUnlocked && !(confirmBoards && canContinue)) throw new Error(caseHint ?? '')
  keepStart(designer)
  if (confirmBoards) {
    designer.update({ confirmedSelection: enclosureSelectionKey(design.boards.map(({ path }) => path)) })
  }
  // Imported cases and the choice `keep` skip the search for a layout and go on below.
  if (design.mode === 'generated' && choice !== 'keep') {
    return autoArrange(designer, { previewAfter: true, goal: choice })
  }
  const boards = await readBoards(designer, design)
  if (designer.signal.aborted) return
  const next = prepareEnclosurePreview(design, boards, choice)
  // The same `next` becomes the working design and is shown, so the preview matches what is being
  // edited.
  designer.edit(next, 'Create case preview')
  await designer.showPreview(next)
}

interface Arrangement {
  /** Whether the case may grow as the boards need it. */
  resize?: boolean
  /**
   * Goes on to a preview, and first keeps the state that cancelling returns to.
   */
  previewAfter?: boolean
  goal?: LayoutGoal
  /** Takes the place of the working design, once its boards have theirs. */
  design?: EnclosureDesign | null
}

/** Finds places for all boards and a case around them. */
export async function autoArrange(
  designer: EnclosureDesigner,
  {
    resize = false,
    previewAfter = false,
    goal = 'compact',
    design = designer.view.getState().design,
  }: Arrangement = {},
): Promise<void> {
  // The default applies to a `design` left out; an explicit `null` ends here.
  if (!design) return
  if (previewAfter) keepStart(designer)
  // The larger case lives in `input` alone until `takeLayout`, so a failed search leaves the
  // working design untouched.
  const input = resize ? resizeEnclosureToFit(design) : design
  if (input.mode === 'imported' && !input.confirmed) {
    throw new Error('Confirm the inside dimensions of your existing case before auto arranging.')
  }
  // The two detailed checks are off for this reading only; the search below gets `input` with its
  // own settings.
  const boards = await readBoards(designer, { ...input, detailedFit: false, assemblyCheck: false })
  if (designer.signal.aborted) return
  designer.update({ busy: 'Arranging boards…' })
  // One goal is asked for and the first answer is used, which holds either a proposal or the error
  // that explains its absence.
  const [choice] = await designer.searchLayouts(input, boards, goal)
  if (designer.signal.aborted) return
  const proposal = choice?.proposal
  if (!proposal) throw new Error(whyNot(input, choice?.error ?? ''))
  // The boards were just given their places, so the preview is prepared with `keep`, whatever goal
  // led here.
  const arranged = previewAfter ? prepareEnclosurePreview(proposal.design, boards, 'keep') : proposal.design
  designer.camera.framed = false
  designer.takeLayout(arranged, resize ? 'Resize case and arrange boards' : 'Auto arrange boards')
  designer.update({
    selectedBoard: null,
    selectedCase: null,
    placementMode: 'orbit',
    showSpace: true,
  })
  designer.update({ notice: arrangementNotice(design.boards.length, proposal, resize) })
  if (!previewAfter) return
  designer.update({ busy: 'Making your case…' })
  // The new layout has already been taken by now. An error in the preview therefore doesn't undo
  // it, and the message has to say so.
  try {
    await designer.showPreview(arranged)
  } catch (error) {
    const why = enclosureErrorMessage(error)
    throw new Error(`Boards arranged, but the preview could not finish. ${why} Undo is available.`)
  }
}

function whyNot({ layoutLimit, mode }: EnclosureDesign, error: string): string {
  // Depends on how the search words its error: if "No collision-free" changes there, the advice
  // about the size limit no longer appears. Without a limit the error is passed on as it is, or a
  // general sentence if it is empty.
  if (!layoutLimit || !error.startsWith('No collision-free')) {
    return error || 'Could not arrange these boards. Your layout is unchanged.'
  }
  const way =
    mode === 'generated'
      ? 'Use Resize case to fit for a larger new case, or review your boards and constraints.'
      : 'Review your boards and constraints, or choose New case to create a larger enclosure.'
  return `Could not find a layout within your ${layoutLimit.width} × ${layoutLimit.depth} mm case limit. Your layout is unchanged. ${way}`
}

function arrangementNotice(count: number, { design, unresolved }: EnclosureLayoutProposal, resize: boolean): string {
  const { width, depth, height } = design.space
  const ports = unresolved.length
  return [
    `Arranged ${counted(count, 'board')}.`,
    ...(resize ? [`Case sized to ${width} × ${depth} × ${height} mm inside. Previous size limit removed.`] : []),
    ...(ports > 0 ? [`${counted(ports, 'port connection')} need review.`] : []),
    'Preview to check the fit. Undo restores your previous layout.',
  ].join(' ')
}

/** Leaves the boards as they are chosen, with `create` for a case that is made at once. */
export function continueFromBoards(designer: EnclosureDesigner, create = false): void {
  const state = designer.view.getState()
  const { design, models } = state
  // This one is called outside `designer.run`, so it has to check for itself that actions are
  // allowed and that no models are still loading.
  if (!design || !workflowOf(state).canContinue || actionsDisabled(state) || models.loading) return
  const confirmedSelection = enclosureSelectionKey(design.boards.map(({ path }) => path))
  designer.update({ confirmedSelection, step: 'Start', notice: '' })
  if (create && design.mode === 'generated') {
    // No goal is passed, so this arranges with `compact` even if `layoutChoice` says otherwise.
    void designer.run('Reading boards…', () => autoArrange(designer, { previewAfter: true }))
  }
}

/** Saves the design and writes the files of its case. */
export async function build(designer: EnclosureDesigner, downloadFiles = false): Promise<void> {
  const { preview, design } = designer.view.getState()
  // Without a preview that has a revision there is nothing to build.
  if (!preview?.revision) return
  // Saving comes first, and the build gets the same `design` that was read above, even if the
  // store changes in the meantime. The revision sent along is that of the preview.
  await designer.save(design)
  if (designer.signal.aborted) return
  const { archive = null } = await designer.call('build', { design, expectedRevision: preview.revision })
  if (designer.signal.aborted) return
  // With `previewStart` cleared, the next preview records a new point to go back to.
  designer.update({
    archive,
    previewStart: null,
    notice: `Your case and board files are ready to download.${curvesIn(design)}`,
  })
  if (downloadFiles && archive) await download(designer, archive)
}

/** What is cut comes back without the curves that a STEP file can have. */
const curvesIn = (design: EnclosureDesign | null): string =>
  design?.mode === 'imported' && isStepPath(design.source?.path ?? '')
    ? ' In the new STEP file, curved walls are many narrow flat ones; your own file lies beside it.'
    : ''

export async function download({ core, projectId }: EnclosureDesigner, path: string): Promise<void> {
  // For "out/case.zip" the name is "case.zip". Without a slash `lastIndexOf` gives -1, so the
  // slice starts at 0 and keeps the whole path.
  offerDownload(await core.readFileBlob(projectId, path), path.slice(path.lastIndexOf('/') + 1))
}
