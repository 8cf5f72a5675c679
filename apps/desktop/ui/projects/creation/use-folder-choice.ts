import { useState } from 'react'
import { isLoopback } from '@orvenix/common/loopback'
import { useCore } from '../../../data/connection/provider.tsx'

/** The folder in which a project is to be made; null is the usual one. */
export function useFolderChoice() {
  const { baseUrl, host } = useCore()
  const [folder, setFolder] = useState<string | null>(null)
  const isThisComputer = isLoopback(baseUrl)
  const { pickDirectory } = host
  return {
    folder,
    isThisComputer,
    /** Absent where the folders that could be shown are not those of the core service. */
    choose:
      isThisComputer && pickDirectory
        ? async () => {
            const chosen = await pickDirectory()
            if (chosen !== null) setFolder(chosen)
          }
        : undefined,
    chooseUsual: () => setFolder(null),
  }
}
