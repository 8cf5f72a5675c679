import { ReceiptBoardSource } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { PRODUCT_VIDEO_MANIFEST_PATH, ProductVideoInputRevision, VideoOutput } from '@orvenix/model/receipts'
import * as z from 'zod'
import { namesBoard } from './assembly.ts'
import { pictureFault } from './board-revisions.ts'
import { declaredBoards, modelReceipt } from './inspected-board.ts'
import { InspectedFiles, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

export type VideoInputState =
  | 'untracked'
  | 'missing-artifact'
  | 'artifact-changed'
  | 'missing-input'
  | 'inputs-changed'
  | 'board-source-changed'
  | 'board-source-unverified'
  | 'inputs-unchanged'

const VideoManifest = z.object({ revision: ProductVideoInputRevision, boardSource: ReceiptBoardSource.optional() })

/** Whether a product video still shows the models from which it was made, and these the saved board. */
export async function inspectVideoInputRevision(
  client: FileReader,
  projectId: string,
  path: string,
): Promise<VideoInputState> {
  const project = InspectedFiles.of(client, projectId)
  const video = VideoOutput.shape.path.options.find((name) => path.endsWith(`/${name}`)) ?? path
  const directory = path.slice(0, -video.length - 1) || '.'
  const assembly = await declaredBoards(project)
  const member = assembly?.members.find((source) => source.directory === directory)
  if (assembly ? !member : directory !== '.') return 'board-source-unverified'

  const board = assembly && member ? { sourceId: member.id, manifestSha256: assembly.manifestSha256 } : null
  const files = project.in(directory)
  const manifest = parseReceipt(VideoManifest, await files.text(PRODUCT_VIDEO_MANIFEST_PATH))
  const { inputs = [], outputs = [] } = manifest?.revision ?? {}
  const isOwn =
    !board ||
    (namesBoard(manifest?.boardSource, projectId, board) && inputs.every((input) => input.path === BOARD_MODEL_PATH))
  if (!isOwn) return 'board-source-unverified'
  const output = outputs.find((candidate) => candidate.path === video)
  if (!output) return 'untracked'

  const doubts = await files.doubtsAbout({ outputs: [output], sources: inputs })
  const aboutVideo = doubts.find((doubt) => doubt.path === video)
  if (aboutVideo) return aboutVideo.why === 'missing' ? 'missing-artifact' : 'artifact-changed'
  if (doubts.length > 0) return doubts.some(({ why }) => why === 'missing') ? 'missing-input' : 'inputs-changed'
  if (!inputs.some((input) => input.path === BOARD_MODEL_PATH)) return 'inputs-unchanged'
  const receipt = await modelReceipt(files, projectId, board)
  const fault = receipt ? await pictureFault(files, receipt) : 'untracked'
  if (!fault) return 'inputs-unchanged'
  return fault === 'source-changed' ? 'board-source-changed' : 'board-source-unverified'
}

export const videoInputsNeedReview = (state?: VideoInputState): boolean =>
  state !== undefined && state !== 'inputs-unchanged' && state !== 'untracked'
