import * as z from 'zod'
import { count, point, someText, text } from './fields.ts'

// Rows of the core service's inspection of a saved PCB. Lengths are millimetres, angles degrees.

/** Positions of an inspection that declares anything else are not used. */
export const PcbInspectionCoordinateSystem = z.object({
  units: z.literal('mm'),
  origin: z.literal('KiCad board origin'),
  x: z.literal('right'),
  y: z.literal('down'),
})
export type PcbInspectionCoordinateSystem = z.infer<typeof PcbInspectionCoordinateSystem>

export const PcbPartPosition = z.object({
  ref: text(1, 80),
  value: z.string(),
  footprint: z.string(),
  x: z.number(),
  y: z.number(),
  rotation: z.number(),
  locked: z.boolean(),
  /** On the bottom side. */
  flipped: z.boolean(),
})
export type PcbPartPosition = z.infer<typeof PcbPartPosition>

const BOARD_OUTLINE_LAYER = 47

export const PcbOutlineSegment = z.object({
  id: someText,
  owner: z.literal('board'),
  layer: z.literal(BOARD_OUTLINE_LAYER),
  kind: z.string(),
  locked: z.boolean(),
  toolOwnedOutline: z.boolean(),
  start: point,
  end: point,
})
export type PcbOutlineSegment = z.infer<typeof PcbOutlineSegment>

/** Confirms that a board outline was written. */
export const PcbOutlineSaveResult = z.object({
  saved: z.literal(true),
  changed: z.boolean(),
  edgeIds: z.array(someText).min(1).max(4),
  revision: count,
  bounds: z.object({ minX: z.number(), minY: z.number(), maxX: z.number(), maxY: z.number() }),
})
export type PcbOutlineSaveResult = z.infer<typeof PcbOutlineSaveResult>

export const MAX_EDITABLE_SKETCH_BYTES = 10 * 1024 * 1024
