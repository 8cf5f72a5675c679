/*
 * Lets the user download chosen outputs of a project. The hook reads the whole selection first,
 * then `save` turns the entries into one blob and offers it. A failure in either step ends up in
 * `tell`, and `busy` keeps a second download from starting meanwhile.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ZipEntry } from '@orvenix/common/zip'
import { useState } from 'react'
import { useProjectReader } from '../../../data/accessors/projects.ts'
import { offerDownload } from '../../kit/download.ts'
import { basename } from '../../kit/file-kinds.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { readOutputSelection } from '../saved/download-selection.ts'
import type { SavedOutput } from '../saved/saved-outputs.ts'
import { zipped } from '../saved/zipped.ts'

/** Saves outputs on the user's computer: one as itself, several in a ZIP. `tell` gets what went wrong, null at a new try. */
export function useDownload(projectId: string, tell: (error: string | null) => void) {
  const reader = useProjectReader()
  const [busy, setBusy] = useState(false)

  const download = async (files: readonly SavedOutput[]) => {
    if (busy || files.length === 0) return
    setBusy(true)
    tell(null)
    try {
      const entries = await readOutputSelection(reader, projectId, files)
      // Reading takes time. If the user has gone to another project by then, the entries are
      // dropped without a message.
      if (isActiveProject(projectId)) await save(entries)
    } catch (reason) {
      tell(`Could not download the selection. ${messageOf(reason) || 'Try again.'}`)
    }
    // The catch does not rethrow, so success, failure and a dropped download all get here and free
    // the button again.
    setBusy(false)
  }
  return { busy, download }
}

async function save(entries: ZipEntry[]): Promise<void> {
  const [first] = entries
  if (first && entries.length === 1) {
    const data = first.data as Uint8Array<ArrayBuffer>
    offerDownload(new Blob([data], { type: 'application/octet-stream' }), basename(first.name))
  } else offerDownload(await zipped(entries), 'Tallvine-outputs.zip')
}
