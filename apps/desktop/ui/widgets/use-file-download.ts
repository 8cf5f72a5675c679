import { useState } from 'react'
import { useProjectReader } from '../../data/accessors/projects.ts'
import { offerDownload } from '../kit/download.ts'
import { basename } from '../kit/file-kinds.ts'
import { isActiveProject } from '../state/navigation.ts'

/** Saves files of the project where the user's browser puts them, one at a time. */
export function useFileDownload(projectId: string) {
  const { readFileBlob } = useProjectReader()
  const [path, setPath] = useState<string | null>(null)
  const [failure, setFailure] = useState<{ path: string; message: string } | null>(null)

  async function download(wanted: string, name = basename(wanted) || 'project-file'): Promise<void> {
    if (path !== null || !isActiveProject(projectId)) return
    setPath(wanted)
    setFailure(null)
    try {
      const file = await readFileBlob(projectId, wanted)
      if (isActiveProject(projectId)) offerDownload(file, name)
    } catch {
      setFailure({ path: wanted, message: 'Could not download this file. Try again.' })
    } finally {
      setPath(null)
    }
  }

  return {
    /** The file that is on its way. */
    path,
    failure,
    /** For a file that is made anew. */
    forgetFailure: () => setFailure(null),
    download,
  }
}
