import { Hash } from '@orvenix/model/fields'
import { DRC_REPORT_PATH, ENCLOSURE_PATH, PCB_PATH } from '@orvenix/model/project-files'
import {
  BOARD_MODEL_REVISION_PATH,
  BoardModelRevision,
  PCB_PREVIEW_REVISION_PATH,
  PcbCheckSourceReceipt,
  PcbPreviewRevision,
  type ProjectDependencySnapshot,
} from '@orvenix/model/receipts'
import * as z from 'zod'
import type { CoreClient } from '../connection/client.ts'
import { boardPrefix, InspectedFiles, parseReceipt } from './inspected-files.ts'

// What is made from a board counts as current only while every digest in its receipt is that of the file as it is now.

type Client = Pick<CoreClient, 'readFileBlob' | 'inspectOutputDependencies'>

type OutdatedState = 'untracked' | 'missing-source' | 'missing-artifact' | 'artifact-changed' | 'source-changed'
export type PcbPreviewState = OutdatedState | 'matches-source'
export type BoardModelState = OutdatedState | 'source-unchanged'

/** Whether the further files on which an output depends are as they were. Without a snapshot there are none. */
export async function dependenciesMatch(
  client: Pick<CoreClient, 'inspectOutputDependencies'>,
  projectId: string,
  snapshot: ProjectDependencySnapshot | undefined,
  prefix = '',
): Promise<boolean> {
  if (!snapshot) return true
  const { revision } = await client.inspectOutputDependencies(projectId, prefix.slice(0, -1) || '.')
  return revision === snapshot.revision
}

/**
 * The state of a board's saved PCB drawing. Who works from a known PCB passes its digest: if the PCB has changed since, this
 * fails instead of calling the drawing out of date.
 */
export async function inspectPcbPreviewRevision(
  client: Client,
  projectId: string,
  directory = '.',
  expectedSourceSha256?: string,
): Promise<PcbPreviewState> {
  const receipt = [PCB_PREVIEW_REVISION_PATH, PcbPreviewRevision] as const
  const state = await inspectBoardOutput(client, projectId, boardPrefix(directory), ...receipt, expectedSourceSha256)
  return state === 'current' ? 'matches-source' : state
}

/** The state of a board's saved 3D model. */
export async function inspectBoardModelRevision(
  client: Client,
  projectId: string,
  directory = '.',
): Promise<BoardModelState> {
  const receipt = [BOARD_MODEL_REVISION_PATH, BoardModelRevision] as const
  const state = await inspectBoardOutput(client, projectId, boardPrefix(directory), ...receipt)
  return state === 'current' ? 'source-unchanged' : state
}

async function inspectBoardOutput(
  client: Client,
  projectId: string,
  prefix: string,
  receiptPath: string,
  record: z.ZodType<PcbPreviewRevision | BoardModelRevision>,
  expectedSourceSha256?: string,
): Promise<OutdatedState | 'current'> {
  const files = new InspectedFiles(client, projectId, prefix)
  const receipt = parseReceipt(record, await files.text(receiptPath))
  if (!receipt) return 'untracked'
  const [source, artifact] = await Promise.all([files.digest(receipt.source), files.digest(receipt.artifact)])
  if (source === null) return 'missing-source'
  if (artifact === null) return 'missing-artifact'
  if (expectedSourceSha256 !== undefined && source !== expectedSourceSha256) {
    throw new Error('PCB changed while checking its preview. Recheck project sources.')
  }
  if (artifact !== receipt.artifactSha256) return 'artifact-changed'
  if (source !== receipt.sourceSha256) return 'source-changed'
  const unchanged = await dependenciesMatch(client, projectId, receipt.dependencySnapshot, prefix)
  return unchanged ? 'current' : 'source-changed'
}

/** Whether the board has LEDs, and its model was made before their lenses became translucent. */
export const needsLedLensExport = async (ledLensVersion: 1 | undefined, pcb: () => Promise<Blob>): Promise<boolean> =>
  ledLensVersion === undefined && /LED_(?:SMD|THT)\.3dshapes\/LED_/i.test(await (await pcb()).text())

export type PcbCheckState = 'missing-report' | 'untracked' | 'missing-source' | 'source-changed' | 'source-unchanged'

/** Whether the root board's design-rule report is about its PCB as it is now. */
export async function inspectPcbCheckRevision(client: Client, projectId: string): Promise<PcbCheckState> {
  const files = new InspectedFiles(client, projectId)
  const text = await files.text(DRC_REPORT_PATH)
  if (text === null) return 'missing-report'
  const report = parseReceipt(PcbCheckSourceReceipt, text)
  if (!report) return 'untracked'
  const source = await files.digest(PCB_PATH)
  if (source === null) return 'missing-source'
  return source === report.pcbRevision.sha256 ? 'source-unchanged' : 'source-changed'
}

/** The part of a generated enclosure that names the PCB for which it was made. */
const EnclosureSource = z.object({
  contract: z.object({ name: z.literal('orvenix.enclosure'), version: z.enum(['1.0.0', '2.0.0']) }),
  pcbRevision: Hash,
})

export type EnclosureSourceState = 'untracked' | 'missing-pcb' | 'changed' | 'unchanged'

/** Whether the project's enclosure was made for the root board's PCB as it is now. */
export async function inspectEnclosureSourceRevision(client: Client, projectId: string): Promise<EnclosureSourceState> {
  const files = new InspectedFiles(client, projectId)
  const enclosure = parseReceipt(EnclosureSource, await files.text(ENCLOSURE_PATH))
  if (!enclosure) return 'untracked'
  const source = await files.digest(PCB_PATH)
  if (source === null) return 'missing-pcb'
  return source === enclosure.pcbRevision ? 'unchanged' : 'changed'
}
