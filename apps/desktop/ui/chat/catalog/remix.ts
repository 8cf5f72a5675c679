/*
 * Clones a catalog project and then arranges the workspace around the result. `remix` either asks
 * to close the project that is open or sends the request; a finished clone goes through
 * `onSuccess` to `openRemix`, which shows the board or, without one, the files and a top-level
 * readme.
 */
import type { OpenSourceRemixResult } from '@orvenix/model/catalog'
import type { FileEntry } from '@orvenix/model/projects'
import { useRemixOpenSource } from '../../../data/accessors/catalog.ts'
import { openProject } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Copies a catalog project into one of the user's own, and opens that for whoever has waited. */
export function useRemix(id: string) {
  const { mutate, isPending, error, variables } = useRemixOpenSource()

  const remix = () => {
    if (isPending) return
    const { activeProjectId, requestProjectClose } = useUiStore.getState()
    if (activeProjectId) {
      requestProjectClose(true)
      return
    }
    mutate(id, {
      // Never called once the page is gone.
      onSuccess: (result) => {
        // Read again here, since the user may have moved on during the clone.
        const now = useUiStore.getState()
        if (now.activeOpenSourceId === id && !now.activeProjectId) openRemix(result)
      },
    })
  }
  // `variables` is the id last sent, so a failure of another catalog project isn't shown on this
  // page.
  return { remix, isPending, error: variables === id ? error : null }
}

function openRemix({ project, pcbPath }: OpenSourceRemixResult): void {
  if (!openProject(project.id)) return
  const ui = useUiStore.getState()
  ui.setActiveThread(null)
  ui.setSidebarListTab('projects')
  ui.setBoardTab(pcbPath ? 'pcb' : 'files')
  ui.setBoardOpen(true)
  ui.setAssistantOpen(false)
  const readme = pcbPath ? undefined : topLevelReadme(project.files)
  if (readme) ui.openProjectFile(readme)
}

/**
 * The pattern covers the whole path: `README.md` matches, `docs/readme.md` doesn't.
 */
export const topLevelReadme = (files: readonly Pick<FileEntry, 'path'>[]): string | undefined =>
  files.find(({ path }) => /^readme(\.[^./]+)?$/i.test(path))?.path
