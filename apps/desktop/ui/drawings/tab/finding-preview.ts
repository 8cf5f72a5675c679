import { PcbPreviewRevision } from '@orvenix/model/receipts'
import { sha256Text } from '../../../data/inspections/digests.ts'
import { parseReceipt } from '../../../data/inspections/inspected-files.ts'
import { pcbSvgHasNativeCoordinates } from '../../../data/inspections/pcb-inspection.ts'

/** Whether the drawing shows, in the board's own millimetres, the very PCB that was checked. */
export async function assemblyFindingPreviewMatches(
  drawing: string,
  receiptText: string,
  pcbSha256: string,
): Promise<boolean> {
  const receipt = parseReceipt(PcbPreviewRevision, receiptText)
  if (receipt?.sourceSha256 !== pcbSha256 || !pcbSvgHasNativeCoordinates(drawing)) return false
  return (await sha256Text(drawing)) === receipt.artifactSha256
}
