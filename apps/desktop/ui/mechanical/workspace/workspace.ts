import type { RefObject } from 'react'
import { createStore } from 'zustand/vanilla'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import type { EnclosureController, EnclosureView } from '../../enclosure/embed/designer.ts'
import type { MechanicalItem } from '../assembly/assembly-items.ts'
import { type AssemblyState, createAssemblySession } from '../assembly/assembly-session.ts'
import { type AssemblyDesigner, assemblyItems } from '../assembly/designer-boards.ts'
import { importedCase } from '../assembly/import-model.ts'
import type { MechanicalScene } from '../scene/mechanical-scene.ts'
import type { MechanicalModelSource } from '../scene/model-source.ts'
import type { Quaternion, SceneMode } from '../scene/scene-types.ts'
import { generateDetailedBoard } from './case-actions.ts'
import { rememberedPanel, rememberPanel } from './panel-memory.ts'
import { AT_ASSEMBLY, AT_DESIGN } from './workspace-state.ts'
import {
  answeringDesigner,
  currentModel,
  type DesignerReports,
  homeOf,
  isDesigning,
  lacksBoard,
  type MechanicalView,
} from './mechanical-view.ts'

/** What changes with every drawn frame. Only what shows it is drawn anew. */
export interface SceneReadings {
  /** In percent. */
  zoom: number
  orientation: Quaternion
  /** The last distance that was measured, in millimetres. */
  measured: number | null
}

/** What the user changes by themselves: where they are, and how they look at the assembly. */
type Place = Omit<MechanicalView, 'assembly' | 'listed' | 'designer' | 'boardModels'>

const IN_PLACE = { position: [0, 0, 0], rotation: [0, 0, 0], scale: 1 } satisfies Partial<MechanicalItem>

const DESIGNER_LOADING = 'The enclosure workspace is still loading. Try again in a moment.'

const NO_BOARD_MODELS = { models: {}, loading: false, error: '', retry: () => {} }

interface Options {
  core: MechanicalCore
  projectId: string
  /** Whether to ask for the board's case. */
  withCase: boolean
  /** Whether there is an enclosure designer beside the assembly. */
  hasDesigner: boolean
}

export type Workspace = ReturnType<typeof createWorkspace>

