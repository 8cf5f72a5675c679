/*
 * Builds the object through which screens and canvas work on one placement draft. An edit goes
 * through `change`, which copies the present session, lets the edit alter the copy, validates it
 * and hands it to `commit`, where it becomes a step of the draft's history. The draft's store owns
 * that history, and the desk repeats it in `view` beside choices such as selection, preview and
 * dialog, once `open` has been called. Longer work runs through the desk's `perform`, and the
 * methods for opening and for output are built on the same desk.
 */
import { messageOf } from '@orvenix/common/message-of'
import { randomId } from '@orvenix/common/random-id'
import { useUiStore } from '../../state/ui-store.ts'
import type { SelectingPointer } from '../canvas/inputs.ts'
import { copySession, type PlacementSession } from '../geometry/board/session.ts'
import { validatePlacementSettings } from '../geometry/board/settings.ts'
import { rotateParts } from '../geometry/moves/arrange.ts'
import { swapPlacement } from '../geometry/moves/edit-part.ts'
import { followSession } from './background-jobs.ts'
import type { PlacementController } from './controller.ts'
import { createDesk, type DeskOptions } from './desk.ts'
import { takeEntry } from './entry.ts'
import { commitPlacement, placementHistory, redoPlacement, undoPlacement } from './history.ts'
import { createOpening } from './opening.ts'
import { createOutputs } from './outputs.ts'
import { isBlocked } from './workspace-state.ts'

/** How far parts keep from a reserved area, in millimetres. */
const AREA_MARGIN = 0.25

export function createPlacementController(options: DeskOptions): PlacementController {
  const desk = createDesk(options)
  const { baseline, canvas, draft, run, view, set, fit, perform } = desk
  const state = view.getState
  const opening = createOpening(desk)
  // Holds what `replace` was asked to open until `confirmReplace` runs it. A later request takes
  // the place of an earlier one.
  let opensFile = () => {}

  // Neither validates nor asks whether the draft is blocked. With a history, `next` goes into it
  // without being copied, so the caller must not alter it afterwards.
  function commit(next: PlacementSession): void {
    const { history } = state()
    set({ notice: null, error: null })
    draft.state.setState({ history: history ? commitPlacement(history, next) : placementHistory(next) })
  }

  function change(edit: (session: PlacementSession) => void): void {
    const { history } = state()
    if (!history || isBlocked(state())) return
    // States in the history must stay as they are, so the edit gets a copy. If it throws half way,
    // or the settings turn out invalid, only that copy is spoilt and no step is made.
    const next = copySession(history.present)
    try {
      edit(next)
      validatePlacementSettings(next)
    } catch (error) {
      return set({ error: messageOf(error) })
    }
    commit(next)
  }

  function step(to: typeof undoPlacement): void {
    const { history } = state()
    if (history && !isBlocked(state())) draft.state.setState({ history: to(history) })
  }

  function selectParts(ids: readonly string[], pointer?: SelectingPointer): void {
    const { inspectorOpen, swap } = state()
    const [other, ...more] = ids
    // With `swap` 'a', the ids ['b'] exchange the two parts. An empty list, ['a'] or ['b', 'c']
    // leave the swap waiting and only change the selection.
    if (swap && other && other !== swap && more.length === 0) {
      change((session) => swapPlacement(session, swap, other))
      set({ swap: null })
    }
    // The inspector takes room from the board: parts would slip away under the pointer that still holds them.
    const shows = ids.length > 0 && pointer !== 'down'
    // Noted only when the inspector is about to open. If it is open already, the earlier value
    // stays.
    if (shows && !inspectorOpen) set({ inspectorAtStart: pointer === 'at end' })
    set({ selection: ids, ...(shows && { inspector: 'parts', inspectorOpen: true }) })
  }

  const showPcb = () => useUiStore.getState().setBoardTab('pcb')
  const discardPreview = () => set({ preview: null })

  function replace(open: () => void): void {
    // Without a history there is nothing to lose, so nobody is asked.
    if (!state().history) return open()
    opensFile = open
    set({ dialog: 'replace' })
  }

  const controller: PlacementController = {
    baseline,
    canvas,
    view,
    open() {
      desk.open()
      // The desk has to be open first, so that the view shows the draft's current state before
      // anything follows it.
      const stop = followSession(desk, () => takeEntry(controller))
      return () => {
        stop()
        desk.close()
      }
    },
    setProject(project) {
      // Has to be read before `set` stores the project. A later project without a history does not
      // start a second restore.
      const isFirst = state().project === null
      set({ project })
      if (state().history) void opening.follow(project)
      else if (isFirst) void opening.restore(project)
    },

    set,
    selectParts,
    focusParts(ids) {
      selectParts(ids)
      fit(ids)
    },
    fit,
    zoomBy: (factor) => set({ zoom: { factor, nonce: state().zoom.nonce + 1 } }),
    setInspector: (inspector) => set({ inspector, inspectorOpen: true }),

    commit,
    change,
    rotate() {
      const { selection } = state()
      if (selection.length > 0) change((session) => rotateParts(session, selection))
    },
    reserveArea(area) {
      change((session) => {
        const areas = (session.reservedAreas ??= [])
        const name = `Reserved ${areas.length + 1}`
        areas.push({ id: randomId(), name, ...area, margin: AREA_MARGIN, side: 'both' })
      })
      set({ mode: 'select', inspector: 'board', inspectorOpen: true })
    },
    undo: () => step(undoPlacement),
    redo: () => step(redoPlacement),

    async propose(edit, label) {
      const { history } = state()
      if (!history || isBlocked(state())) return
      await perform(`${label}…`, async (signal) => {
        const { session, review, comparison } = await run({ ...edit, session: history.present }, signal)
        // Something else has been started meanwhile, or the screen has gone: a late result must
        // not appear as a preview.
        if (signal.aborted) return
        set({ preview: { session, review, comparison, label }, inspector: 'review', inspectorOpen: true })
        fit()
      })
    },
    applyPreview() {
      const { preview } = state()
      // Goes straight to `commit`, because `change` refuses to work while a preview is open.
      if (preview) commit(preview.session)
      discardPreview()
    },
    discardPreview,
    escape: () => set({ mode: 'select', swap: null, preview: null }),

    replace,
    confirmReplace() {
      set({ dialog: null })
      opensFile()
      opensFile = () => {}
    },
    load: opening.load,
    async loadExample(name) {
      // After a failure `examples` is undefined, so the message is shown and the method ends below
      // without opening anything.
      const examples = await options.examples().catch((error: unknown) => set({ error: messageOf(error) }))
      const example = examples?.find((one) => one.name === name)
      if (!example) return
      const fileName = `${name}.kicad_pcb`
      replace(() => void opening.load(fileName, new File([example.text], fileName)))
    },
    ...createOutputs(desk),

    exitPlacement: () => (state().preview ? set({ dialog: 'leave' }) : showPcb()),
    leavePreview() {
      set({ preview: null, dialog: null })
      showPcb()
    },
  }
  return controller
}
