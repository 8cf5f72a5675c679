import { withItemChanges } from '@orvenix/common/changes'
import type { EnclosureToolResult } from '@orvenix/model/board-case'
import { ENCLOSURE_DESIGN_PATH } from '@orvenix/model/enclosure'
import { CASE_BASE_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'
import { createStore } from 'zustand/vanilla'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { projectRecord } from '../../../data/accessors/project-record.ts'
import { runTool } from '../../../data/connection/run-tool.ts'
import { fileVersion } from '../../../data/inspections/file-version.ts'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { isSameJson, UndoHistory } from '../../kit/undo.ts'
import type { PcbDisplayModel } from '../models/pcb-model-cache.ts'
import type { MechanicalScene } from '../scene/mechanical-scene.ts'
import type { MechanicalModelSource } from '../scene/model-source.ts'
import {
  IMPORT_FOLDER,
  MAX_ITEMS,
  MECHANICAL_LAYOUT_PATH,
  type MechanicalItem,
  type MechanicalLayout,
  MechanicalLayoutSchema,
  parseMechanicalLayout,
} from './assembly-items.ts'
import { boardHeight, readCaseStatus } from './case-status.ts'
import { boardsInNewCase, boardVersion, defaultItems, missingBoard, missingCase } from './default-items.ts'
import { type AssemblyDesigner, assemblyItems, designerModels, holdsCase, isDesignerBoard } from './designer-boards.ts'
import { modelReader, modelSources } from './model-sources.ts'

export type SaveState = 'Loading…' | 'Saving…' | 'Saved in project' | 'Save failed' | 'Not loaded'

/** What the assembly needs of the 3D scene. */
export type AssemblyScene = Pick<MechanicalScene, 'setModels' | 'fit' | 'bounds' | 'validate' | 'exportModelStl'>

interface Connected {
  scene: AssemblyScene | null
  designer: AssemblyDesigner | null
}

/** What is drawn follows from these. */
interface Shown extends Pick<AssemblyState, 'items' | 'status' | 'hiddenBoards'> {
  boardModel: PcbDisplayModel | undefined
  designer: AssemblyDesigner | null
}

/** The models as they were, and how high their board stood in the case. */
type Arrangement = Pick<MechanicalLayout, 'items' | 'boardHeight'>

/** A STEP file in the project of which no model could be made yet. */
export interface StepFile {
  path: string
  name: string
}

export interface AssemblyState {
  /** The assembly's own models, as they are saved. */
  items: MechanicalItem[]
  /** Of the board's case; empty until it is known. */
  status: EnclosureToolResult
  /** Nothing can be edited before. */
  loaded: boolean
  saveState: SaveState
  /** What is being done, in words; empty when nothing is. */
  busy: string
  error: string | null
  stepRetry: StepFile | null
  /** For each import the scale that the user has confirmed. */
  confirmedScales: Readonly<Record<string, number>>
  /** Those of the enclosure designer's boards that aren't shown. It isn't saved. */
  hiddenBoards: ReadonlySet<string>
  /** Whose steps are undone: those of the assembly or of the enclosure designer. */
  historyScope: 'assembly' | 'enclosure'
  canUndo: boolean
  canRedo: boolean
  /** What the scene was given last. */
  sources: readonly MechanicalModelSource[]
  /** Counts what the scene was given: sizes are measured anew each time. */
  modelRevision: number
}

const UNDO_STEPS = 40

export type AssemblySession = ReturnType<typeof createAssemblySession>

interface Options {
  core: MechanicalCore
  projectId: string
  /** Whether to ask for the board's case in any case, and not only for one that no design tells of. */
  withCase: boolean
}

/** One opening of a project's mechanical assembly: its state, its history, and how it is saved. */
export function createAssemblySession({ core, projectId, withCase }: Options) {
  const view = createStore<AssemblyState>(() => ({
    items: [],
    status: {},
    loaded: false,
    saveState: 'Loading…',
    busy: '',
    error: null,
    stepRetry: null,
    confirmedScales: {},
    hiddenBoards: new Set(),
    historyScope: 'assembly',
    canUndo: false,
    canRedo: false,
    sources: [],
    modelRevision: 0,
  }))
  const state = view.getState
  const set = (change: Partial<AssemblyState>) => view.setState(change)
  const closing = new AbortController()
  const history = new UndoHistory<Arrangement>(UNDO_STEPS)
  /** Of every model file that was read or imported: the scene knows them again by their identity. */
  const bytes = new Map<string, ArrayBuffer>()
  const read = modelReader(core, projectId, bytes)
  const layout = projectRecord(core, projectId, MECHANICAL_LAYOUT_PATH, parseMechanicalLayout)
  /** The saved models, from which those on show differ by what has been done here since. */
  let known: MechanicalItem[] = []
  /** Of the board in the generated case, once there is one. */
  let height: number | undefined
  let connected: Connected = { scene: null, designer: null }
  /** Nothing has been arranged: the project's board and case come and go by themselves. */
  let isUntouched = false
  let seenBoard = ''
  let seenLayout = ''
  let saves = 0
  let drawnIds = ''
  let toldMissing = ''

  async function open(): Promise<void> {
    try {
      const { files } = await core.getProject(projectId)
      const saved = await layout.read()
      const status = (asksForCase(files) && (await loadStatus())) || {}
      height = caseHeight(status) ?? saved?.boardHeight
      const items = saved ? seated(saved) : defaultItems(files, status)
      isUntouched = !saved
      seenBoard = boardVersion(files)
      seenLayout = fileVersion(files, MECHANICAL_LAYOUT_PATH)
      known = items
      history.reset({ items, boardHeight: height })
      set({ items, status, loaded: true, saveState: 'Saved in project' })
    } catch (error) {
      set({ error: enclosureErrorMessage(error), saveState: 'Not loaded' })
    }
  }

  /** Agents make cases without a design: the enclosure designer knows nothing of them. */
  function asksForCase(files: ProjectDetail['files']): boolean {
    const has = (wanted: string) => files.some(({ path }) => path === wanted)
    return withCase || (has(CASE_BASE_PATH) && !has(ENCLOSURE_DESIGN_PATH))
  }

  /** Null when the case can't be asked about. */
  async function loadStatus(): Promise<EnclosureToolResult | null> {
    try {
      return readCaseStatus(await core.callTool('cad_enclosure', { projectId, action: 'status' }))
    } catch (error) {
      set({ error: `Board enclosure is unavailable: ${enclosureErrorMessage(error)}` })
      return null
    }
  }

  /** Looks again at the board, its case and the saved assembly if the project's files tell that one of them has changed. */
  async function follow(files: ProjectDetail['files']): Promise<void> {
    if (state().loaded) await Promise.all([followBoard(files), followLayout(files)])
  }

  async function followLayout(files: ProjectDetail['files']): Promise<void> {
    const version = fileVersion(files, MECHANICAL_LAYOUT_PATH)
    if (version === seenLayout) return
    seenLayout = version
    try {
      const saved = await layout.read()
      if (saved) takeIn(seated(saved), known)
    } catch (error) {
      set({ error: enclosureErrorMessage(error) })
    }
  }

  /** Shows what is saved now, and on it what has been done here since `before` was. */
  function takeIn(saved: MechanicalItem[], before: readonly MechanicalItem[]): void {
    known = saved
    isUntouched = false
    if (isSameJson(saved, before)) return
    history.revise((step) => ({ items: withItemChanges(seated(step), before, saved), boardHeight: height }))
    set({ items: withItemChanges(saved, before, state().items) })
  }

  async function followBoard(files: ProjectDetail['files']): Promise<void> {
    const version = boardVersion(files)
    if (version === seenBoard) return
    seenBoard = version
    const status = (asksForCase(files) && (await loadStatus())) || state().status
    if (version !== seenBoard) return // it has changed once more
    for (const path of bytes.keys()) if (!path.startsWith(IMPORT_FOLDER)) bytes.delete(path)
    const boardHeight = height
    height = caseHeight(status) ?? height
    known = seated({ items: known, boardHeight })
    let items = seated({ items: state().items, boardHeight })
    if (isUntouched) {
      const board = items.find(({ kind }) => kind === 'board') // it may be selected
      items = defaultItems(files, status).map((item) =>
        item.kind === 'board' && board ? { ...board, position: item.position } : item,
      )
      known = items
      history.reset({ items, boardHeight: height })
    }
    set({ items, status })
  }

  /** The items with their boards at the height of the present case. */
  const seated = ({ items, boardHeight }: Arrangement): MechanicalItem[] =>
    boardHeight === undefined || height === undefined ? items : boardsInNewCase(items, boardHeight, height)

  /** Tells whether the board has changed. */
  async function refreshBoard(): Promise<boolean> {
    const before = state().status
    const status = (await loadStatus()) ?? before
    set({ status })
    return status.board?.pcbRevision !== before.board?.pcbRevision
  }

  async function save(): Promise<void> {
    const version = ++saves
    const settle = (change: Partial<AssemblyState>) => version === saves && set(change)
    set({ saveState: 'Saving…' })
    try {
      let sent: readonly MechanicalItem[] = []
      const saved = await layout.change((others) => {
        sent = state().items
        const items = others ? withItemChanges(seated(others), known, sent) : [...sent]
        if (items.length > MAX_ITEMS) throw new Error(TOO_MANY)
        return { version: 1, items, boardHeight: height }
      })
      takeIn(saved.items, sent)
      settle({ saveState: 'Saved in project' })
    } catch (error) {
      settle({ saveState: 'Save failed', error: `Could not save assembly: ${enclosureErrorMessage(error)}` })
    }
  }

  function show(items: MechanicalItem[]): void {
    isUntouched = false
    const canUndo = history.past.length > 0
    const canRedo = history.future.length > 0
    set({ items, historyScope: 'assembly', canUndo, canRedo })
    void save()
  }

  function commit(items: MechanicalItem[]): void {
    if (!state().loaded) return
    const checked = MechanicalLayoutSchema.safeParse({ version: 1, items })
    if (!checked.success) {
      // The same models in a new list: the scene puts back what the user has moved.
      set({ items: [...state().items], error: items.length > MAX_ITEMS ? TOO_MANY : OUT_OF_RANGE })
      return
    }
    history.commit({ items: checked.data.items, boardHeight: height }, 'Edit assembly')
    show(checked.data.items)
  }

  function patch(id: string, change: Partial<MechanicalItem>): void {
    if (isDesignerBoard(id)) patchDesignerBoard(id, change)
    else commit(state().items.map((item) => (item.id === id ? { ...item, ...change } : item)))
  }

  const listed = () => assemblyItems(state().items, connected.designer, state().hiddenBoards)

  function patchDesignerBoard(id: string, change: Partial<MechanicalItem>): void {
    const board = listed().find((item) => item.id === id)
    if (!board) return
    if (change.visible !== undefined) {
      const hiddenBoards = new Set(state().hiddenBoards)
      if (change.visible) hiddenBoards.delete(id)
      else hiddenBoards.add(id)
      set({ hiddenBoards })
    }
    if ((change.position || change.rotation) && board.transformable !== false) {
      set({ historyScope: 'enclosure' })
      const { position, rotation } = { ...board, ...change }
      connected.designer?.transformBoard(id, position, rotation)
    }
  }

  function undo(redo = false): void {
    if (state().historyScope === 'enclosure') {
      connected.designer?.undo(redo)
      return
    }
    const arranged = redo ? history.redo() : history.undo()
    if (arranged) show(seated(arranged))
  }

  /** Puts a new model over the first board of the enclosure designer: these lie where their files have them. */
  function add(item: MechanicalItem): void {
    const board = listed().find(({ id }) => isDesignerBoard(id))
    const [x, y] = board?.position ?? item.position
    commit([...state().items, { ...item, position: [x, y, item.position[2]] }])
  }

  function align(selected: string, target?: string): void {
    const items = listed()
    const model = items.find(({ id }) => id === selected)
    const board = items.find(
      ({ id, kind, visible }) => kind === 'board' && id !== selected && visible && (!target || id === target),
    )
    const from = model && connected.scene?.bounds(model.id)
    const to = board && connected.scene?.bounds(board.id)
    if (!from || !to) return
    const [x, y, z] = model.position
    const shift = (axis: 'x' | 'y') => (to.min[axis] + to.max[axis] - from.min[axis] - from.max[axis]) / 2
    patch(selected, { position: [x + shift('x'), y + shift('y'), z] })
  }

  function confirmScale(id: string, scale: number): void {
    if (state().items.some((item) => item.id === id && item.scale !== scale)) patch(id, { scale })
    set({ confirmedScales: { ...state().confirmedScales, [id]: scale } })
  }

  async function perform(label: string, action: () => Promise<void>): Promise<void> {
    if (state().busy) return
    set({ busy: label, error: null })
    try {
      await action()
    } catch (error) {
      set({ error: enclosureErrorMessage(error) })
    } finally {
      set({ busy: '' })
    }
  }

  async function showModels(scene: AssemblyScene | null, shown: Shown, signal: AbortSignal): Promise<void> {
    const lent = holdsCase(shown.items) ? [] : designerModels(shown.designer, shown.hiddenBoards)
    try {
      const { sources: own, missing } = await modelSources({ ...shown, hasDesignerBoards: lent.length > 0, read })
      if (signal.aborted) return
      const lacking = missing.join(', ')
      if (lacking && lacking !== toldMissing) set({ error: `Could not load ${lacking}. ${REIMPORT}` })
      toldMissing = lacking
      const sources = [...own, ...lent]
      set({ sources })
      await scene?.setModels(sources, false)
      if (signal.aborted) return
      const ids = sources.flatMap(({ guide, item }) => (guide ? [] : item.id))
      const drawn = ids.toSorted().join('\n')
      if (drawn !== drawnIds) scene?.fit()
      drawnIds = drawn
      set({ modelRevision: state().modelRevision + 1 })
    } catch (error) {
      if (!signal.aborted) set({ error: `Could not load assembly: ${enclosureErrorMessage(error)}` })
    }
  }

  return {
    view,
    core,
    projectId,
    bytes,
    /** Aborted when the session has ended. */
    signal: closing.signal,
    open,
    /** What is being saved still reaches the core service. What couldn't be saved has another chance. */
    close: () => {
      closing.abort()
      if (state().saveState === 'Save failed') void save()
    },
    /** What the assembly works with; either can come and go. */
    connect: (parts: Connected) => {
      connected = parts
    },
    /** Null when there is no 3D viewer. */
    scene: () => connected.scene,
    /** Hands the scene what it is to draw, until the signal says that it no longer is. */
    showModels,
    follow,
    refreshBoard,
    setStatus: (status: EnclosureToolResult) => set({ status }),
    setStepRetry: (stepRetry: StepFile | null) => set({ stepRetry }),
    showError: (error: string | null) => set({ error }),

    /** Writes the assembly as it is now. */
    save,
    /** Makes the list the current one and saves it, unless it couldn't be opened again. */
    commit,
    add,
    /** Adds the project's board to an assembly that was begun without it. */
    addBoard: () => commit([...state().items, ...missingBoard(state().items, state().status)]),
    /** Adds what the assembly lacks of the generated case. */
    addCase: () => commit([...state().items, ...missingCase(state().items, state().status)]),
    /** Changes one model. Boards of the enclosure designer are moved by the designer. */
    patch,
    undo,
    /** Moves a model over the middle of a board: of the given one, or of the first that is shown. */
    align,
    /** Gives an import the scale that the user has chosen for its units. */
    confirmScale,
    /** One action at a time; what is asked for meanwhile is dropped. What the action throws is shown. */
    perform,
    /** Calls a tool for this project and waits for its job, but no longer than the session lasts. */
    runTool: (name: string, args: object, unfinished: string) => {
      const client = {
        callTool: (tool: string, input?: unknown) => core.callTool(tool, input),
        waitJob: (id: string) => core.waitJob(id, { signal: closing.signal }),
      }
      return runTool(client, name, { ...args, projectId }, unfinished)
    },
  }
}

const caseHeight = (status: EnclosureToolResult): number | undefined => status.params && boardHeight(status)

const TOO_MANY = `An assembly can contain up to ${MAX_ITEMS} models. Remove a model first.`
const OUT_OF_RANGE =
  'This would put the model out of reach: positions and angles go up to 1,000,000, the scale up to 10,000. It stays as it was.'

const REIMPORT = 'Other models remain available. Reimport or remove the missing models from Assembly.'
