import * as z from 'zod'
import { dateTime, text } from './fields.ts'
import { PcbPath } from './paths.ts'

export const PART_LINKS_CONTRACT = 'tallvine.part-links.v1'
/** Only at the project's root. */
export const PART_LINKS_PATH = 'tallvine.connections.json'

/** One part on one board. */
export const PartEndpoint = z.strictObject({ boardPath: PcbPath, ref: text(1, 120) })
export type PartEndpoint = z.infer<typeof PartEndpoint>

/** A linked part as it was when the link was last reviewed. */
export const PartBaseline = z.strictObject({
  geometry: z.string().optional(),
  footprint: text(0, 500).optional(),
  layer: text(0, 40).optional(),
  x: z.number().optional(),
  y: z.number().optional(),
  rotation: z.number().optional(),
  pads: z.array(text(0, 300)).max(2000),
})
export type PartBaseline = z.infer<typeof PartBaseline>

/** A pin of the part at end `a` and the pin at end `b` that it meets. */
export const PartPinPair = z.strictObject({ a: text(1, 120), b: text(1, 120) })
export type PartPinPair = z.infer<typeof PartPinPair>

/** Two parts on two boards that belong together, such as a connector and its mate. */
export const PartLink = z.strictObject({
  id: z.string().regex(/^lnk_[a-f0-9]{12}$/),
  a: PartEndpoint,
  b: PartEndpoint,
  name: text(0, 160).optional(),
  note: text(0, 2000).optional(),
  pins: z.array(PartPinPair).max(2000).optional(),
  createdAt: dateTime,
  reviewedAt: dateTime,
  baseline: z.strictObject({ a: PartBaseline, b: PartBaseline }),
})
export type PartLink = z.infer<typeof PartLink>

export const PartLinksFile = z.strictObject({
  contract: z.literal(PART_LINKS_CONTRACT),
  links: z.array(PartLink).max(1000),
})
export type PartLinksFile = z.infer<typeof PartLinksFile>
