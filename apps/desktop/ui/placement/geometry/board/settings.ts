import { z } from 'zod'

const within = (least: number, most: number) => z.number().min(least).max(most)
const extent = within(0, 2000).gt(0)

/** Room that parts of one side, or of both, keep free. `x` and `y` are the corner with the smallest coordinates. */
export const ReservedArea = z.object({
  id: z.string().min(1),
  name: z.string().max(120),
  side: z.enum(['F', 'B', 'both']),
  x: within(-10_000, 10_000),
  y: within(-10_000, 10_000),
  w: extent,
  h: extent,
  /** How far parts stay away from it. */
  margin: within(0, 100),
})
export type ReservedArea = z.infer<typeof ReservedArea>

/** Distances that the designer would like; nothing is refused for them. */
export const SpacingGuidelines = z.object({
  enabled: z.boolean(),
  /** Between parts. */
  courtyard: within(0, 10),
  /** To the board's edges and cutouts. */
  edge: within(0, 10),
})
export type SpacingGuidelines = z.infer<typeof SpacingGuidelines>

/** How much the connections of a net count; those of other nets count 1. */
const NetWeights = z.record(z.string().min(1), within(0, 100))
export type NetWeights = z.infer<typeof NetWeights>

interface PlacementSettings {
  reservedAreas?: ReservedArea[]
  spacingGuidelines: SpacingGuidelines
  netWeights?: NetWeights
}

/** Refuses a session's first bad setting. */
export function validatePlacementSettings(settings: PlacementSettings): void {
  const { reservedAreas, spacingGuidelines, netWeights } = settings as Partial<Record<keyof PlacementSettings, unknown>>
  if (reservedAreas !== undefined) {
    if (!Array.isArray(reservedAreas) || reservedAreas.length > 1000) throw new Error('Invalid reserved areas.')
    const areas = reservedAreas.map((area) => ReservedArea.safeParse(area).data?.id)
    if (areas.includes(undefined) || new Set(areas).size < areas.length) throw new Error('Invalid reserved area.')
  }
  if (spacingGuidelines !== undefined && !SpacingGuidelines.safeParse(spacingGuidelines).success) {
    throw new Error('Invalid spacing guidelines.')
  }
  if (netWeights !== undefined && !NetWeights.safeParse(netWeights).success) throw new Error('Invalid net weights.')
}
