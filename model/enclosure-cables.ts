import type { CableRouteSearch, SpacePoint } from '@orvenix/common/cable-route'
import type { EnclosureDesign } from './enclosure.ts'

/** A cable between two connectors: whether it is long enough, and how it may run. */
export type CableAssessment = NonNullable<EnclosureDesign['connections']>[number] & {
  /** Where it begins and ends; null without such a connector. */
  a: SpacePoint | null
  b: SpacePoint | null
  /** The straight way. */
  distance: number | null
  /** Null when no way was looked for. */
  route: CableRouteSearch | null
  /** With its slack; null when there is no way. */
  required: number | null
  reachable: boolean
}
