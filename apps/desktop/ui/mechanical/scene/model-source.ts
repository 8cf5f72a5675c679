import type { MechanicalItem, Vector } from '../assembly/assembly-items.ts'

interface Extent {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

/** A board of which no model exists: millimetres, as they stand in the board's file, where y points down. */
export interface BoardGeometry {
  outline: Extent
  holes: { x: number; y: number; diameterMm: number }[]
  parts: { ref: string; bounds: Extent; heightMm: number; bottom: boolean }[]
  connectors: { ref: string }[]
}

/** A box by its lowest corner and its sizes along X, Y and Z, in millimetres. */
export interface FitRegion {
  name?: string
  x: number
  y: number
  z: number
  width: number
  depth: number
  height: number
}

/**
 * One model given to a scene. Buffers and geometries are compared by identity: hand over the same ones as long as nothing
 * has changed in them. Of `guide`, `volume`, `post`, `board` and `data` the first that is there is drawn.
 */
export interface MechanicalModelSource {
  item: MechanicalItem
  /** An STL, OBJ or GLB file, as the extension of the item's path says. */
  data?: ArrayBuffer
  board?: BoardGeometry
  /** Of the board, 1.6 mm unless given. */
  thickness?: number
  /** A post for a screw; `diameter` is that of its hole. */
  post?: { outer: number; diameter: number; height: number }
  volume?: FitRegion
  volumeColor?: number
  /** Where a cable runs, straight from one point to another. */
  guide?: { from: Vector; to: Vector; color: number }
  /** The point of the model that comes to lie at the item's position. An import has its centre there. */
  origin?: Vector
  /** Part of the case. */
  enclosure?: boolean
  selectable?: boolean
  /** Parts of the case can be moved only if this is true, others unless it is false. */
  transformable?: boolean
}
