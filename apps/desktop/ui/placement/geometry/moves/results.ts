import type { Point } from '@orvenix/common/polygons'
import type { PlacementFinding } from '../collisions/findings.ts'

/** Where a part stands: x and y in millimetres, and its angle. */
export type PartPose = [x: number, y: number, angle: number]

/** What came of pushing parts apart. */
export interface RelaxResult {
  timedOut: boolean
  /** Of the session as it stands when they are asked for. */
  readonly issues: PlacementFinding[]
  /** The parts that stand elsewhere than before. */
  moved: string[]
}

/** Between a selected part `a` and the nearest other one. */
export type ClearanceGap = { a: string; b: string; ref: string; distance: number } & (
  | { overlap: true }
  | { overlap: false; from: Point; to: Point }
)

/** An estimated connection between the pads of two parts. */
export interface NetEdge {
  name: string
  a: { id: string; xy: Point }
  b: { id: string; xy: Point }
  length: number
}

/** A wish about distances that isn't met. It never blocks anything. */
export type PlacementGuideline =
  | { kind: 'edge-guideline'; ids: [string]; targetMm: number; text: string }
  | { kind: 'spacing-guideline'; ids: [string, string]; gapMm: number; targetMm: number; text: string }

export interface PlacementAnalysis {
  findings: PlacementFinding[]
  guidelines: PlacementGuideline[]
  edges: NetEdge[]
  /** Of all edges, in millimetres. */
  length: number
}

export const EMPTY_ANALYSIS: PlacementAnalysis = { findings: [], guidelines: [], edges: [], length: 0 }

/** What a proposal changes. */
export interface PlacementReview {
  /** `from` is null for a new part. */
  changed: { id: string; ref: string; from: PartPose | null; to: PartPose }[]
  added: PlacementFinding[]
  resolved: PlacementFinding[]
  /** How many findings there are after it. */
  remaining: number
}

/** A part that shares a net with the selection. */
export interface ConnectedNeighbor {
  id: string
  ref: string
  net: string
  distance: number
}
