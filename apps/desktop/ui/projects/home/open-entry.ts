import { draftConversation } from '../../../data/accessors/project-threads.ts'
import { openProject } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { WorkspaceEntry } from './workspace-entries.ts'

/** Opens a project with its board, an idea with its conversation. */
export function openEntry({ project, threads }: WorkspaceEntry): void {
  if (!openProject(project.id)) return
  const { setBoardOpen, setActiveThread } = useUiStore.getState()
  setBoardOpen(true)
  if (project.isDraft) setActiveThread(draftConversation(project.id, threads)?.id ?? null)
}
