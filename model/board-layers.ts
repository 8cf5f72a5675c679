import * as z from 'zod'
import { Hash, text } from './fields.ts'

/** The layer with the board's outline, as KiCad calls it. */
export const OUTLINE_LAYER = 'Edge.Cuts'
/** The number that inspections give it. */
export const OUTLINE_LAYER_NUMBER = 47

export const BOARD_LAYERS_PATH = 'renders/board-layers.json'

/** One drawing for each layer of the PCB with this hash, all in the same frame. */
export const BoardLayers = z.object({
  version: z.literal(1),
  sourceSha256: Hash,
  layers: z
    .array(z.object({ name: text(0, 80), svg: z.string() }))
    .min(1)
    .max(64),
})
export type BoardLayers = z.infer<typeof BoardLayers>
