import { basename } from '../../kit/file-kinds.ts'
import { attachToMessage } from '../../state/add-to-draft.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { mimeFromPath } from './attachment-types.ts'

/** Puts a picture of the project beside the user's next message, which is where they go on. */
export function attachPicture(projectId: string, path: string): void {
  if (!isActiveProject(projectId)) return
  attachToMessage(projectId, { path, mime: mimeFromPath(path), label: basename(path) })
  useUiStore.getState().focusComposer()
}
