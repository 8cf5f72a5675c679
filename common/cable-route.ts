export interface SpacePoint {
  x: number
  y: number
  z: number
}

export interface CableRoute {
  points: SpacePoint[]
  length: number
  bends: number
}

export interface CableRouteSearch {
  /** The shortest that was found. */
  route: CableRoute | null
  /** How many ways were looked at. */
  tested: number
  /** Whether there were too many for all of them. */
  limited: boolean
}
