/*
 * Holds the working copy of a project's enclosure design in a store and carries out operations on
 * it through the core service. Changes go through `edit` into the undo history and from there to
 * `applyDraft`, which puts them into the state. The subscription made by `open` answers such
 * changes: it keeps a recovery copy, plans a fit check, merges the report and corrects the step.
 * Operations that wait for the core service go through `run`, whose `busy` label is the lock; the
 * copy, the check and the step are held back meanwhile and catch up when it is emptied. Nothing is
 * loaded before `open`, and the function it returns ends the designer for good.
 */
import { record } from '@orvenix/common/record'
import { type BoardPlacement, type EnclosureDesign, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import { type CadFitAction, type CadFitAnswer, CadFitAnswers } from '@orvenix/model/enclosure-fit'
import type * as z from 'zod'
import { createStore } from 'zustand/vanilla'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { isRefusal } from '../../../data/inspections/tool-reply.ts'
import { isSameJson, UndoHistory } from '../../kit/undo.ts'
import type { CopyStatus, UnsavedCopy } from '../../kit/unsaved-copies.ts'
import type { MechanicalScene } from '../../mechanical/scene/mechanical-scene.ts'
import type { SceneReadings } from '../../mechanical/workspace/workspace.ts'
import type { WorkspaceView } from '../../mechanical/scene/scene-types.ts'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { designedFiles } from '../geometry/board-files.ts'
import { withModelBounds } from '../geometry/design-boards.ts'
import { nativeEnclosureClearanceIssues } from '../geometry/model-clearance.ts'
import { followReport } from '../fit/review-focus.ts'
import { alignEnclosureMounts } from '../geometry/mounts.ts'
import {
  designCopies,
  enclosureRecoveryAction,
  type EnclosureRecoveryCopy,
  enclosureRecoveryKey,
  recoveryCopy,
} from '../recovery/recovery-copy.ts'
import {
  actionsDisabled,
  type DesignerChoices,
  type DesignerModels,
  type DesignerState,
  INITIAL_STATE,
  type LayoutChoice,
  mountingBoards,
} from './designer-state.ts'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { LayoutComparison } from './layout-comparison.ts'
import { rememberedView, rememberView } from './view-memory.ts'
import { correctedStep, enclosureSelectionKey } from './workflow.ts'

const REJECTED = 'The operation was rejected. Reload the project and try again.'
/**
 * An empty text takes the warning away; a status that isn't listed leaves the warning as it is.
 */
const RECOVERY_WARNINGS: Partial<Record<CopyStatus, string>> = {
  kept: '',
  failed: 'Could not update the local recovery copy. Save to the project before closing.',
  ended: '',
  stuck: 'Could not remove the local recovery copy.',
}
/** After the last change. */
const CHECK_DELAY_MS = 450

/** What the designer needs of its 3D scene. */
export type DesignerScene = Pick<
  MechanicalScene,
  'validate' | 'getView' | 'restoreView' | 'fit' | 'zoom' | 'view' | 'focusModel' | 'projectPoint'
>

/**
 * A plain object outside the store, changed in place, so a change of it reaches no subscriber.
 */
interface Camera {
  scene: DesignerScene | null
  /** Whether it was brought before what is shown now. */
  framed: boolean
  /** Waits for the first framing. */
  restored: WorkspaceView | null
  /** Called after each frame that the scene has drawn. */
  drawn: Set<() => void>
}

export type EnclosureDesigner = ReturnType<typeof createEnclosureDesigner>

/** The design of a project's enclosure: one working copy, one operation at a time, and everything that screens ask of it. */
export function createEnclosureDesigner({ core, projectId }: { core: MechanicalCore; projectId: string }) {
  const view = createStore<DesignerState>(() => INITIAL_STATE)
  const state = view.getState
  const history = new UndoHistory<EnclosureDesign>()
  const layouts = new LayoutComparison()
  const closing = new AbortController()
  const camera: Camera = { scene: null, framed: false, restored: null, drawn: new Set() }
  // By path of a case file: the revision that was last accepted, with which the next one is
  // compared.
  const sourceRevisions = new Map<string, string>()
  /** The case file that couldn't be shown, and what was said of it. */
  let missed: { path: string; error: string } | null = null
  /** By arranged designs of the history: how the boards were to be laid out before. */
  const choicesBefore = new WeakMap<EnclosureDesign, LayoutChoice>()
  // Both stay null until `load` knows the path of the project. Until then no copy is kept and no
  // view remembered, and a null `viewKey` also marks the first loading.
  let recovery: UnsavedCopy | null = null
  let viewKey: string | null = null
  // The check that is planned or under way. A newer one replaces it, so at most one may still
  // report.
  let check: { timer: ReturnType<typeof setTimeout>; abort: AbortController } | null = null

  // Answers may still arrive after closing; their changes are dropped here.
  const set = (change: Partial<DesignerState>) => {
    if (!closing.signal.aborted) view.setState(change)
  }
  const isOpen = () => !closing.signal.aborted

  async function call<Action extends CadFitAction>(action: Action, args: object = {}): Promise<CadFitAnswer<Action>> {
    // The core service would name the same fault by its place in what was sent.
    if ('design' in args) MechanicalDesignSchema.parse(args.design)
    // The JSON may lie in the reply itself or in its `result`, and the former goes first. A
    // refusal in either place, or no JSON at all, throws, and what remains is parsed by the schema
    // of the action. Callers thus get a checked answer or an exception.
    const reply = record(await core.callTool('cad_fit', { projectId, action, ...args }))
    const result = record(reply?.['result'])
    const json = reply?.['json'] ?? result?.['json']
    if (isRefusal(reply) || isRefusal(result) || json === undefined) throw new Error(REJECTED)
    return (CadFitAnswers[action] as unknown as z.ZodType<CadFitAnswer<Action>>).parse(json)
  }

  /** One operation at a time: another one that is asked for meanwhile is dropped. */
  async function run(label: string, action: () => Promise<void>): Promise<void> {
    // Nothing is awaited between this question and the next line, so two calls in a row can't both
    // start.
    if (state().busy || !isOpen()) return
    set({ busy: label, error: '', notice: '' })
    try {
      await action()
    } catch (error) {
      const message = enclosureErrorMessage(error)
      // Stopping something is no fault, so it is told as a notice.
      set(error instanceof DOMException && error.name === 'AbortError' ? { notice: message } : { error: message })
    } finally {
      // This is a change of the state like others: through the subscription it sets off the copy,
      // the check and the correction of the step that were held back by `busy`.
      set({ busy: '' })
    }
  }

  /** Until it is done, `layouts.cancel` stops it. */
  async function searchLayouts(...request: Parameters<typeof layouts.compare>) {
    set({ searching: true })
    try {
      return await layouts.compare(...request)
    } finally {
      set({ searching: false })
    }
  }

  /** With unsaved work that waits for the user, who chooses between it and what is loaded. */
  async function load(waiting?: EnclosureRecoveryCopy): Promise<void> {
    const [status, project] = await Promise.all([call('status'), core.getProject(projectId)])
    if (!isOpen()) return
    const { designRevision: revision = null, board = null, capabilities = INITIAL_STATE.capabilities } = status
    set({ revision, board, capabilities })
    const isSaved = status.design !== undefined && status.design !== null
    const saved = isSaved ? MechanicalDesignSchema.parse(status.design) : defaultEnclosureDesign(board)
    // Before the draft is looked for, since `openRecovery` commits that on top. This order is what
    // lets Undo return from a restored draft to the saved design.
    history.reset(saved)
    const paths = saved.boards.map(({ path }) => path)
    const confirmed = isSaved && saved.confirmed ? enclosureSelectionKey(paths) : null
    const { draft = null, ...found } = await openRecovery(saved, revision, project.path, waiting)
    // In one step: whoever keeps the copy in step would otherwise take the waiting draft away.
    set({
      savedDesign: structuredClone(saved),
      design: draft ?? saved,
      dirty: draft !== null,
      layoutChoice: isSaved ? 'keep' : 'compact',
      confirmedSelection: confirmed,
      files: designedFiles(project),
      // Of a design that was open before.
      preview: null,
      baseReport: null,
      fitBoards: null,
      archive: null,
      previewStart: null,
      layoutProposals: null,
      ...found,
    })
    const canShow = saved.mode === 'generated' || capabilities.cad
    // Only a confirmed design from the project is previewed unasked. With a draft, restored or
    // waiting, the preview would show a design other than the one the user has to deal with.
    if (isSaved && saved.confirmed && canShow && !draft && !state().pendingRecovery) {
      await showPreview(saved)
      set({ notice: 'Saved settings loaded. This refreshed preview has not replaced earlier exported files.' })
    }
  }

  /** Takes the saved design once more. */
  const reload = () => run('Loading enclosure…', () => load())

  // Gives what was kept on this device as a change of the state, which `load` puts in together
  // with the design. A draft to be restored goes into the history too; one in conflict waits in
  // `pendingRecovery`. A failure doesn't stop the loading: it becomes a warning, and a draft
  // handed over as `waiting` still waits.
  async function openRecovery(
    saved: EnclosureDesign,
    revision: string | null,
    path: string,
    waiting?: EnclosureRecoveryCopy,
  ): Promise<Partial<DesignerState> & { draft?: EnclosureDesign }> {
    let place: Partial<DesignerState> = {}
    try {
      const key = enclosureRecoveryKey(core.baseUrl, projectId, path)
      const isFirst = viewKey === null
      viewKey = `${key}:view`
      const { camera: restored, ...remembered } = rememberedView(viewKey)
      if (isFirst) camera.restored = restored // later on, the user has looked elsewhere
      // Noted before the copies are touched, so that the remembered view is returned even if they
      // fail.
      place = remembered
      recovery = designCopies(key)
      recovery.onStatus = (status) => {
        const recoveryWarning = RECOVERY_WARNINGS[status]
        if (recoveryWarning !== undefined) set({ recoveryWarning })
      }
      // A draft that is handed over comes from a save that was just refused. It is the user's
      // latest work, so no stored copy is looked for.
      const found = waiting ? null : await recovery.find(revision)
      const copy = waiting ?? (found && recoveryCopy(found))
      if (found) recovery.takeOver(found)
      const action = enclosureRecoveryAction(copy, saved, revision)
      if (action === 'discard') void recovery.end()
      if (action === 'conflict') return { ...place, pendingRecovery: copy, advanced: true }
      if (action !== 'restore' || !copy) return place
      history.commit(copy.design, 'Restore local draft')
      const notice = 'Your unsaved draft was restored. Undo returns to the saved design.'
      return { ...place, draft: copy.design, notice }
    } catch {
      const recoveryWarning = 'Local draft recovery is unavailable. Save to the project before closing this workspace.'
      return { ...place, recoveryWarning, ...(waiting && { pendingRecovery: waiting, advanced: true }) }
    }
  }

  // Proposed layouts belong to the design before, so the search and its results go first. If the
  // history doesn't take the design, the working one stays, along with its preview. `busy` isn't
  // asked, so that a field left during a save still counts.
  function edit(next: EnclosureDesign, label = 'Edit enclosure'): void {
    layouts.cancel()
    set({ layoutProposals: null })
    if (history.commit(next, label)) applyDraft(next)
  }

  /** Takes a layout that was found for the boards, which stay there from then on, unless it is undone. */
  function takeLayout(next: EnclosureDesign, label?: string): void {
    const { layoutChoice } = state()
    const before = history.current
    edit(next, label)
    // The choice is noted only for a new entry, under the very object that the history holds, as
    // `restoreHistory` looks it up by identity. Without a new entry, the note of the current
    // design would be overwritten.
    if (history.current && history.current !== before) choicesBefore.set(history.current, layoutChoice)
    set({ layoutChoice: 'keep' })
  }

  /** Makes it the working design, and lets go of all that was known of the one before. */
  function applyDraft(next: EnclosureDesign): void {
    const { savedDesign, selectedBoard } = state()
    // `dirty` compares contents, so undoing back to the saved design clears it. Taking the preview
    // away is what lets `checkSoon` plan a new check. `fitBoards` stay, so that `mountingBoards`
    // still knows the boards until that check answers.
    set({
      design: next,
      dirty: !savedDesign || !isSameJson(next, savedDesign),
      preview: null,
      baseReport: null,
      focusedIssue: null,
      focusedTarget: null,
      archive: null,
      editReview: null,
      notice: '',
    })
    if (selectedBoard !== null && !next.boards.some(({ path }) => path === selectedBoard)) selectBoard(null)
  }

  function space(key: keyof EnclosureDesign['space'], value: number): void {
    const { design } = state()
    if (!design) return
    set({ layoutChoice: 'keep' })
    const next = { ...design, confirmed: false, space: { ...design.space, [key]: value } }
    // Only another floor has the mounts aligned anew. The boards are looked up for `next`, as the
    // state still holds the design before.
    edit(key === 'floor' ? alignEnclosureMounts(next, mountingBoards(state(), next)) : next, 'Interior dimensions')
  }

  // The save names the revision it is based on, so that it can be refused when another design was
  // saved meanwhile. Only if the status confirms another revision is that design loaded, with the
  // work done here waiting beside it: with 31 saved elsewhere and 50 here, the design shows 31 and
  // 50 waits. After any other failure, such as a lost connection, the state stays as it is. The
  // error is thrown on in both cases, for `run` to show.
  async function save(next = state().design): Promise<void> {
    const design = MechanicalDesignSchema.parse(next)
    const { revision: baseRevision } = state()
    const saving = call('save', { design, expectedDesignRevision: baseRevision })
    const { designRevision: revision = null } = await saving.catch(async (error: unknown) => {
      const saved = await call('status').catch(() => null)
      // Others have saved meanwhile, and would keep every later try out as well.
      if (saved && (saved.designRevision ?? null) !== baseRevision) {
        // The design of the state, not the one that was sent: it has the changes made since.
        await load({ design: state().design ?? design, baseRevision, savedAt: Date.now() })
      }
      throw error
    })
    set({
      revision,
      savedDesign: structuredClone(design),
      dirty: !isSameJson(state().design, next), // fields that are left while it is saved still count
      notice: 'Settings saved in this project.',
    })
  }

  // To be called within `run`: it changes the `busy` label but leaves emptying it to `run`. A new
  // case comes in two rounds, first its shape and then the checked preview that replaces it; an
  // existing case needs only the second.
  async function showPreview(next = state().design): Promise<void> {
    if (!next) return
    const isNew = next.mode === 'generated'
    for (const action of isNew ? (['preview_shape', 'preview'] as const) : (['preview'] as const)) {
      const isFirst = action === 'preview_shape' || !isNew
      set({ busy: action === 'preview_shape' ? 'Creating case shape…' : 'Checking models & fit…' })
      const preview = await call(action, { design: next })
      if (!isOpen()) return
      // Only the first round has the view framed anew. The second would otherwise take away the
      // view to which the user may have turned the case meanwhile.
      if (isFirst) camera.framed = false
      set({
        preview,
        baseReport: preview.report ?? null,
        fitError: '',
        fitState: preview.verificationPending ? 'Checking models & fit…' : 'Fit checked with preview',
        focusedIssue: null,
        focusedTarget: null,
        notice: '',
        transparent: false,
        selectedBoard: null,
        selectedCase: '@case-base.stl',
        showSpace: false,
        step: 'Review',
      })
    }
  }

  /** A case file that has changed, or that is back, is read and framed anew. */
  function acceptSourceRevision({ sourceRevision }: CadFitAnswer<'check'>): void {
    // The first revision of a file is only noted. If checks tell a, a and b, `sourceVersion` goes
    // from 0 to 1 at b alone. After `missCase`, even the same revision counts, so that the file is
    // tried again.
    const path = state().design?.source?.path
    if (!path || sourceRevision === undefined) return
    const known = sourceRevisions.get(path)
    sourceRevisions.set(path, sourceRevision)
    const { error, sourceVersion } = state()
    const told = missed?.path === path ? missed.error : null
    if (told === null && (known === undefined || known === sourceRevision)) return
    missed = null
    camera.framed = false
    // The error goes only if it is still the one about this file; any other stays.
    set({ sourceVersion: sourceVersion + 1, error: error === told ? '' : error })
  }

  function missCase(path: string, reason: unknown): void {
    const error = `${path} can't be shown: ${enclosureErrorMessage(reason)}`
    // The exact text is kept, since `acceptSourceRevision` compares it with the error shown later.
    missed = { path, error }
    set({ error })
  }

  // Drops the check before, then plans one unless there is a preview, which brings its own report,
  // or an operation is under way. Its end calls this again.
  function checkSoon(): void {
    clearTimeout(check?.timer)
    check?.abort.abort()
    check = null
    const { design, preview, busy } = state()
    if (!design || preview || busy || !isOpen()) return
    const { data } = MechanicalDesignSchema.safeParse(design)
    // None of the keys set here may be among those for which `open` calls this function, or it
    // would call itself without end.
    set({ focusedIssue: null, focusedTarget: null, baseReport: null, fitError: '' })
    if (!data) return set({ fitState: 'Complete the dimensions to check fit' })
    set({ fitState: 'Checking fit…' })
    const abort = new AbortController()
    const start = async () => {
      try {
        const reply = await call('check', { design: data })
        // The signal doesn't stop the call; it only marks the answer as outdated, which must not
        // replace what belongs to a newer design.
        if (abort.signal.aborted) return
        acceptSourceRevision(reply)
        set({
          baseReport: reply.report ?? null,
          fitBoards: reply.boards ?? null,
          fitState: 'Fit checked automatically',
        })
      } catch (error) {
        if (!abort.signal.aborted) set({ fitState: 'Fit check unavailable', fitError: enclosureErrorMessage(error) })
      }
    }
    // Each change starts the wait anew: after changes at 0 and 300 ms, a single check starts at
    // 750 ms.
    check = { abort, timer: setTimeout(() => void start(), CHECK_DELAY_MS) }
  }

  /** Whatever isn't saved is also on this device. */
  function keepCopy(): void {
    const { design, dirty, busy, pendingRecovery, revision } = state()
    // While a draft waits, the loaded design isn't dirty, and going on would remove the copy of
    // that very draft.
    if (!design || busy || pendingRecovery || !recovery) return
    if (!dirty) return void recovery.end()
    const { data } = MechanicalDesignSchema.safeParse(design)
    // The revision is kept too, as the base against which the draft is judged when it is found
    // again. An incomplete design isn't kept, so the last complete copy remains.
    if (data) recovery.keep(() => data, [revision])
    else set({ recoveryWarning: 'Finish the incomplete settings to update the local recovery copy.' })
  }

  // Adds the clearance issues worked out here from the detailed models to the report of the core
  // service. They come first, and a single one makes the whole report blocked. Without a report
  // there is nothing to add to, and none is shown.
  function mergeReport(): void {
    const now = state()
    const { baseReport, design, models } = now
    const shown = baseReport && design ? mountingBoards(now) : []
    const own = design ? nativeEnclosureClearanceIssues(design, withModelBounds(shown, models.models)) : []
    const report =
      baseReport && own.length > 0
        ? { ...baseReport, status: 'blocked', issues: [...own, ...baseReport.issues] }
        : baseReport
    // Without issues of its own, `report` is the same object as `baseReport`, so an unchanged
    // report sets nothing.
    if (report !== now.report) set({ report, ...followReport({ ...now, report }) })
  }

  function selectBoard(path: string | null): void {
    const { busy, pendingRecovery, placementMode } = state()
    if (busy || pendingRecovery) return
    set({
      selectedBoard: path,
      selectedCase: null,
      placementMode: path === null ? 'orbit' : placementMode,
      focusedIssue: null,
      focusedTarget: null,
    })
  }

  function changePlacement(next: BoardPlacement): void {
    const { design } = state()
    const old = design?.boards.find(({ path }) => path === next.path)
    if (!design || !old) return
    // The lock of the old placement counts, so `next` can't unlock a board and move it in one go.
    if (old.locked) return set({ notice: 'Unlock this board before changing its position.' })
    const moved = { ...design, boards: design.boards.map((one) => (one === old ? next : one)) }
    edit(alignEnclosureMounts(moved, mountingBoards(state(), moved)), 'Position board')
  }

  function restoreHistory(redo = false): void {
    if (actionsDisabled(state())) return
    // Read before the step, after which the history's labels belong to other entries.
    const label = redo ? history.redoLabel : history.undoLabel
    const left = history.current
    const design = redo ? history.redo() : history.undo()
    if (!design) return
    applyDraft(design)
    // The arranged design is the one that is left by undo, but the one that is reached by redo.
    const arranged = redo ? history.current : left
    const choiceBefore = arranged && choicesBefore.get(arranged)
    if (choiceBefore) set({ layoutChoice: redo ? 'keep' : choiceBefore })
    set({ notice: `${redo ? 'Redid' : 'Undid'}: ${label}` })
  }

  function restoreDraft(): void {
    const { pendingRecovery: copy, revision } = state()
    if (!copy) return
    set({ pendingRecovery: null, error: '' })
    // The confirmation was given for the saved design on which the draft was based. Over another
    // one, the user has to confirm again.
    const isCurrent = copy.baseRevision === revision
    edit(isCurrent ? copy.design : { ...copy.design, confirmed: false }, 'Restore local draft')
    // After `edit`, which empties the notice.
    set({ notice: 'Local draft restored. Review it, then Save to keep it in this project.' })
  }

  async function useSavedVersion(): Promise<void> {
    // If the stored copy can't be removed, the draft goes on waiting, so that the choice isn't
    // lost.
    if (!recovery || (await recovery.end())) set({ pendingRecovery: null, error: '' })
  }

  const cancelPreview = () =>
    run('Restoring layout…', async () => {
      const { previewStart: start } = state()
      if (start) {
        edit(start.design, 'Cancel preview')
        // `edit` does nothing more when the history doesn't take the design, as when it is already
        // the current one. The preview has to go even then.
        applyDraft(start.design)
        set({ layoutChoice: start.layout, confirmedSelection: start.confirmed })
      } else set({ preview: null, archive: null })
      set({ previewStart: null, reviewOpen: false, step: 'Start' })
      await Promise.resolve()
    })

  function remember(): void {
    const { step, selectedBoard: selected, confirmedSelection } = state()
    // Before the first framing the camera has no place worth keeping, and would overwrite the
    // remembered one.
    if (!viewKey || !camera.scene || !camera.framed) return
    rememberView(viewKey, { camera: camera.scene.getView(), step, selected, confirmedSelection })
  }

  // A change can take away what the step rests on, as an edit under 'Review' does with the
  // preview. Setting the step calls this once more through the subscription, which ends as soon as
  // the step needs no correction.
  function correctStep(): void {
    const { design, busy, pendingRecovery, step, confirmedSelection, preview } = state()
    if (!design || busy || pendingRecovery) return
    const paths = design.boards.map(({ path }) => path)
    const corrected = correctedStep(step, { paths, confirmedSelection, hasPreview: preview !== null })
    if (corrected !== step) set({ step: corrected })
  }

  /** From then on it follows the project, until the function that it returns is called. */
  function open(): () => void {
    // Subscribed before loading starts, so that no change is missed. The functions called here set
    // the state themselves and so enter this listener again; each round compares only its own
    // change.
    const stop = view.subscribe((now, before) => {
      const changed = (...keys: (keyof DesignerState)[]) => keys.some((key) => now[key] !== before[key])
      if (changed('design', 'dirty', 'busy', 'pendingRecovery')) keepCopy()
      if (changed('design', 'board', 'preview', 'busy')) checkSoon()
      if (changed('baseReport', 'design', 'models', 'fitBoards', 'preview', 'board')) mergeReport()
      if (changed('design', 'busy', 'pendingRecovery', 'step', 'confirmedSelection', 'preview')) correctStep()
      if (changed('step', 'selectedBoard', 'confirmedSelection')) remember()
    })
    void reload()
    return () => {
      remember()
      stop()
      clearTimeout(check?.timer)
      layouts.cancel()
      void recovery?.flush()
      // Last, as `set` drops everything from then on. The signal can't be taken back, so a closed
      // designer can't be opened again.
      closing.abort()
    }
  }

  return {
    core,
    projectId,
    view,
    /** Told by the 3D scene. */
    readings: createStore<SceneReadings>(() => ({ zoom: 100, orientation: [0, 0, 0, 1], measured: null })),
    camera,
    history,
    layouts,
    signal: closing.signal,
    open,
    reload,
    // Takes only the user's choices, by its type. The design isn't among them: a change of it has
    // to go through `edit` to be undone later.
    set: (change: Partial<DesignerChoices>) => set(change),
    setModels: (models: DesignerModels) => set({ models }),
    /** For operations that lie in files of their own. */
    update: set,
    call,
    run,
    searchLayouts,
    edit,
    takeLayout,
    applyDraft,
    space,
    save,
    showPreview,
    acceptSourceRevision,
    missCase,
    selectBoard,
    changePlacement,
    restoreHistory,
    restoreDraft,
    useSavedVersion,
    cancelPreview,
    remember,
  }
}
