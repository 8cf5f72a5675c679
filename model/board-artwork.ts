import * as z from 'zod'
import { dateTime, Hash, someText, text } from './fields.ts'

export const BOARD_ARTWORK_PATH = 'artwork/board-art.json'
/** Of the picture from which artwork is made. */
export const MAX_ARTWORK_IMAGE_BYTES = 12 * 1024 * 1024
export const ARTWORK_ZOOM = { min: 0.5, max: 3 }

const color = z.string().regex(/^#[0-9a-fA-F]{6}$/)
const share = z.number().min(0).max(1)
const millimetres = (max: number) => z.number().positive().max(max)

/** Where the artwork lies on the board. It may be twice as large as the largest board. */
const Placement = z.object({
  centerXmm: z.number(),
  centerYmm: z.number(),
  widthMm: millimetres(800),
  heightMm: millimetres(800),
  rotationDeg: z.number(),
})

export const BoardArtworkSettings = z.object({
  style: z.enum(['realistic', 'retro', 'poster']),
  /** The solder mask. */
  color: z.enum(['green', 'black', 'blue', 'red', 'purple', 'white', 'yellow']),
  /** Absent: monotone. */
  colorMode: z.enum(['monotone', 'multicolor']).optional(),
  recolor: z
    .object({
      mode: z.enum(['original', 'grayscale', 'duotone']),
      amount: share,
      shadow: color,
      highlight: color,
    })
    .optional(),
  printedBackground: color.nullable().optional(),
  /** Absent: the silkscreen colour of the board's finish. */
  inkColor: color.optional(),
  crop: z.enum(['none', 'circle', 'rounded']),
  outline: z.enum(['rectangle', 'rounded', 'circle']),
  widthMm: millimetres(400),
  heightMm: millimetres(400),
  invert: z.boolean(),
  /** The darkness from which a point of the image is drawn. */
  threshold: share,
  layers: z
    .array(z.enum(['silk', 'mask', 'copper']))
    .min(1)
    .max(3),
  /** Null: fitted automatically. */
  placement: Placement.nullable(),
  lockProportions: z.boolean(),
})
export type BoardArtworkSettings = z.infer<typeof BoardArtworkSettings>

export const BoardArtworkView = z.object({
  zoom: z.number().min(ARTWORK_ZOOM.min).max(ARTWORK_ZOOM.max),
  placing: z.boolean(),
})
export type BoardArtworkView = z.infer<typeof BoardArtworkView>

/** The saved artwork of a project's root board, tied to its source image by hash. */
export const SavedBoardArtwork = z
  .object({
    contract: z.literal('tallvine.board-artwork.v1'),
    owner: z.object({ projectId: someText, board: z.literal('root') }),
    source: z.object({
      path: z.string().regex(/^artwork\/sources\/[a-f0-9]{64}\.(png|jpg|jpeg|webp|gif)$/),
      /** The name of the file that the user chose. */
      name: text(1, 255),
      sha256: Hash,
      bytes: z.int().positive().max(MAX_ARTWORK_IMAGE_BYTES),
    }),
    settings: BoardArtworkSettings,
    view: BoardArtworkView,
    savedAt: dateTime,
  })
  .refine(({ source }) => source.path.startsWith(`artwork/sources/${source.sha256}.`), {
    error: 'Artwork source path must identify its bytes.',
  })
export type SavedBoardArtwork = z.infer<typeof SavedBoardArtwork>
