import { sha256 } from '@orvenix/common/node/sha256'
import { BoardPictureFiles } from '@orvenix/model/outputs'
import { BOARD_MODEL_PATH, PCB_PATH } from '@orvenix/model/project-files'
import {
  PRODUCT_VIDEO_MANIFEST_PATH,
  PRODUCT_VIDEO_PATHS as PATHS,
  PRODUCT_VIDEO_POSTER_PATH,
  ProductVideoInputRevision,
} from '@orvenix/model/receipts'
import * as z from 'zod'
import { type Source } from '../../projects/boards.ts'
import type { NextFiles } from '../../projects/project.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { currentModel } from '../../design/project-status.ts'
import { renderGlb } from '../pcb/pcb-renders.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool, type ToolContext } from '../tool.ts'

const FORMATS = ['mp4', 'webm', 'gif'] as const

export const renderProductVideo = defineTool({
  name: 'render_product_video',
  toolset: 'render',
  title: 'Make a product video',
  description: `Films the saved PCB with its parts on it: ${PATHS.mp4}, and the same as WebM and GIF.`,
  args: z.object({
    expectedSourceSha256,
    preset: z.enum(['review', 'orbit', 'explode', 'flip', 'push_in']).default('review'),
    durationSec: z.number().int().min(2).max(20).default(6),
    resolution: z.enum(['720p', '1080p']).default('720p'),
    aspect: z.enum(['landscape', 'square', 'vertical']).default('landscape'),
    background: z.enum(['light', 'dark', 'transparent']).default('light'),
    captions: z.boolean().default(true).describe("Whether the board's name, size, layers and chip are shown."),
    formats: z
      .array(z.enum(FORMATS))
      .min(1)
      .default([...FORMATS]),
  }),
  answer: BoardPictureFiles,
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ expectedSourceSha256: expected, ...wishes }, at) {
    const { board, project, signal, progress } = at
    const pcb = await expectedPcb(board, expected)
    progress(0, 'Building the board')
    const model = await modelOf(at, pcb)
    const formats = FORMATS.filter((format) => wishes.formats.includes(format))
    const { name } = await at.projects.manifest(project)
    const film = { ...pcb, glb: model.data, name, wishes: { ...wishes, formats } }
    const { videos, poster, missing } = await inWorker('filmBoard', film, signal, { progress })

    const revision: ProductVideoInputRevision = {
      contract: 'tallvine.video-input-revision.v1',
      inputs: [{ path: BOARD_MODEL_PATH, sha256: model.sha256 }],
      outputs: videos.map(({ format, data }) => ({ path: PATHS[format], sha256: sha256(data) })),
    }
    // The model has the parts' shapes, the PCB all else.
    const filmed = { path: PCB_PATH, sha256: pcb.sha256 }
    const manifest = { generatedAt: timestamp(), boardSource: board.boardSource, filmed, revision }
    const { prefix } = board
    await project.change(async (writer) => {
      signal.throwIfAborted()
      const next: NextFiles = {}
      // Of several formats the page plays the first: one of an earlier video would stay on show.
      for (const format of FORMATS) if (!formats.includes(format)) next[prefix + PATHS[format]] = null
      // Lists begin with the newest: that is to be the format which most programs play.
      for (const { format, data } of videos.toReversed()) next[prefix + PATHS[format]] = data
      next[prefix + PRODUCT_VIDEO_POSTER_PATH] = poster
      next[prefix + PRODUCT_VIDEO_MANIFEST_PATH] = JSON.stringify(manifest, null, 2)
      await writer.replaceAll(next)
    })
    return {
      files: [...formats.map((format) => PATHS[format]), PRODUCT_VIDEO_POSTER_PATH].map((path) => prefix + path),
      warnings: missing.map((ref) => `Could not show ${ref}.`),
    }
  },
})

/** The saved 3D model, by which everybody can tell whether the video still fits the board. It is made anew first if it doesn't. */
async function modelOf(at: ToolContext, pcb: Source): Promise<Source> {
  const { board } = at
  const current = await currentModel(board, pcb)
  if (current) return current
  await renderGlb.run({ expectedSourceSha256: pcb.sha256 }, at)
  return board.read(BOARD_MODEL_PATH)
}
