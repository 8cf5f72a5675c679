import type { BoardSourceSelection, InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { useEffect, useId, useState } from 'react'
import { type BoardRef, rootBoard } from '../../data/connection/board-ref.ts'
import {
  availableSource,
  captureAssemblySourceSelection,
  memberBoard,
  renewedAssemblySelection,
  restoreAssemblySelection,
} from '../../data/inspections/assembly.ts'
import { certain } from '../../data/accessors/certain.ts'
import { useBoardSources, useBoardSourcesChange } from '../../data/accessors/projects.ts'
import { useUiStore } from './ui-store.ts'

/** For what began in a project and ends later: the user may have closed it meanwhile. */
export const isActiveProject = (projectId: string | null | undefined): boolean =>
  useUiStore.getState().activeProjectId === projectId

/** Whether the open project has several boards. */
export const useIsAssembly = (): boolean =>
  useBoardSources(useUiStore((state) => state.activeProjectId)).data?.mode === 'assembly'

/**
 * Whoever works on a board of several goes on with it when the assembly is declared anew, such as when an agent adds a board.
 * To choose it again is asked of them only once it is another one.
 */
export function useKeptBoardChoice(): void {
  const activeProjectId = useUiStore((state) => state.activeProjectId)
  useBoardSourcesChange(activeProjectId, (now, before) => {
    const { assemblyBoardByProject, setAssemblyBoard } = useUiStore.getState()
    const chosen = assemblyBoardByProject[now.projectId]
    if (!chosen || now.manifestSha256 === before.manifestSha256) return
    const renewed = renewedAssemblySelection(before, now, chosen)
    if (renewed) setAssemblyBoard(renewed)
  })
}

/** Keeps the project open while the calling screen has an unfinished edit. The message says which; none means no edit. */
export function useProjectExitGuard(projectId: string | null | undefined, message: string | null | undefined): void {
  const key = useId()
  useEffect(() => {
    if (!projectId || !message) return
    const { setProjectExitBlock } = useUiStore.getState()
    setProjectExitBlock(key, { projectId, message })
    return () => setProjectExitBlock(key, null)
  }, [key, projectId, message])
}

/** The board whose outputs a screen shows. */
export interface OutputSource {
  sources: ReturnType<typeof useBoardSources>
  data?: ProjectBoardSources
  /** Whether the project has several boards. */
  assembly: boolean
  /** These two only in an assembly. */
  sourceId?: string
  row?: InspectedBoardSource
  board: BoardRef
  /** Whether the board can be read, as far as is known. */
  usable: boolean
  /** Whether outputs can be read or made now: that is certain. */
  ready: boolean
  choose: (sourceId: string) => void
}

/**
 * The board that was chosen for the project last. From then on the screen stays with it: when another board takes its place in
 * the assembly, the user has to choose again before anything is made from it.
 */
export function useOutputSource(projectId: string | null): OutputSource {
  const sources = useBoardSources(projectId)
  const { data } = sources
  const saved = useUiStore((state) => (projectId ? state.assemblyBoardByProject[projectId] : undefined))
  const [request, setRequest] = useState<{ projectId: string | null; board: BoardSourceSelection } | null>(null)

  const requested = request?.projectId === projectId ? request.board : null
  const assembly = data?.mode === 'assembly'
  const restored = assembly ? restoreAssemblySelection(data, saved) : null
  const firstAvailable = assembly ? data.sources.find(({ status }) => status === 'available') : undefined
  const chosen = requested && requested.sourceId !== restored?.sourceId ? requested : restored
  const sourceId = chosen?.sourceId ?? firstAvailable?.source.id
  const row = assembly ? data.sources.find(({ source }) => source.id === sourceId) : undefined
  const manifestSha256 = chosen?.manifestSha256 ?? data?.manifestSha256
  const selection =
    assembly && data.manifestSha256 && sourceId && manifestSha256 ? { sourceId, manifestSha256 } : undefined
  if (selection && selection.manifestSha256 !== requested?.manifestSha256) setRequest({ projectId, board: selection })

  const usable =
    data?.mode === 'single' ||
    (selection !== undefined &&
      selection.manifestSha256 === data?.manifestSha256 &&
      availableSource(data, selection.sourceId)?.pcbSha256 !== undefined)

  return {
    sources,
    data,
    assembly,
    sourceId,
    row,
    board: data && selection ? memberBoard(data, selection) : rootBoard(projectId ?? ''),
    usable,
    ready: certain(sources) !== undefined && usable,
    choose: (id) => {
      if (!data?.manifestSha256 || !isActiveProject(projectId)) return
      setRequest({ projectId, board: { sourceId: id, manifestSha256: data.manifestSha256 } })
      const selection = captureAssemblySourceSelection(data, id, saved)
      if (selection) useUiStore.getState().setAssemblyBoard(selection)
    },
  }
}
