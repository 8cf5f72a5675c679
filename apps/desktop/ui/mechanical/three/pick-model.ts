import { type BufferGeometry, Matrix4, type Mesh, type Object3D, type Ray, type TypedArray, Vector3 } from 'three'
import { isMesh } from './materials.ts'
import { forEachPlace } from './mesh-places.ts'
import { pointsOf } from './points-of.ts'

export interface ModelHit {
  mesh: Mesh
  /** In the scene. */
  point: Vector3
}

/** What a geometry is searched by. The boxes lie around each chunk: the lowest corner, then the highest. */
interface SearchIndex {
  points: ArrayLike<number>
  corners: TypedArray | undefined
  cornerCount: number
  boxes: Float32Array
}

/** So many corners of triangles are looked at together. Neighbours in a file mostly lie beside each other in the model, too. */
const CHUNK = 64 * 3

const indices = new WeakMap<BufferGeometry, SearchIndex>()

/** The nearest surface that a ray meets in what is visible of some models. Their matrices have to be up to date. */
export function pickModel({ origin, direction }: Ray, models: readonly Object3D[]): ModelHit | undefined {
  let [nearest, hit] = [Infinity, undefined as Mesh | undefined]
  const inverse = new Matrix4()
  const [start, end] = [new Vector3(), new Vector3()]
  for (const model of models) {
    model.traverseVisible((mesh) => {
      if (!isMesh(mesh)) return
      forEachPlace(mesh, (matrix) => {
        inverse.copy(matrix).invert()
        start.copy(origin).applyMatrix4(inverse)
        end.copy(origin).add(direction).applyMatrix4(inverse)
        // As long as a step in the scene, so distances in all meshes are alike.
        const step = end.sub(start)
        const distance = distanceTo(mesh.geometry, start.toArray(), step.toArray(), nearest)
        if (distance < nearest) [nearest, hit] = [distance, mesh]
      })
    })
  }
  return hit && { mesh: hit, point: origin.clone().addScaledVector(direction, nearest) }
}

type Numbers = readonly [number, number, number]

/** How many steps it is from the start to the surface; Infinity if the ray misses it within the limit. */
function distanceTo(geometry: BufferGeometry, start: Numbers, step: Numbers, limit: number): number {
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  const { min, max } = geometry.boundingBox!
  if (!meetsBox([...min.toArray(), ...max.toArray()], 0, start, step, limit)) return Infinity
  let index = indices.get(geometry)
  if (!index) indices.set(geometry, (index = searchIndex(geometry)))
  const { points, corners, cornerCount, boxes } = index
  let nearest = limit
  for (let chunk = 0; chunk * 6 < boxes.length; chunk++) {
    if (!meetsBox(boxes, chunk * 6, start, step, nearest)) continue
    const end = Math.min(cornerCount, (chunk + 1) * CHUNK)
    for (let corner = chunk * CHUNK; corner + 2 < end; corner += 3) {
      const a = (corners ? corners[corner]! : corner) * 3
      const b = (corners ? corners[corner + 1]! : corner + 1) * 3
      const c = (corners ? corners[corner + 2]! : corner + 2) * 3
      const distance = distanceToTriangle(points, a, b, c, start, step)
      if (distance < nearest) nearest = distance
    }
  }
  return nearest < limit ? nearest : Infinity
}

function searchIndex(geometry: BufferGeometry): SearchIndex {
  const [points, corners] = [pointsOf(geometry), geometry.index?.array]
  const cornerCount = corners?.length ?? points.length / 3
  const boxes = new Float32Array(Math.ceil(cornerCount / CHUNK) * 6)
  for (let box = 0; box < boxes.length; box += 6) {
    boxes.fill(Infinity, box, box + 3)
    boxes.fill(-Infinity, box + 3, box + 6)
    const first = (box / 6) * CHUNK
    for (let corner = first; corner < Math.min(cornerCount, first + CHUNK); corner++) {
      const point = (corners ? corners[corner]! : corner) * 3
      for (let axis = 0; axis < 3; axis++) {
        const value = points[point + axis]!
        if (value < boxes[box + axis]!) boxes[box + axis] = value
        if (value > boxes[box + axis + 3]!) boxes[box + axis + 3] = value
      }
    }
  }
  return { points, corners, cornerCount, boxes }
}

function meetsBox(boxes: ArrayLike<number>, at: number, start: Numbers, step: Numbers, limit: number): boolean {
  let [enter, leave] = [0, limit]
  for (let axis = 0; axis < 3; axis++) {
    const [low, high] = [boxes[at + axis]! - start[axis]!, boxes[at + axis + 3]! - start[axis]!]
    const along = step[axis]!
    if (along === 0) {
      if (low > 0 || high < 0) return false
      continue
    }
    enter = Math.max(enter, Math.min(low / along, high / along))
    leave = Math.min(leave, Math.max(low / along, high / along))
  }
  return enter <= leave
}

/** Both faces count: files of other programs often have them the wrong way round. (Möller and Trumbore) */
function distanceToTriangle(
  points: ArrayLike<number>,
  a: number,
  b: number,
  c: number,
  [sx, sy, sz]: Numbers,
  [dx, dy, dz]: Numbers,
): number {
  const [x, y, z] = [points[a]!, points[a + 1]!, points[a + 2]!]
  const [ux, uy, uz] = [points[b]! - x, points[b + 1]! - y, points[b + 2]! - z]
  const [vx, vy, vz] = [points[c]! - x, points[c + 1]! - y, points[c + 2]! - z]
  const [px, py, pz] = [dy * vz - dz * vy, dz * vx - dx * vz, dx * vy - dy * vx]
  const scale = ux * px + uy * py + uz * pz
  const [tx, ty, tz] = [sx - x, sy - y, sz - z]
  const u = (tx * px + ty * py + tz * pz) / scale
  if (!(u >= 0 && u <= 1)) return Infinity // also where the ray runs along the triangle
  const [qx, qy, qz] = [ty * uz - tz * uy, tz * ux - tx * uz, tx * uy - ty * ux]
  const v = (dx * qx + dy * qy + dz * qz) / scale
  if (!(v >= 0 && u + v <= 1)) return Infinity
  const distance = (vx * qx + vy * qy + vz * qz) / scale
  return distance >= 0 ? distance : Infinity
}
