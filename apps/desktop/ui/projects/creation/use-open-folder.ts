import { isLoopback } from '@orvenix/common/loopback'
import { useProjectMaker } from '../../../data/accessors/project-creation.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { openProject } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useTask } from './use-task.ts'

/** Opens a project, or a design in KiCad, where it lies. */
export function useOpenFolder() {
  const { baseUrl, host } = useCore()
  const { openFolder } = useProjectMaker()
  const { running, error, run } = useTask()
  const { pickDirectory } = host
  return {
    /** Absent where the folders that could be shown are not those of the core service. */
    choose:
      isLoopback(baseUrl) && pickDirectory
        ? () =>
            void run('folder', async () => {
              const folder = await pickDirectory()
              if (folder === null) return
              const { id } = await openFolder(folder)
              if (openProject(id)) useUiStore.getState().setBoardOpen(true)
            })
        : undefined,
    isRunning: running !== null,
    error,
  }
}
