import { record } from '@orvenix/common/record'
import { PCB_PATH } from '@orvenix/model/project-files'
import {
  BOARD_MODEL_REVISION_PATH,
  BoardModelRevision,
  PCB_PREVIEW_REVISION_PATH,
  PcbPreviewRevision,
} from '@orvenix/model/receipts'
import { proofOfPicture } from '@orvenix/model/standing'
import { sha256Text } from './digests.ts'
import { inspectedBoard } from './inspected-board.ts'
import { parseJson } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

const KEPT_OUTPUTS = {
  'pcb-preview': { receiptPath: PCB_PREVIEW_REVISION_PATH, receipt: PcbPreviewRevision },
  'board-model': { receiptPath: BOARD_MODEL_REVISION_PATH, receipt: BoardModelRevision },
}

export type KeptOutputKind = keyof typeof KEPT_OUTPUTS

/** Which output of which PCB is meant. */
export interface KeptOutputIdentity {
  /** The PCB as it is now. */
  sourceSha256: string
  artifactSha256: string
  receiptSha256: string
}

/** The user's choice to go on with a saved output although its PCB has changed. It ends with the next change of any of them. */
export interface KeptOutputChoice extends KeptOutputIdentity {
  keptAt: string
}

/** Under this key the UI store keeps the choice. `endpoint` is the core service's base URL. */
export const keptOutputKey = (endpoint: string, projectId: string, kind: KeptOutputKind): string =>
  JSON.stringify([endpoint.replace(/\/$/, ''), projectId, kind])

export const keptOutputMatches = (choice: KeptOutputIdentity, current: KeptOutputIdentity): boolean =>
  choice.sourceSha256 === current.sourceSha256 &&
  choice.artifactSha256 === current.artifactSha256 &&
  choice.receiptSha256 === current.receiptSha256

/** What would be kept now. It fails with the reason when there is nothing to keep. */
export const inspectKeptOutputIdentity = async (
  client: FileReader,
  projectId: string,
  kind: KeptOutputKind,
): Promise<KeptOutputIdentity> => (await inspectKeptOutput(client, projectId, kind)).identity

/** Keeps the output as it is at this moment. */
export async function captureKeptOutput(
  client: FileReader,
  projectId: string,
  kind: KeptOutputKind,
): Promise<KeptOutputChoice> {
  const { identity, isAsMade } = await inspectKeptOutput(client, projectId, kind)
  if (!isAsMade) throw new Error('The saved output changed. Review its current file before keeping it.')
  return { ...identity, keptAt: new Date().toISOString() }
}

async function inspectKeptOutput(client: FileReader, projectId: string, kind: KeptOutputKind) {
  const { receiptPath, receipt } = KEPT_OUTPUTS[kind]
  const files = await inspectedBoard(client, projectId, null, {
    gone: 'Choose a single-board project before keeping this output.',
    changed: 'The PCB or output record changed while you were choosing. Review it again.',
  })
  const sourceSha256 = await files.requiredDigest(PCB_PATH)
  const text = (await files.text(receiptPath)) ?? ''
  const content = parseJson(text)
  if (content === undefined) {
    throw new Error('This output has no valid source record. Review it before keeping a version.')
  }
  const saved = receipt.safeParse(content).data
  if (!saved || 'boardSource' in (record(content) ?? {})) {
    throw new Error('This output has no verified project-root source record.')
  }
  const doubts = await files.doubtsAbout(proofOfPicture(saved))
  const aboutOutput = doubts.filter(({ path }) => path === saved.artifact)
  if (doubts.length === aboutOutput.length) throw new Error('This output already matches its saved PCB source.')
  const { artifactSha256 } = saved
  const identity = { sourceSha256, artifactSha256, receiptSha256: await sha256Text(text) }
  return { identity, isAsMade: aboutOutput.length === 0 }
}
