import type { ProjectSummary } from '@orvenix/model/projects'
import { useState } from 'react'
import { useAccountScope } from '../../data/accessors/account-scope.ts'
import { useImportTeamBoard } from '../../data/accessors/team-projects.ts'
import { openProject } from '../state/opening.ts'
import { useUiStore } from '../state/ui-store.ts'

/** Takes shared boards as projects of their own. While another project is open, the user is asked about the copy first. */
export function useTeamImport(onOpened: () => void) {
  const importBoard = useImportTeamBoard()
  const isCurrent = useAccountScope()
  const [importedId, setImportedId] = useState<string | null>(null)
  const [error, setError] = useState<unknown>(null)
  const [copy, setCopy] = useState<ProjectSummary | null>(null)

  async function importAndOpen(projectId: string, boardId: string): Promise<void> {
    setImportedId(boardId)
    setError(null)
    try {
      const imported = await importBoard(projectId, boardId)
      if (!isCurrent()) return
      const { activeProjectId, setBoardOpen } = useUiStore.getState()
      if (activeProjectId && activeProjectId !== imported.id) {
        setCopy(imported)
      } else if (openProject(imported.id)) {
        setBoardOpen(true)
        onOpened()
      }
    } catch (reason) {
      if (isCurrent()) setError(reason)
    } finally {
      setImportedId(null)
    }
  }

  return {
    /** The board that is on its way. */
    importedId,
    error,
    clearError: () => setError(null),
    /** The copy about which the user is to be asked. */
    copy,
    dropCopy: () => setCopy(null),
    importAndOpen: (projectId: string, boardId: string) => void importAndOpen(projectId, boardId),
  }
}
