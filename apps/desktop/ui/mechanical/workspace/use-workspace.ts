import { type ComponentType, useEffect, useState } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import type { EnclosureDesignerProps } from '../../enclosure/embed/designer.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { MechanicalItem } from '../assembly/assembly-items.ts'
import { reviewWarnings } from '../assembly/case-status.ts'
import { isDesignerBoard } from '../assembly/designer-boards.ts'
import { importedCase } from '../assembly/import-model.ts'
import { useAssembly } from '../assembly/use-assembly.ts'
import type { SceneMode } from '../scene/scene-types.ts'
import { generateDetailedBoard } from './case-actions.ts'
import { rememberedPanel, rememberPanel } from './panel-memory.ts'
import { useDesigner } from './use-designer.ts'
import { useModelSize, useScene, useStageInsets } from './use-scene.ts'
import { AT_ASSEMBLY, AT_CASE, AT_DESIGN, shownPanels, type WorkspaceState } from './workspace-state.ts'

const IN_PLACE = { position: [0, 0, 0], rotation: [0, 0, 0], scale: 1 } satisfies Partial<MechanicalItem>

const DESIGNER_LOADING = 'The enclosure workspace is still loading. Try again in a moment.'

interface Options {
  projectId: string
  Designer: ComponentType<EnclosureDesignerProps> | undefined
}

export type Workspace = ReturnType<typeof useWorkspace>

