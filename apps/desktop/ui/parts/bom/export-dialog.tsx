/*
 * Asks for confirmation before the parts list is exported and names what the file leaves out. An
 * incomplete list has to be accepted with a check mark first. The export itself runs in bomExport,
 * whose progress locks the dialog and whose errors are shown in it.
 */
import type { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import type { BomExport } from './use-bom-export.ts'

interface Props {
  open: boolean
  /**
   * Called on cancelling and also after an export that succeeded.
   */
  onClose: () => void
  snapshot: ProjectBomSnapshot | undefined
  /** Whether the list is known to be what the project holds. */
  isCurrent: boolean
  bomExport: BomExport
}

export function ExportDialog({ open, onClose, snapshot, isCurrent, bomExport }: Props) {
  const { isDownloading, downloadError, runFailure, downloadBom } = bomExport
  /** The list whose gaps the user has accepted. Those of another one may be greater. */
  const [accepted, setAccepted] = useState<string | null>(null)
  // Worked out from the revision, so no reset is needed: if "r1" was accepted and a refresh brings
  // "r2", the box is unchecked again.
  const isAccepted = snapshot !== undefined && accepted === snapshot.revision
  const count = snapshot?.lines.length ?? 0
  // A complete list needs no consent. Without a snapshot the count is 0, which rules out the
  // export as well.
  const canExport = !isDownloading && isCurrent && count > 0 && (snapshot?.complete || isAccepted)
  // A download error goes before a failed run, so one message shows at a time.
  const failure = downloadError ?? runFailure

  const exportList = async () => {
    // Checks the conditions again, whatever the button's state. The dialog closes only if
    // downloadBom reports success; otherwise it stays open, with room for the failure and another
    // try.
    if (canExport && snapshot && (await downloadBom(snapshot, isAccepted))) onClose()
  }

  return (
    <Dialog open={open} title="Export bill of materials" onClose={onClose} closeDisabled={isDownloading}>
      <div className="flex flex-col gap-3">
        <p>
          {count} listed items. The CSV includes board-qualified references, quantities, footprints and saved part
          numbers.
        </p>
        {snapshot && !snapshot.complete && (
          <>
            <FeedbackNotice tone="warning" title="Some board sources need review">
              Missing sources are omitted. Saved netlist parts have not been checked against native schematic
              exclusions.
            </FeedbackNotice>
            <CheckLine
              label="Export only the listed parts"
              checked={isAccepted}
              disabled={isDownloading}
              onChange={(isChecked) => setAccepted(isChecked ? snapshot.revision : null)}
            />
          </>
        )}
        <p className="text-muted">
          This is a design CSV with per-build quantities, including project hardware. The batch planning quantity does
          not change this file. It is not a manufacturer-specific assembly upload.
        </p>
        <p className="text-muted">
          Saved to Outputs as bom.csv with a source coverage receipt, then downloaded. This does not mark the design as
          electrically checked.
        </p>
        {failure && (
          <p role="alert" className="whitespace-pre-line text-danger">
            {failure}
          </p>
        )}
        <div className="zq-actions justify-end">
          <Button disabled={isDownloading} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="primary" disabled={!canExport} onClick={() => void exportList()}>
            {isDownloading ? 'Exporting…' : 'Export and download CSV'}
          </Button>
        </div>
      </div>
    </Dialog>
  )
}
