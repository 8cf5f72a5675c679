/*
 * Connects the designer to the workspace around it in both directions. Outwards, `reportTo`
 * derives a few values from each state and calls back for those that differ from the last round.
 * Inwards, `controllerOf` turns requests into changes of the panels, jobs or history of the
 * designer. Both work on the same store, so a request from the workspace comes back to it as a
 * report.
 */
import type { WorkspaceView } from '../../mechanical/scene/scene-types.ts'
import type { EnclosureController, EnclosureDesignerProps, EnclosureView } from '../embed/designer.ts'
import { enclosureFileLabel, enclosureSourceBoards } from '../geometry/board-files.ts'
import { MOST_BOARDS, selectEnclosureBoards } from '../geometry/design-boards.ts'
import { transformModel } from '../scene/scene-handlers.ts'
import { autoArrange } from './case-actions.ts'
import type { EnclosureDesigner } from './designer.ts'
import { actionsDisabled, type DesignerChoices, type DesignerState, reviewCountOf } from './designer-state.ts'
import { takeImportedCase } from './existing-case.ts'

// How the designer and the mechanical workspace around it hear of each other.

export function statusLine({ busy, pendingRecovery, error, models, dirty, preview, archive }: DesignerState): string {
  // The order is the priority: running work hides a waiting draft, which hides an error, and so on
  // down. Unsaved changes come before the preview, so an edited design doesn't read as saved. With
  // two of five models there, loading shows "2/5".
  if (busy) return busy
  if (pendingRecovery) return 'Local draft available'
  if (error) return 'Enclosure needs attention'
  if (models.loading) return `Loading board models · ${Object.keys(models.models).length}/${models.requested}`
  if (models.error) return 'Board models need attention'
  if (dirty) return 'Unsaved enclosure changes'
  if (preview) return archive ? 'Enclosure saved' : 'Preview · not applied'
  return 'Enclosure settings loaded'
}

/**
 * Tests the panels in the same order as the assistant's label does, so both name the same one if
 * several flags are set.
 */
const panelOf = ({ connectionsOpen, reviewOpen, exportOpen }: DesignerState): EnclosureView['panel'] => {
  if (connectionsOpen) return 'connections'
  if (reviewOpen) return 'review'
  return exportOpen ? 'export' : 'generator'
}

type Callbacks = Pick<
  EnclosureDesignerProps,
  | 'onStatusChange'
  | 'onContextChange'
  | 'onReviewCountChange'
  | 'onConnectionsChange'
  | 'onHistoryChange'
  | 'onViewChange'
>

/** Tells all of it once, and from then on what has changed, until the function that it returns is called. */
export function reportTo({ view, history }: EnclosureDesigner, tell: Callbacks): () => void {
  // Empty at first, so that every value counts as new in the first round.
  let told: Record<string, string> = {}
  const report = () => {
    const state = view.getState()
    const { preview, design, archive, revision, busy, pendingRecovery } = state
    // Undo and redo are reported as unavailable while a job runs or a draft waits, even if the
    // history has steps.
    const isFree = !busy && !pendingRecovery
    const source = design?.source?.path
    const news = {
      onStatusChange: statusLine(state),
      onContextChange: preview ? 'Enclosure preview' : source ? enclosureFileLabel(source) : null,
      onReviewCountChange: reviewCountOf(state),
      onConnectionsChange: state.connectionsOpen,
      onHistoryChange: {
        canUndo: isFree && history.undoLabel !== null,
        canRedo: isFree && history.redoLabel !== null,
      },
      onViewChange: {
        panel: panelOf(state),
        preview: preview ? (archive ? 'applied' : 'unapplied') : 'none',
        busy: busy !== '',
        saved: archive !== null || revision !== null,
        error: state.error,
      } satisfies EnclosureView,
    }
    const before = told
    // Objects such as the one for `onHistoryChange` are made anew each time, so they are compared
    // by their JSON text rather than by identity. This is stored before the callbacks run: one
    // that changes the state brings `report` back at once, and that round must compare with this
    // one.
    told = Object.fromEntries(Object.entries(news).map(([name, value]) => [name, JSON.stringify(value)]))
    const isNew = (name: keyof typeof news) => told[name] !== before[name]
    if (isNew('onStatusChange')) tell.onStatusChange(news.onStatusChange)
    if (isNew('onContextChange')) tell.onContextChange(news.onContextChange)
    if (isNew('onReviewCountChange')) tell.onReviewCountChange(news.onReviewCountChange)
    if (isNew('onConnectionsChange')) tell.onConnectionsChange(news.onConnectionsChange)
    if (isNew('onHistoryChange')) tell.onHistoryChange(news.onHistoryChange)
    if (isNew('onViewChange')) tell.onViewChange(news.onViewChange)
  }
  report()
  // Zustand returns the function that ends the subscription, which is passed on to the caller.
  return view.subscribe(report)
}

