import { directoryPrefix } from '@orvenix/common/project-paths'
import { type ProjectBoardSources, ReceiptBoardSource } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import {
  AssemblyBoardModelRevision,
  BOARD_MODEL_REVISION_PATH,
  PRODUCT_VIDEO_MANIFEST_PATH,
  ProductVideoInputRevision,
  VideoOutput,
} from '@orvenix/model/receipts'
import * as z from 'zod'
import { namesBoard } from './assembly.ts'
import { inspectBoardModelRevision } from './board-revisions.ts'
import type { CoreClient } from '../connection/client.ts'
import { InspectedFiles, parseReceipt, readBoardSources } from './inspected-files.ts'

type Client = Pick<CoreClient, 'readFileBlob' | 'inspectBoardSources' | 'inspectOutputDependencies'>

export type VideoInputState =
  | 'untracked'
  | 'missing-artifact'
  | 'artifact-changed'
  | 'missing-input'
  | 'inputs-changed'
  | 'board-source-changed'
  | 'board-source-unverified'
  | 'inputs-unchanged'

const VideoManifest = z.object({ revision: ProductVideoInputRevision })
const MemberVideoManifest = VideoManifest.extend({ boardSource: ReceiptBoardSource })

/** Whether a product video still shows the models from which it was made, and these the saved board. */
export async function inspectVideoInputRevision(
  client: Client,
  projectId: string,
  path: string,
): Promise<VideoInputState> {
  const output = VideoOutput.shape.path.options.find((name) => path.endsWith(`/${name}`))
  const prefix = output ? path.slice(0, -output.length) : ''
  const before = await readBoardSources(client, projectId)
  if (!prefix && before.mode === 'single') return inspectVideo(client, projectId, '', path)

  const member = memberAt(before, projectId, prefix)
  if (!member) return 'board-source-unverified'
  const files = new InspectedFiles(client, projectId, prefix)
  const manifest = parseReceipt(MemberVideoManifest, await files.text(PRODUCT_VIDEO_MANIFEST_PATH))
  const model = parseReceipt(AssemblyBoardModelRevision, await files.text(BOARD_MODEL_REVISION_PATH))
  const isItsOwn =
    namesBoard(manifest?.boardSource, projectId, member) &&
    namesBoard(model?.boardSource, projectId, member) &&
    manifest?.revision.inputs.every((input) => input.path === BOARD_MODEL_PATH)
  if (!isItsOwn) return 'board-source-unverified'

  const state = await inspectVideo(client, projectId, prefix, path.slice(prefix.length))
  const after = memberAt(await readBoardSources(client, projectId), projectId, prefix)
  return JSON.stringify(after) === JSON.stringify(member) ? state : 'board-source-unverified'
}

/** The member board whose files lie under the prefix, with its PCB. */
function memberAt(
  { mode, manifestSha256, sources, ...boards }: ProjectBoardSources,
  projectId: string,
  prefix: string,
) {
  const row = sources.find(
    ({ source, status }) =>
      status === 'available' && source.location === 'project' && directoryPrefix(source.directory) === prefix,
  )
  if (boards.projectId !== projectId || mode !== 'assembly' || !manifestSha256 || !row?.pcbSha256) return null
  return { sourceId: row.source.id, manifestSha256, pcbSha256: row.pcbSha256 }
}

async function inspectVideo(client: Client, projectId: string, prefix: string, path: string): Promise<VideoInputState> {
  const files = new InspectedFiles(client, projectId, prefix)
  const revision = parseReceipt(VideoManifest, await files.text(PRODUCT_VIDEO_MANIFEST_PATH))?.revision
  const output = revision?.outputs.find((candidate) => candidate.path === path)
  if (!revision || !output) return 'untracked'
  const video = await files.digest(path)
  if (video === null) return 'missing-artifact'
  if (video !== output.sha256) return 'artifact-changed'

  let hasChanged = false
  for (const input of revision.inputs) {
    const digest = await files.digest(input.path)
    if (digest === null) return 'missing-input'
    if (digest !== input.sha256) hasChanged = true
  }
  if (hasChanged) return 'inputs-changed'
  if (!revision.inputs.some((input) => input.path === BOARD_MODEL_PATH)) return 'inputs-unchanged'
  const model = await inspectBoardModelRevision(client, projectId, prefix.slice(0, -1) || '.')
  if (model === 'source-unchanged') return 'inputs-unchanged'
  return model === 'source-changed' ? 'board-source-changed' : 'board-source-unverified'
}

export const videoInputsNeedReview = (state?: VideoInputState): boolean =>
  state !== undefined && state !== 'inputs-unchanged' && state !== 'untracked'
