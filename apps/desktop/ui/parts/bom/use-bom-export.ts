/*
 * Runs the export tool for one revision of the parts list, then reads the CSV from the project and
 * offers it as a download. Failures come out in two ways: runFailure is derived from the state of
 * the tool run, while downloadError holds the text of whatever was thrown on the way.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { useState } from 'react'
import { useProjectReader } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { offerDownload } from '../../kit/download.ts'
import { isActiveProject } from '../../state/navigation.ts'

const BOM_FILE = 'exports/bom.csv'

/** Makes the parts list's CSV and hands it to the user. */
export function useBomExport(projectId: string) {
  const { run, state } = useRunTool()
  const { readFileBlob } = useProjectReader()
  const [isDownloading, setDownloading] = useState(false)
  const [downloadError, setDownloadError] = useState<string | null>(null)

  /** Tells whether the file was handed over. */
  async function downloadBom({ revision }: ProjectBomSnapshot, allowPartial: boolean): Promise<boolean> {
    setDownloading(true)
    setDownloadError(null)
    try {
      const outcome = await run('export_bom', { projectId, expectedRevision: revision, allowPartial })
      if (toolFailure(outcome) !== null) return false // an older list may still lie there
      const file = await readFileBlob(projectId, BOM_FILE)
      // The user may have gone to another project while the file was read. It is dropped then, and
      // the answer is false without an error text.
      if (!isActiveProject(projectId)) return false
      offerDownload(file, 'bom.csv')
      return true
    } catch (error) {
      // The fixed sentence steps in when the error yields an empty text.
      setDownloadError(messageOf(error) || 'Could not download BOM. Try again.')
      return false
    } finally {
      setDownloading(false)
    }
  }

  return { isDownloading, downloadError, runFailure: toolFailure(state), downloadBom }
}
export type BomExport = ReturnType<typeof useBomExport>
