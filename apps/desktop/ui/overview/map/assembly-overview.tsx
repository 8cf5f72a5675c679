/*
 * Shows a project with several boards as a map or as one opened board, or an error when its
 * declaration contradicts itself. AssemblyOverview builds the scene and mounts Boards only if that
 * succeeds. Boards owns the camera and the selection, so both outlast a visit to a board. Which
 * board is open is read from the UI store and checked against the current data.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useMemo, useState } from 'react'
import { useBoardSourcesChange } from '../../../data/accessors/projects.ts'
import {
  type AssemblyScene,
  assemblyScene,
  renewedAssemblySelection,
  restoreAssemblySelection,
} from '../../../data/inspections/assembly.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { AssemblyBoardDetail, type OpenedBoard } from '../member/assembly-board-detail.tsx'
import { AssemblyMap, type AssemblyProps } from './assembly-map.tsx'
import { MapCamera } from './map-camera.ts'
import type { MapSelection } from './map-selection.ts'

/** The overview of a project with several boards. */
export function AssemblyOverview(props: AssemblyProps) {
  const { data, onRetry } = props
  const scene = useMemo(() => declaredScene(data), [data])
  return scene ? (
    <Boards {...props} scene={scene} />
  ) : (
    <LoadError title="The declared boards and connections don’t belong together" onRetry={onRetry} />
  )
}

/** Null when the declaration contradicts itself: the core service may be another version. */
function declaredScene(boards: ProjectBoardSources): AssemblyScene | null {
  try {
    return assemblyScene(boards)
  } catch {
    return null
  }
}

function Boards(props: AssemblyProps & { scene: AssemblyScene }) {
  const { projectId, data, checking, failed, boardPicker = false } = props
  // The initializer runs once, so new data doesn't replace the camera and the user's view of the
  // map is kept.
  const [camera] = useState(() => new MapCamera(props.scene.bounds))
  const [selection, setSelection] = useState<MapSelection | null>(null)
  useBoardSourcesChange(projectId, (now, before) =>
    setSelection((selected) => {
      // A selection that can't be renewed is left as it was, and so is one that isn't a board.
      const board = selected?.kind === 'board' && renewedAssemblySelection(before, now, selected.board)
      return board ? { kind: 'board', board } : selected
    }),
  )
  const saved = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const chosen = useMemo(() => (boardPicker ? openedBoard(data, saved) : null), [boardPicker, data, saved])
  const [opened, setOpened] = useState(chosen)
  // One that is declared otherwise stays on the screen, and says so.
  const isStillChosen =
    boardPicker && opened?.selection.projectId === projectId && opened.selection.instanceId === saved?.instanceId
  const board = chosen ?? (isStillChosen ? opened : null)
  // Setting state while rendering makes React render again at once. It settles because chosen is
  // memoized: the next pass finds the same object in opened.
  if (board !== opened) setOpened(board)
  if (!board) return <AssemblyMap {...props} camera={camera} selection={selection} onSelect={setSelection} />
  const goBack = () => {
    useUiStore.getState().setAssemblyBoard(null)
    const card = `[data-assembly-node="${board.selection.instanceId}"]`
    // The map is mounted only after the store has changed, so its card can't take the focus before
    // the next frame. If the board is no longer declared, no card matches and nothing happens.
    requestAnimationFrame(() => document.querySelector<SVGGElement>(card)?.focus({ preventScroll: true }))
  }
  return <AssemblyBoardDetail {...{ projectId, checking, failed }} detail={board} current={data} onBack={goBack} />
}

/** The board that the user has chosen last, if its files are in the project. */
function openedBoard(boards: ProjectBoardSources, saved: unknown): OpenedBoard | null {
  const selection = restoreAssemblySelection(boards, saved)
  const instance = boards.assembly?.instances.find(({ id }) => id === selection?.instanceId)
  const row = boards.sources.find(({ source }) => source.id === selection?.sourceId)
  // A missing row fails the comparison with 'project' too, so this also covers a source that is no
  // longer listed.
  if (!selection || !instance || row?.source.location !== 'project') return null
  return {
    selection,
    directory: row.source.directory,
    previewPath: row.previewPath ?? null,
    instanceName: instance.name,
    sourceName: row.source.name,
  }
}
