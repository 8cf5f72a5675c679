import { record } from '@orvenix/common/record'
import { BOARD_MODEL_PATH, PCB_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import {
  BOARD_MODEL_REVISION_PATH,
  BoardModelRevision,
  PCB_PREVIEW_REVISION_PATH,
  PcbPreviewRevision,
} from '@orvenix/model/receipts'
import type { CoreClient } from '../connection/client.ts'
import { sha256Text } from './digests.ts'
import { InspectedFiles, parseJson } from './inspected-files.ts'

const KEPT_OUTPUTS = {
  'pcb-preview': { receiptPath: PCB_PREVIEW_REVISION_PATH, receipt: PcbPreviewRevision, artifact: PCB_SVG_PATH },
  'board-model': { receiptPath: BOARD_MODEL_REVISION_PATH, receipt: BoardModelRevision, artifact: BOARD_MODEL_PATH },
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

type Client = Pick<CoreClient, 'readFile' | 'readFileBlob' | 'inspectBoardSources'>

/** Under this key the UI store keeps the choice. `endpoint` is the core service's base URL. */
export const keptOutputKey = (endpoint: string, projectId: string, kind: KeptOutputKind): string =>
  JSON.stringify([endpoint.replace(/\/$/, ''), projectId, kind])

export const keptOutputMatches = (choice: KeptOutputIdentity, current: KeptOutputIdentity): boolean =>
  choice.sourceSha256 === current.sourceSha256 &&
  choice.artifactSha256 === current.artifactSha256 &&
  choice.receiptSha256 === current.receiptSha256

/** What would be kept now. It fails with the reason when there is nothing to keep. */
export async function inspectKeptOutputIdentity(
  client: Client,
  projectId: string,
  kind: KeptOutputKind,
): Promise<KeptOutputIdentity> {
  const { receiptPath, receipt } = KEPT_OUTPUTS[kind]
  const files = new InspectedFiles(client, projectId)
  const { mode } = await client.inspectBoardSources(projectId)
  if (mode !== 'single') throw new Error('Choose a single-board project before keeping this output.')
  const [text, sourceSha256] = await Promise.all([
    client.readFile(projectId, receiptPath),
    files.requiredDigest(PCB_PATH),
  ])
  const content = parseJson(text)
  if (content === undefined) {
    throw new Error('This output has no valid source record. Review it before keeping a version.')
  }
  const saved = receipt.safeParse(content).data
  if (!saved || 'boardSource' in (record(content) ?? {})) {
    throw new Error('This output has no verified project-root source record.')
  }
  if (sourceSha256 === saved.sourceSha256) throw new Error('This output already matches its saved PCB source.')
  return { sourceSha256, artifactSha256: saved.artifactSha256, receiptSha256: await sha256Text(text) }
}

/** Keeps the output, unless it or its PCB changes meanwhile: so everything is read twice. */
export async function captureKeptOutput(
  client: Client,
  projectId: string,
  kind: KeptOutputKind,
): Promise<KeptOutputChoice> {
  const artifactNow = () => new InspectedFiles(client, projectId).digest(KEPT_OUTPUTS[kind].artifact)
  const first = await inspectKeptOutputIdentity(client, projectId, kind)
  if ((await artifactNow()) !== first.artifactSha256) {
    throw new Error('The saved output changed. Review its current file before keeping it.')
  }
  const second = await inspectKeptOutputIdentity(client, projectId, kind)
  if (!keptOutputMatches(first, second)) {
    throw new Error('The PCB or output record changed while you were choosing. Review it again.')
  }
  if ((await artifactNow()) !== second.artifactSha256) {
    throw new Error('The saved output changed while you were choosing. Review its current file again.')
  }
  return { ...second, keptAt: new Date().toISOString() }
}