/** A project's mechanical workspace: its assembly, where the user is in it, and what they can do there. */
export function createWorkspace({ core, projectId, withCase, hasDesigner }: Options) {
  const session = createAssemblySession({ core, projectId, withCase })
  const controllerRef: RefObject<EnclosureController | null> = { current: null }
  let scene: MechanicalScene | null = null

  const startsDesigning = hasDesigner && rememberedPanel(core.baseUrl, projectId) === 'design'
  const view = createStore<MechanicalView>(() => ({
    ...(startsDesigning ? AT_DESIGN : AT_ASSEMBLY),
    explode: 0,
    ghost: false,
    advancedOpen: false,
    assembly: session.view.getState(),
    listed: [],
    designer: hasDesigner ? { ...SILENT, lent: lend([], NO_HISTORY) } : null,
    boardModels: NO_BOARD_MODELS,
  }))
  const state = view.getState
  /** Until the user goes somewhere, the assembly chooses where it begins. */
  let hasGone = startsDesigning

  function go(change: Partial<Place>): void {
    hasGone = true
    view.setState(change)
    if (change.panel !== undefined) rememberPanel(core.baseUrl, projectId, change.panel)
  }

  const lent = () => state().designer?.lent ?? null
  let boardNames: ReadonlyMap<string, string> = new Map()
  const list = ({ items, hiddenBoards }: AssemblyState) =>
    assemblyItems(items, lent(), hiddenBoards).map((item) => {
      const name = boardNames.get(item.id)
      return name === undefined ? item : { ...item, name }
    })
  const connect = () => session.connect({ scene, designer: lent() })

  session.view.subscribe((assembly, before) => {
    const isListed = assembly.items === before.items && assembly.hiddenBoards === before.hiddenBoards
    view.setState({ assembly, listed: isListed ? state().listed : list(assembly) })
    if (assembly.loaded && !before.loaded && !hasGone) view.setState(homeOf(state()))
  })

  function lend(models: readonly MechanicalModelSource[], history: AssemblyDesigner['history']): AssemblyDesigner {
    return {
      models,
      history,
      transformBoard: (...move) => controllerRef.current?.transformBoard(...move),
      undo: (redo) => controllerRef.current?.undo(redo),
    }
  }

  const report = (change: Partial<DesignerReports>) => {
    const { designer } = state()
    if (designer) view.setState({ designer: { ...designer, ...change } })
  }

  function reportLent(change: Partial<Pick<AssemblyDesigner, 'models' | 'history'>>): void {
    const { models = [], history = NO_HISTORY } = { ...lent(), ...change }
    report({ lent: lend(models, history) })
    view.setState({ listed: list(state().assembly) })
    connect()
  }

  function openReport(name: 'review' | 'export', ofDesigner: 'openReview' | 'openExport'): void {
    if (!answeringDesigner(state())) return go({ report: name, selected: null })
    const from = isDesigning(state()) ? undefined : scene?.getView()
    go({ panel: 'design' })
    controllerRef.current?.[ofDesigner](from)
  }

  return {
    projectId,
    view,
    session,
    readings: createStore<SceneReadings>(() => ({ zoom: 100, orientation: [0, 0, 0, 1], measured: null })),
    /** Null until there is one, or when it can't be started. */
    scene: () => scene,
    connectScene: (started: MechanicalScene | null) => {
      scene = started
      connect()
    },
    /** By the ids under which the designer lends them: it knows only their files. */
    nameBoards: (names: ReadonlyMap<string, string>) => {
      boardNames = names
      view.setState({ listed: list(state().assembly) })
    },
    setBoardModels: (boardModels: MechanicalView['boardModels']) => view.setState({ boardModels }),

    go,
    /** What is selected takes the place of the review and of the files. */
    selectModel: (id: string | null) => go(id === null ? { selected: id } : { selected: id, report: null }),
    /** Switches a tool on, or off again. */
    toggleMode: (tool: SceneMode) => go({ mode: state().mode === tool ? 'orbit' : tool }),
    closeSelection: () => go({ selected: null, mode: 'orbit' }),

    saveAgain: () => {
      session.showError(null)
      void session.save()
    },
    /** For an assembly that couldn't be read. */
    openAgain: () => {
      session.showError(null)
      void session.open()
    },
    resetTransform: () => {
      const current = currentModel(state())
      if (current) session.patch(current.id, IN_PLACE)
    },
    removeSelected: () => {
      const { assembly, selected } = state()
      session.commit(assembly.items.filter(({ id }) => id !== selected))
      go({ selected: null })
    },
    /** Has the detailed models made anew. One of a board that was saved meanwhile would be refused under the old revision. */
    retryBoardModels,
    /** The same of a board that may have no model yet, or was removed from the assembly. */
    refreshBoardModel: () => {
      if (!state().assembly.status.board?.pcbRevision) return void generateDetailedBoard(session)
      if (lacksBoard(state())) session.addBoard()
      retryBoardModels()
    },

    /** For the enclosure designer. */
    designerProps: {
      controllerRef,
      onStatusChange: (status: string) => report({ status }),
      onAssemblyModelsChange: (models: MechanicalModelSource[]) => reportLent({ models }),
      onContextChange: (context: string | null) => report({ context }),
      onReviewCountChange: (reviewCount: number) => report({ reviewCount }),
      onHistoryChange: (history: AssemblyDesigner['history']) => reportLent({ history }),
      onViewChange: (shown: EnclosureView) => {
        report({ view: shown })
        // Nobody has asked for one yet, so it is the case that was saved.
        if (!withCase && !hasGone && shown.preview !== 'none') openDesign()
      },
      onConnectionsChange: (open: boolean) => {
        const tab = open ? 'connections' : 'assembly'
        if (tab !== state().tab) go({ tab }) // it also tells where nobody has gone
      },
    },
    saveDraft: () => controllerRef.current?.saveDraft(),
    openAssembly: () => go(homeOf(state())),
    openConnections: () => {
      go({ ...AT_DESIGN, tab: 'connections' })
      controllerRef.current?.openConnections()
    },
    openEnclosure,
    /** All at once, where that is possible. */
    showBoards: () => {
      if (!controllerRef.current?.showBoards()) openEnclosure()
    },
    openReview: () => openReport('review', 'openReview'),
    openExport: () => openReport('export', 'openExport'),
    /** Hands the selected import to the designer, who fits the boards into it. */
    openAsEnclosure: () =>
      void session.perform('Opening enclosure fit…', async () => {
        const current = currentModel(state())
        if (!controllerRef.current || !current) throw new Error(DESIGNER_LOADING)
        const { item, stl } = importedCase(session, current.id)
        await controllerRef.current.useImportedCase(item, stl)
        if (!session.signal.aborted) go({ tab: 'assembly', panel: 'design', selected: null })
      }),
    /** Back from the connections to the case that is being designed, if there is one. */
    openCanvasAssembly: () => {
      const { designer } = state()
      if (!designer || (!designer.view.saved && designer.view.preview === 'none')) return go(homeOf(state()))
      openDesign()
    },
  }

  function openEnclosure(): void {
    go(AT_DESIGN)
    controllerRef.current?.openGenerator()
  }

  function openDesign(): void {
    go({ tab: 'assembly', panel: 'design' })
    controllerRef.current?.openAssembly()
  }

  function retryBoardModels(): void {
    void session.refreshBoard().then((hasChanged) => hasChanged || state().boardModels.retry())
  }
}

const NO_HISTORY = { canUndo: false, canRedo: false }

const SILENT: Omit<DesignerReports, 'lent'> = {
  status: 'Loading enclosure…',
  context: null,
  reviewCount: 0,
  view: { panel: 'generator', preview: 'none', busy: false, saved: false },
}
