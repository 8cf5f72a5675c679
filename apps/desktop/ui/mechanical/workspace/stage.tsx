/*
 * Puts the 3D scene on the page and keeps it in step with the workspace's view store. The element
 * is mounted first, then the scene is made for it, and effects pass on selection, mode, explode,
 * translucency and models. Going the other way, project files are handed to the session and the
 * loading state of the board models is written back to the workspace. While the designer is in
 * front, the stage stays mounted but is inert, and the assistant gets no surface from here.
 */
import { PCB_PATH } from '@orvenix/model/project-files'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useProject } from '../../../data/accessors/projects.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { isDesignerBoard } from '../assembly/designer-boards.ts'
import { usePcbModels } from '../models/pcb-models.ts'
import type { MechanicalScene } from '../scene/mechanical-scene.ts'
import type { SceneMode } from '../scene/scene-types.ts'
import { assemblySurface } from './assistant.ts'
import { isDesigning, isEditable, isTransformable, panelsOver } from './mechanical-view.ts'
import { useScene, useStageInsets } from './use-scene.ts'
import type { Workspace } from './workspace.ts'

interface Props {
  workspace: Workspace
  /** The element in which the panels over the stage stand. */
  frame: HTMLElement | null
}

/** The assembly in 3D, as the workspace has it. The assistant is told of the same. */
export function Stage({ workspace, frame }: Props) {
  const { projectId, view } = workspace
  // State and not a ref, because setting it renders again, and that second render hands the
  // element to useScene. A ref would change unnoticed.
  const [stage, setStage] = useState<HTMLElement | null>(null)
  const scene = useScene(stage, workspace)
  const canvas = useUiStore((ui) => ui.canvasMode)
  const isCovered = useStore(view, isDesigning)
  // A covered stage passes null in place of the scene, so the insets are not applied to it
  // meanwhile. The shallow comparison keeps a new object with equal fields from causing a render.
  useStageInsets(isCovered ? null : scene, frame, useStore(view, useShallow(panelsOver)), canvas)
  useSight(scene, workspace)
  useModels(scene, workspace)
  useAssistantSurface(
    useStore(
      view,
      useShallow((shown) => (isDesigning(shown) ? null : assemblySurface(projectId, shown))),
    ),
  )
  return <div ref={setStage} className="zq-mechanical-stage" inert={isCovered} />
}

/** What is selected there, what the pointer does, and how the models are looked at. */
function useSight(scene: MechanicalScene | null, { view }: Workspace): void {
  const selected = useStore(view, (shown) => shown.selected)
  const explode = useStore(view, (shown) => shown.explode)
  const ghost = useStore(view, (shown) => shown.ghost)
  // The scene may get another mode than the store holds. With 'translate' stored and a selection
  // that may not be transformed, it gets 'orbit'; once it may be, 'translate' applies again
  // without a click.
  const mode = useStore(view, (shown): SceneMode =>
    isEditable(shown) && (shown.mode === 'measure' || isTransformable(shown)) ? shown.mode : 'orbit',
  )
  // Depends on the scene too, as do the effects below, so a scene that arrives later is given the
  // current values.
  useEffect(() => {
    scene?.setPlanarPlacement(selected !== null && isDesignerBoard(selected))
    scene?.select(selected)
  }, [scene, selected])
  useEffect(() => scene?.setMode(mode), [scene, mode])
  useEffect(() => scene?.setExplode(explode), [scene, explode])
  useEffect(() => scene?.setTranslucent(ghost), [scene, ghost])
}

/** The models themselves, which follow the project's files. A detailed one of the board is only loaded while it is seen. */
function useModels(scene: MechanicalScene | null, { projectId, session, setBoardModels, view }: Workspace): void {
  // The selector builds a new object on each call. Without the shallow comparison each of them
  // would count as a change.
  const { items, status, loaded, hiddenBoards } = useStore(
    view,
    useShallow(({ assembly }) => ({
      items: assembly.items,
      status: assembly.status,
      loaded: assembly.loaded,
      hiddenBoards: assembly.hiddenBoards,
    })),
  )
  const designer = useStore(view, (shown) => shown.designer?.lent ?? null)
  const isSeen = !useStore(view, isDesigning)
  const files = useProject(projectId).data?.files
  // Waits for both the assembly and the file list; until then there is nothing to compare.
  useEffect(() => void (loaded && files && session.follow(files)), [session, loaded, files])

  const pcbRevision = status.board?.pcbRevision
  // No revision means an empty list, so no detailed model is asked for.
  const boards = pcbRevision ? [{ path: PCB_PATH, pcbRevision }] : []
  const { models, loading, error, retry } = usePcbModels(projectId, boards, isSeen)
  // The parts panel reads this back from the store to show progress and to offer a retry.
  useEffect(() => setBoardModels({ models, loading, error, retry }), [setBoardModels, models, loading, error, retry])
  const boardModel = models[PCB_PATH]

  useEffect(() => {
    if (!loaded) {
      void scene?.setModels([], false)
      return undefined
    }
    // Each run has its own controller, and the cleanup aborts it before the next run starts. This
    // tells a slow load that newer inputs have replaced it.
    const stopping = new AbortController()
    void session.showModels(scene, { items, status, boardModel, designer, hiddenBoards }, stopping.signal)
    return () => stopping.abort()
  }, [session, scene, loaded, items, status, boardModel, designer, hiddenBoards])
}
