/*
 * Mounts an updater for the active project's single board, or one for each available board of an
 * assembly that lies inside the project. Without an updater screen, a project or readable sources
 * it renders nothing.
 */
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { memberBoard } from '../../../data/inspections/assembly.ts'
import { BOARD_SCREENS } from '../../state/board-views.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Has the previews of the open project's boards made before a view asks for them. */
export function AutomaticProjectPreviews() {
  const projectId = useUiStore((state) => state.activeProjectId)
  const { data, isError } = useBoardSources(projectId)
  const Updates = BOARD_SCREENS.previewUpdates
  if (!Updates || !projectId || !data || isError) return null
  if (data.mode === 'single') return <Updates key={projectId} board={rootBoard(projectId)} />

  // Boards of an assembly are identified by source and manifest digest. With the digest in the
  // key, a changed manifest mounts fresh updaters.
  const { manifestSha256, sources } = data
  if (!manifestSha256) return null
  return sources.map(
    ({ source, status }) =>
      status === 'available' &&
      source.location === 'project' && (
        <Updates
          key={`${projectId}/${source.id}/${manifestSha256}`}
          board={memberBoard(data, { sourceId: source.id, manifestSha256 })}
        />
      ),
  )
}
