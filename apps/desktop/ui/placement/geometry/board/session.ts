import type { FootprintPart } from '@orvenix/common/kicad/footprint'
import { pose } from '@orvenix/common/kicad/pose'
import type { KicadList } from '@orvenix/common/kicad/tree'
import type { Polygon } from '@orvenix/common/polygons'
import type { EdgeAnchor } from './anchors.ts'
import type { NetWeights, ReservedArea, SpacingGuidelines } from './settings.ts'

export type { EdgeAnchor } from './anchors.ts'
export type { ReservedArea, SpacingGuidelines } from './settings.ts'

/** The longest text of a board or a session that is opened. */
export const MAX_PLACEMENT_BYTES = 20 * 1024 * 1024
export const MAX_PARTS = 1500

export interface PlacementPart extends FootprintPart {
  /** Parts with the same group move as one. */
  group?: string
  anchor?: EdgeAnchor
  /** It may reach beyond the edge to which it is anchored. */
  overhang?: boolean
  /** What its board says of it, once it has another footprint or value here. */
  onBoard?: PartOnBoard
}

export type PartOnBoard = Pick<FootprintPart, 'x' | 'y' | 'angle' | 'value' | 'footprint'>

/** What its board says of a part, whatever was changed here. Older drafts don't know it of a part whose footprint was replaced. */
export const partOnBoard = ({ onBoard, node, value, footprint }: PlacementPart): PartOnBoard =>
  onBoard ?? { ...pose(node), value, footprint }

/** The board's rectangle, `x` and `y` being its corner with the smallest coordinates. */
export interface BoardRectangle {
  x: number
  y: number
  w: number
  h: number
}

/**
 * What the placement editor works on, in millimetres as the board's file has them. An edit works on `copySession`, in place.
 * Trees (`root`, `outline`, a part's `node`), outlines and what was read from a node are shared by all copies: nobody changes
 * them, others take their place.
 */
export interface PlacementSession {
  schema: 'placement-lab/v5'
  name: string
  /**
   * The board as it was read, without what is written anew or has to be made anew when parts have moved: footprints,
   * tracks, zones. They are most of a file, and each edit and draft would carry them along.
   */
  root: KicadList
  parts: PlacementPart[]
  board: BoardRectangle
  /** What is drawn on Edge.Cuts. */
  outline: KicadList[]
  /** The board has no outline: its rectangle stands in for one. */
  outlineInferred: boolean
  resized: boolean
  /** The outline of a resized board. */
  contours?: Polygon[]
  contourRoles?: ('outer' | 'hole')[]
  /** Always 0. Older sessions enforced distances between parts and to edges, which are guidelines now. */
  clearance: number
  edgeClearance: number
  spacingGuidelines: SpacingGuidelines
  reservedAreas?: ReservedArea[]
  netWeights?: NetWeights
}

/** The copy that an edit works on. */
export function copySession(session: PlacementSession): PlacementSession {
  const { parts, board, spacingGuidelines, reservedAreas, netWeights } = session
  return {
    ...session,
    parts: parts.map((part) => (part.anchor ? { ...part, anchor: { ...part.anchor } } : { ...part })),
    board: { ...board },
    spacingGuidelines: { ...spacingGuidelines },
    ...(reservedAreas && { reservedAreas: reservedAreas.map((area) => ({ ...area })) }),
    ...(netWeights && { netWeights: { ...netWeights } }),
  }
}