/**
 * Spread before the requested change, so that opening one panel closes the others.
 */
const CLOSED: Partial<DesignerChoices> = {
  advanced: false,
  choosingBoards: false,
  connectionsOpen: false,
  reviewOpen: false,
  exportOpen: false,
}

/** The same boards stay where they are in the window. */
function lookFrom({ camera }: EnclosureDesigner, from: WorkspaceView | undefined): void {
  if (!from) return
  camera.scene?.restoreView(from)
  camera.restored = from // for models that aren't there yet
  camera.framed = false
}

/** What the workspace may ask for. While a draft waits for the user's decision, it gets to see that first. */
export function controllerOf(designer: EnclosureDesigner): EnclosureController {
  // With a draft pending, the requested panel is dropped and only `advanced` is set.
  const show = (change: Partial<DesignerChoices>) =>
    designer.set(designer.view.getState().pendingRecovery ? { advanced: true } : { ...CLOSED, ...change })
  return {
    openAssembly: () => designer.set(CLOSED),
    openConnections: () => show({ connectionsOpen: true, viewMenu: false, showPlugs: true }),
    openGenerator: () => show({ viewMenu: false, showPlugs: false }),
    showBoards: () => {
      const state = designer.view.getState()
      const boards = enclosureSourceBoards(state.files)
      // `false` means that nothing was started: there is no design, actions are disabled, or the
      // number of boards is none or above the limit.
      if (!state.design || actionsDisabled(state) || boards.length === 0 || boards.length > MOST_BOARDS) return false
      // As their files have them, one board may lie inside another.
      const design = { ...selectEnclosureBoards(state.design, boards), confirmed: false }
      // The fallback if arranging fails: the boards are chosen all the same, at the places that
      // the selection gave them.
      const asTheyAre = () => designer.edit(design, 'Choose boards')
      // The selection goes in as a parameter, so the working design changes only once a layout is
      // found or the fallback runs. As `confirmed` was cleared, a design still in `imported` mode
      // is refused by `autoArrange` and ends in the fallback too. The catch also keeps the error
      // from `run`. The `true` below says that the work has begun, not that it succeeded.
      void designer.run('Arranging boards…', () => autoArrange(designer, { design }).catch(asTheyAre))
      return true
    },
    openReview: (from) => {
      lookFrom(designer, from)
      show({ reviewOpen: true })
    },
    openExport: (from) => {
      // The view is restored before the panel opens, so the boards are already in place when it
      // appears.
      lookFrom(designer, from)
      show({ exportOpen: true })
    },
    transformBoard: (id, position, rotation) => transformModel(designer, id, position, rotation),
    undo: (redo) => designer.restoreHistory(redo),
    saveDraft: () => void designer.run('Saving settings…', () => designer.save()),
    useImportedCase: (item, stl) => takeImportedCase(designer, item, stl),
  }
}
