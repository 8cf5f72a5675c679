import { PCB_PATH } from '@orvenix/model/project-files'
import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useMechanicalCore } from '../../../data/accessors/mechanical.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { usePcbModels } from '../models/pcb-models.ts'
import { type AssemblyScene, createAssemblySession } from './assembly-session.ts'
import { missingBoard, missingCase } from './default-items.ts'
import { type AssemblyDesigner, assemblyItems } from './designer-boards.ts'

interface Options {
  projectId: string
  /** Null until there is one, or when it can't be started. */
  scene: AssemblyScene | null
  /** Whether the assembly is on show: the detailed model of its board is only loaded then. */
  active: boolean
  /** The same object as long as nothing in it has changed. */
  designer?: AssemblyDesigner | null
}

/**
 * The mechanical assembly of a project: opened with the screen, saved with each edit, drawn in the scene. `session` is what
 * the actions on imports work with. Another one begins whenever the assembly is read anew: then nothing is selected any more.
 */
export function useAssembly({ projectId, scene, active, designer = null }: Options) {
  const core = useMechanicalCore()
  const canvasMode = useUiStore((ui) => ui.canvasMode)
  const withCase = !canvasMode || designer === null // there the designer knows about the case
  const session = useMemo(() => createAssemblySession({ core, projectId, withCase }), [core, projectId, withCase])
  useEffect(() => {
    void session.open()
    return session.close
  }, [session])
  useLayoutEffect(() => session.connect({ scene, designer }), [session, scene, designer])
  const files = useProject(projectId).data?.files

  const state = useStore(session.view)
  const { items, status, loaded, hiddenBoards, historyScope } = state
  useEffect(() => void (loaded && files && session.follow(files)), [session, loaded, files])
  const pcbRevision = status.board?.pcbRevision
  const boardModels = usePcbModels(projectId, pcbRevision ? [{ path: PCB_PATH, pcbRevision }] : [], active)
  const boardModel = boardModels.models[PCB_PATH]

  useEffect(() => {
    if (!loaded) {
      void scene?.setModels([], false)
      return undefined
    }
    const stopping = new AbortController()
    void session.showModels(scene, { items, status, boardModel, designer, hiddenBoards }, stopping.signal)
    return () => stopping.abort()
  }, [session, scene, loaded, items, status, boardModel, designer, hiddenBoards])

  /** A board that was saved meanwhile has another revision: asked for under the old one, its model would be refused. */
  const retry = () => void session.refreshBoard().then((hasChanged) => hasChanged || boardModels.retry())
  const history = historyScope === 'enclosure' && designer ? designer.history : state
  const { save, commit, patch, undo, align, perform, confirmScale, showError } = session
  return {
    ...state,
    canUndo: history.canUndo,
    canRedo: history.canRedo,
    assemblyItems: useMemo(() => assemblyItems(items, designer, hiddenBoards), [items, designer, hiddenBoards]),
    boardModels: { ...boardModels, retry },
    /** The project has a board that isn't part of the assembly. */
    lacksBoard: loaded && missingBoard(items, status).length > 0,
    /** There is a generated case that isn't part of the assembly. */
    lacksCase: loaded && missingCase(items, status).length > 0,
    session,
    save,
    commit,
    patch,
    undo,
    align,
    perform,
    confirmScale,
    showError,
    clearError: () => showError(null),
  }
}
