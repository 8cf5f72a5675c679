import { Hash } from '@orvenix/model/fields'
import { BOARD_MODEL_PATH, ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import {
  BOARD_MODEL_REVISION_PATH,
  BoardModelRevision,
  PCB_PREVIEW_REVISION_PATH,
  PcbPreviewRevision,
} from '@orvenix/model/receipts'
import { checkStanding, proofOfPicture } from '@orvenix/model/standing'
import * as z from 'zod'
import { type PcbCheckState, pcbCheckState } from './check-state.ts'
import { InspectedFiles, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

type OutdatedState = 'missing-source' | 'missing-artifact' | 'artifact-changed' | 'source-changed'
export type PcbPreviewState = 'untracked' | OutdatedState | 'matches-source'
export type BoardModelState = 'untracked' | OutdatedState | 'source-unchanged'

/** What is first the matter with a drawing or model of a board; null while it shows the board as it is. */
export async function pictureFault(
  files: InspectedFiles,
  receipt: PcbPreviewRevision | BoardModelRevision,
): Promise<OutdatedState | null> {
  const doubts = await files.doubtsAbout(proofOfPicture(receipt))
  const isMissing = (path: string) => doubts.some((doubt) => doubt.why === 'missing' && doubt.path === path)
  if (isMissing(receipt.source)) return 'missing-source'
  if (isMissing(receipt.artifact)) return 'missing-artifact'
  if (doubts.some(({ why }) => why === 'damaged')) return 'artifact-changed'
  const isOutdated =
    doubts.length > 0 || (receipt.artifact === BOARD_MODEL_PATH && (await needsLedLensExport(files, receipt)))
  return isOutdated ? 'source-changed' : null
}

/** Whether the board has LEDs, and its model was made before their lenses became translucent. */
const needsLedLensExport = async (files: InspectedFiles, { ledLensVersion }: BoardModelRevision): Promise<boolean> =>
  ledLensVersion === undefined && /LED_(?:SMD|THT)\.3dshapes\/LED_/i.test((await files.text(PCB_PATH)) ?? '')

/**
 * The state of a board's saved PCB drawing. Who works from a known PCB passes its digest: if the PCB has changed since, this
 * fails instead of calling the drawing out of date.
 */
export async function inspectPcbPreviewRevision(
  client: FileReader,
  projectId: string,
  directory = '.',
  expectedSourceSha256?: string,
): Promise<PcbPreviewState> {
  const files = InspectedFiles.of(client, projectId).in(directory)
  const receipt = parseReceipt(PcbPreviewRevision, await files.text(PCB_PREVIEW_REVISION_PATH))
  if (!receipt) return 'untracked'
  const fault = await pictureFault(files, receipt)
  if (fault === 'missing-source' || fault === 'missing-artifact') return fault
  if (expectedSourceSha256 !== undefined && (await files.digest(PCB_PATH)) !== expectedSourceSha256) {
    throw new Error('PCB changed while checking its preview. Recheck project sources.')
  }
  return fault ?? 'matches-source'
}

/** The state of the root board's saved 3D model. */
export async function inspectBoardModelRevision(client: FileReader, projectId: string): Promise<BoardModelState> {
  const files = InspectedFiles.of(client, projectId)
  const receipt = parseReceipt(BoardModelRevision, await files.text(BOARD_MODEL_REVISION_PATH))
  return receipt ? ((await pictureFault(files, receipt)) ?? 'source-unchanged') : 'untracked'
}

/** How the root board's design-rule report stands to the board. */
export const inspectPcbCheckRevision = async (client: FileReader, projectId: string): Promise<PcbCheckState> =>
  pcbCheckState(await checkStanding(InspectedFiles.of(client, projectId), 'drc'))

/** The part of a generated enclosure that names the PCB for which it was made. */
const EnclosureSource = z.object({
  contract: z.object({ name: z.literal('orvenix.enclosure'), version: z.enum(['1.0.0', '2.0.0']) }),
  pcbRevision: Hash,
})

export type EnclosureSourceState = 'untracked' | 'missing-pcb' | 'changed' | 'unchanged'

/** Whether the project's enclosure was made for the root board's PCB as it is now. */
export async function inspectEnclosureSourceRevision(
  client: FileReader,
  projectId: string,
): Promise<EnclosureSourceState> {
  const files = InspectedFiles.of(client, projectId)
  const enclosure = parseReceipt(EnclosureSource, await files.text(ENCLOSURE_PATH))
  if (!enclosure) return 'untracked'
  const [doubt] = await files.doubtsAbout({ sources: [{ path: PCB_PATH, sha256: enclosure.pcbRevision }] })
  return doubt ? (doubt.why === 'missing' ? 'missing-pcb' : 'changed') : 'unchanged'
}
