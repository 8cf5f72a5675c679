import type { QueryClient } from '@tanstack/react-query'
import type { CoreClient } from './client.ts'
import { livePreviewKey } from './query-keys.ts'

export type PreviewKind = 'model' | 'pcb' | 'schematic' | 'layers'

/** The project, the core service's base URL, and the board: its directory, its source ("root") and manifest hash (""). */
export type PreviewScope = readonly [
  projectId: string,
  baseUrl: string,
  directory: string,
  sourceId: string,
  manifestSha256: string,
]

/** What is written last when a preview has been made, and drawings: one that somebody else has changed is made again. */
const artifactKinds: Record<string, PreviewKind> = {
  'pcb.svg': 'pcb',
  'board.glb.revision.json': 'model',
  'pcb.svg.revision.json': 'pcb',
  'schematic.revision.json': 'schematic',
  'board-layers.json': 'layers',
}

const PREVIEW_PATH = /^(?:(.*)\/)?renders\/((?:schematic\/)?[^/]+)$/

/** Making a preview runs board tools and takes long: whatever happens, a fetch under way is never started again. */
const KEEP_RUNNING = { cancelRefetch: false }

/** The preview lies in the output trash. It isn't made again behind the user's back. */
export class PreviewInTrashError extends Error {
  override readonly name = 'PreviewInTrashError'
}

/** Shows the previews whose files are among the changed paths. */
export function refreshPreviewArtifacts(cache: QueryClient, projectId: string, paths: readonly string[]): void {
  const changed = new Set<string>()
  for (const path of paths) {
    const [, directory = '', name = ''] = PREVIEW_PATH.exec(path.replaceAll('\\', '/')) ?? []
    const kind = name.startsWith('schematic/') ? 'schematic' : artifactKinds[name]
    if (kind) changed.add(`${kind} ${directory || '.'}`)
  }
  if (changed.size === 0) return
  void cache.invalidateQueries(
    {
      queryKey: livePreviewKey(projectId),
      predicate: ({ queryKey: [, , , directory, , , kind] }) => changed.has(`${String(kind)} ${String(directory)}`),
    },
    KEEP_RUNNING,
  )
}

/** A preview's file has appeared: one that failed may try again. Or it has gone: what is shown of it is out of date. */
export function refreshPreviewPresence(cache: QueryClient, scope: PreviewScope, kind: PreviewKind, present: boolean) {
  const [projectId, ...board] = scope
  void cache.invalidateQueries(
    {
      queryKey: [...livePreviewKey(projectId), ...board, kind],
      predicate: ({ state }) => (present ? state.status === 'error' : state.data !== undefined),
    },
    KEEP_RUNNING,
  )
}

const EARLIER_REVISIONS = 3

/**
 * Lets go of all but the last earlier revisions of a preview. An agent may save a board a hundred times in a few minutes,
 * and each drawing or model of a large one takes megabytes.
 */
export function forgetEarlierPreviews(cache: QueryClient, [projectId, ...board]: PreviewScope, kind: PreviewKind) {
  const queries = cache.getQueryCache()
  const earlier = queries.findAll({ queryKey: [...livePreviewKey(projectId), ...board, kind], type: 'inactive' })
  const byAge = earlier.toSorted((a, b) => b.state.dataUpdatedAt - a.state.dataUpdatedAt)
  for (const query of byAge.slice(EARLIER_REVISIONS)) queries.remove(query)
}

/** Fails when this preview, which isn't there, lies in the output trash. */
export async function respectPreviewTrash(
  client: Pick<CoreClient, 'listOutputTrash'>,
  projectId: string,
  path: string,
): Promise<void> {
  const { files } = await client.listOutputTrash(projectId)
  if (files.some((file) => file.path === path)) {
    throw new PreviewInTrashError(`${previewLabel(path)} is in Trash. Restore it from Outputs.`)
  }
}

function previewLabel(path: string): string {
  if (path.endsWith('.glb')) return '3D model'
  return path.endsWith('pcb.svg') ? 'PCB drawing' : 'Schematic drawing'
}