/** All that the parts of the mechanical workspace show and do. */
export function useWorkspace({ projectId, Designer }: Options) {
  const { baseUrl } = useCore()
  const canvas = useUiStore((ui) => ui.canvasMode)
  const title = useProject(projectId).data?.name ?? 'Project'
  const [state, setState] = useState<WorkspaceState>(() =>
    Designer && rememberedPanel(baseUrl, projectId) === 'design' ? AT_DESIGN : AT_ASSEMBLY,
  )
  const go = (change: Partial<WorkspaceState>) => setState((before) => ({ ...before, ...change }))
  const { tab, panel, selected, mode, report } = state
  useEffect(() => rememberPanel(baseUrl, projectId, panel), [baseUrl, projectId, panel])

  const [stage, setStage] = useState<HTMLElement | null>(null)
  const [frame, setFrame] = useState<HTMLElement | null>(null)
  const [explode, setExplode] = useState(0)
  const [ghost, setGhost] = useState(false)
  const [advancedOpen, setAdvancedOpen] = useState(false)
  const designer = useDesigner(Designer, (open) => go({ tab: open ? 'connections' : 'assembly' }))
  const isDesigning = panel === 'design'

  const { scene, readings } = useScene(stage, {
    select: (id) => selectModel(id),
    transform: (id, position, rotation) => assembly.patch(id, { position, rotation }),
    error: (message) => assembly.showError(message),
  })
  const assembly = useAssembly({ projectId, scene, active: !isDesigning, designer: designer?.lent ?? null })
  const { assemblyItems, items, status, loaded, busy, saveState, sources, modelRevision } = assembly

  // A closed case hides the board: its parts and the tools that open it are more use then than ways to add one.
  const home = items.some(({ kind }) => kind === 'base' || kind === 'lid') ? AT_CASE : AT_ASSEMBLY
  const [hasOpened, setOpened] = useState(false)
  if (loaded && !hasOpened) {
    setOpened(true)
    if (state === AT_ASSEMBLY) setState(home)
  }

  const current = assemblyItems.find(({ id }) => id === selected)
  const isTransformable = current?.transformable !== false
  const editable = loaded && !busy && explode === 0
  const shown = shownPanels(state, current)
  const warnings = reviewWarnings(status)
  /** The designer answers for fit and files once it has boards of its own, or is on show. */
  const answering = designer && (isDesigning || designer.models.length > 0) ? designer : null

  useEffect(() => {
    scene?.setPlanarPlacement(selected !== null && isDesignerBoard(selected))
    scene?.select(selected)
  }, [scene, selected])
  const sceneMode: SceneMode = editable && (mode === 'measure' || isTransformable) ? mode : 'orbit'
  useEffect(() => scene?.setMode(sceneMode), [scene, sceneMode])
  useEffect(() => scene?.setExplode(explode), [scene, explode])
  useEffect(() => scene?.setTranslucent(ghost), [scene, ghost])

  useStageInsets(isDesigning ? null : scene, frame, shown, canvas)

  const dimensions = useModelSize(scene, selected, modelRevision)

  /** What is selected takes the place of the review and of the files. */
  const selectModel = (id: string | null) => go(id === null ? { selected: id } : { selected: id, report: null })

  return {
    projectId,
    title,
    canvas,
    tab,
    panel,
    mode,
    report,
    go,
    selectModel,
    /** Switches a tool on, or off again. */
    toggleMode: (tool: SceneMode) => go({ mode: mode === tool ? 'orbit' : tool }),
    closeSelection: () => go({ selected: null, mode: 'orbit' }),

    setStage,
    /** For the element in which the panels over the stage stand. */
    setFrame,
    scene,
    readings,
    explode,
    setExplode,
    ghost,
    setGhost,
    advancedOpen,
    setAdvancedOpen,

    assembly,
    /** The model that is selected. */
    current,
    isTransformable,
    editable,
    dimensions,
    shown,
    hasLid: sources.some(({ item }) => item.kind === 'lid'),
    warnings,
    reviewCount: designer?.reviewCount || warnings.length,
    breadcrumb: isDesigning ? designer?.context : current?.name,
    /** How the project stands, in words. */
    projectSaveState:
      busy || (!['Saving…', 'Save failed'].includes(saveState) && answering ? answering.status : saveState),

    saveAgain: () => {
      assembly.clearError()
      void assembly.save()
    },
    /** For an assembly that couldn't be read. */
    openAgain: () => {
      assembly.clearError()
      void assembly.session.open()
    },
    resetTransform: () => current && assembly.patch(current.id, IN_PLACE),
    removeSelected: () => {
      assembly.commit(items.filter(({ id }) => id !== selected))
      go({ selected: null })
    },
    /** Has the model of the project's board made anew, and brings it back where it was removed. */
    refreshBoardModel: () => {
      if (!status.board?.pcbRevision) return void generateDetailedBoard(assembly.session)
      if (assembly.lacksBoard) assembly.session.addBoard()
      assembly.boardModels.retry()
    },

    designer,
    isDesigning,
    openAssembly: () => go(home),
    openConnections: () => {
      go({ ...AT_DESIGN, tab: 'connections' })
      designer?.controllerRef.current?.openConnections()
    },
    openEnclosure: () => {
      go(AT_DESIGN)
      designer?.controllerRef.current?.openGenerator()
    },
    openReview: () => openReport('review', 'openReview'),
    openExport: () => openReport('export', 'openExport'),
    /** Hands the selected import to the designer, who fits the boards into it. */
    openAsEnclosure: () =>
      void assembly.perform('Opening enclosure fit…', async () => {
        const controller = designer?.controllerRef.current
        if (!controller || !current) throw new Error(DESIGNER_LOADING)
        const { item, stl } = importedCase(assembly.session, current.id)
        await controller.useImportedCase(item, stl)
        if (!assembly.session.signal.aborted) go({ tab: 'assembly', panel: 'design', selected: null })
      }),
    /** Back from the connections to the case that is being designed, if there is one. */
    openCanvasAssembly: () => {
      if (!designer || (!designer.view.saved && designer.view.preview === 'none')) return go(home)
      go({ tab: 'assembly', panel: 'design' })
      designer.controllerRef.current?.openAssembly()
    },
  }

  function openReport(name: 'review' | 'export', ofDesigner: 'openReview' | 'openExport'): void {
    if (!answering) return go({ report: name, selected: null })
    go({ panel: 'design' })
    answering.controllerRef.current?.[ofDesigner]()
  }
}
