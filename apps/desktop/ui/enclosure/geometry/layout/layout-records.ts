import type { Box } from '@orvenix/common/polygons'
import type { Edge, EnclosureDesign } from '@orvenix/model/enclosure'
import type { CableAssessment } from '@orvenix/model/enclosure-cables'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import type { PortAperture } from '@orvenix/model/enclosure-ports'

/** "compact" looks for the smallest case, "assembly" for room between the boards, "ports" for ports on few walls. */
export type LayoutGoal = 'compact' | 'assembly' | 'ports'

/** Room that a board takes: seen from above about the board's own origin, its heights those in the case. */
export interface Region extends Box {
  minZ: number
  maxZ: number
}

/** An external connector of a board that has been turned. */
export interface LayoutPort {
  ref: string
  bounds: Box
  /** Where it looks. */
  edge: Edge
  aperture: PortAperture
  /** The only wall that will do. */
  wall?: Edge
  /** How far its plug reaches in from outside the wall. */
  reach?: number
  height: number
  bottom: boolean
}

/** One way in which a board may be turned. */
export interface LayoutOption {
  /** Whether the board keeps its place. */
  fixed: boolean
  board: EnclosureBoardInput
  rotation: number
  /** The board with its parts. */
  rect: Box
  /** The same with the wall that its openings need beside them. */
  wallRect: Box
  /** The height of its underside. */
  z: number
  top: number
  obstacleRegions: Region[]
  ports: LayoutPort[]
}

/** A board at its place: `x` and `y` count from the corner of the inside. */
export interface PlacedBoard extends LayoutOption {
  x: number
  y: number
  /** Its `rect` at that place. */
  world: Box
}

export interface EnclosureLayoutProposal {
  goal: LayoutGoal
  search: {
    /** Sizes times orders, with those that could be passed over. */
    attempts: number
    /** Layouts in which everything fits. */
    feasible: number
    /** In how many orders the boards were placed. */
    orders: number
    /** How many sizes were tried. */
    dimensions: number
  }
  /** Between two boards, in millimetres. */
  boardGap: number
  /** How many walls have openings of boards. */
  wallCount: number
  cables: CableAssessment[]
  design: EnclosureDesign
  externalPorts: number
  /** External ports that reach their wall. */
  openingsAdded: number
  /** A sentence for each that doesn't. */
  unresolved: string[]
  notes: string[]
}

/** The one message to the worker that arranges boards. */
export interface EnclosureLayoutRequest {
  design: EnclosureDesign
  boards: EnclosureBoardInput[]
  /** Without one, all are searched for. */
  goal?: LayoutGoal
}

/** Its reply holds one for each goal. */
export type EnclosureLayoutChoice = { goal: LayoutGoal } & (
  | { proposal: EnclosureLayoutProposal; error?: undefined }
  | { proposal?: undefined; error: string }
)
