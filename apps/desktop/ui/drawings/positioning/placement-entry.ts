import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** What the placement editor is to begin with. Without a source it is for the project's one board. */
export type PlacementEntry = { projectId: string; sourceId?: string | undefined } & (
  | { tool: 'resize' }
  /** The hash is that of the board in which the part was seen. */
  | { tool: 'compare'; ref: string; sourceSha256: string }
)

let waiting: PlacementEntry | null = null

/** Opens the placement editor, which takes the entry once it has loaded its board. */
export function openPlacementDraft(entry: PlacementEntry): void {
  if (!isActiveProject(entry.projectId)) return
  waiting = entry
  useUiStore.getState().setBoardTab('placement')
}

/** The entry that waits for this board, once. One for another board goes on waiting. */
export function takePlacementEntry(projectId?: string, sourceId?: string): PlacementEntry | null {
  if (waiting?.projectId !== projectId || waiting?.sourceId !== sourceId) return null
  const entry = waiting
  waiting = null
  return entry
}
