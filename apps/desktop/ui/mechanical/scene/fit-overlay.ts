/*
 * Builds the marks for how boards fit into a case: red boxes with bright edges for conflicts, and
 * a dashed outline for usable space. A region is its lowest corner and its size, which `placeOf`
 * turns into a matrix for a cube of size 1. Since depth is ignored, the render orders 19 to 21
 * decide which mark covers which.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  EdgesGeometry,
  Group,
  InstancedMesh,
  LineBasicMaterial,
  LineDashedMaterial,
  LineSegments,
  Matrix4,
  MeshBasicMaterial,
  Quaternion,
  Vector3,
} from 'three'
import { joinGeometries } from '../three/join-geometries.ts'
import type { FitRegion } from './model-source.ts'

const DRAWN_OVER = { depthTest: false, depthWrite: false, toneMapped: false }

const numbersOf = ({ x, y, z, width, depth, height }: FitRegion) => [x, y, z, width, depth, height]

/** Marks, through everything, where boards and their case get in each other's way. */
export function createFitOverlay(regions: readonly FitRegion[]): Group {
  // Keyed by all six numbers, so a region given twice is drawn once and its see-through red
  // doesn't add up.
  const boxes = new Map<string, Matrix4>()
  for (const region of regions) {
    // Regions that are flat, negative or not finite are left out, and out of `regionCount` too.
    const isBox = numbersOf(region).every(Number.isFinite) && region.width > 0 && region.depth > 0 && region.height > 0
    if (isBox) boxes.set(numbersOf(region).join(), placeOf(region))
  }
  const overlay = new Group()
  overlay.name = 'fit-risk-overlay'
  overlay.userData['regionCount'] = boxes.size
  if (boxes.size === 0) return overlay

  const cube = new BoxGeometry()
  const red = new MeshBasicMaterial({ color: '#f34b42', transparent: true, opacity: 0.24, ...DRAWN_OVER })
  const bodies = new InstancedMesh(cube, red, boxes.size)
  for (const [at, place] of [...boxes.values()].entries()) bodies.setMatrixAt(at, place)
  // The bounds cover the instances where they stand, so they are computed after the matrices are
  // set.
  bodies.computeBoundingBox()
  bodies.computeBoundingSphere()
  bodies.renderOrder = 20

  const edges = cubeEdges()
  const lines = new LineSegments(
    joinGeometries([...boxes.values()].map((matrix) => ({ geometry: edges, matrix }))),
    new LineBasicMaterial({ color: '#ff584e', ...DRAWN_OVER }),
  )
  lines.renderOrder = 21
  return overlay.add(bodies, lines)
}

/** The space that a case leaves inside. */
export function usableSpaceOutline(space: FitRegion): LineSegments {
  const outline = new LineSegments(
    cubeEdges().applyMatrix4(placeOf(space)),
    new LineDashedMaterial({
      color: '#7eacbc',
      dashSize: 2,
      gapSize: 1,
      transparent: true,
      opacity: 0.7,
      ...DRAWN_OVER,
    }),
  )
  // Dashes follow the distance along a line. It is measured after the cube got its real size, or 2
  // and 1 would not be lengths of the region.
  outline.computeLineDistances()
  outline.renderOrder = 19
  return outline
}

function cubeEdges(): BufferGeometry {
  const cube = new BoxGeometry()
  const edges = new EdgesGeometry(cube)
  cube.dispose()
  return edges
}

function placeOf({ x, y, z, width, depth, height }: FitRegion): Matrix4 {
  // With x = 10 and width = 20 the middle is 20, and the scaled cube covers 10 to 30.
  const middle = new Vector3(x + width / 2, y + depth / 2, z + height / 2)
  return new Matrix4().compose(middle, new Quaternion(), new Vector3(width, depth, height))
}
