import { type BufferGeometry, Matrix4, type Mesh, type Object3D, Ray, type TypedArray, Vector3 } from 'three'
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
export function pickModel(ray: Ray, models: readonly Object3D[]): ModelHit | undefined {
  let nearest = Infinity
  let hit: Mesh | undefined
  const inverse = new Matrix4()
  const own = new Ray()
  for (const model of models) {
    model.traverseVisible((mesh) => {
      if (!isMesh(mesh)) return
      const { geometry } = mesh
      if (!geometry.boundingBox) geometry.computeBoundingBox()
      forEachPlace(mesh, (matrix) => {
        // The direction stays as long as it is in the scene, so that distances in all meshes can be compared.
        inverse.copy(matrix).invert()
        own.origin.copy(ray.origin).applyMatrix4(inverse)
        own.direction.copy(ray.origin).add(ray.direction).applyMatrix4(inverse).sub(own.origin)
        if (!own.intersectsBox(geometry.boundingBox!)) return
        const distance = distanceTo(geometry, own, nearest)
        if (distance >= nearest) return
        nearest = distance
        hit = mesh
      })
    })
  }
  return hit && { mesh: hit, point: ray.at(nearest, new Vector3()) }
}

/** Infinity if the ray misses the surface within the limit. */
function distanceTo(geometry: BufferGeometry, ray: Ray, limit: number): number {
  let index = indices.get(geometry)
  if (!index) indices.set(geometry, (index = searchIndex(geometry)))
  const { points, corners, cornerCount, boxes } = index
  const [origin, direction] = [ray.origin.toArray(), ray.direction.toArray()]
  let nearest = limit
  for (let chunk = 0; chunk * 6 < boxes.length; chunk++) {
    if (!meetsBox(boxes, chunk * 6, origin, direction, nearest)) continue
    const end = Math.min(cornerCount, (chunk + 1) * CHUNK)
    for (let corner = chunk * CHUNK; corner + 2 < end; corner += 3) {
      const a = corners ? corners[corner]! : corner
      const b = corners ? corners[corner + 1]! : corner + 1
      const c = corners ? corners[corner + 2]! : corner + 2
      nearest = Math.min(nearest, distanceToTriangle(points, a * 3, b * 3, c * 3, ray))
    }
  }
  return nearest < limit ? nearest : Infinity
}

function searchIndex(geometry: BufferGeometry): SearchIndex {
  const points = pointsOf(geometry)
  const corners = geometry.index?.array
  const cornerCount = corners?.length ?? points.length / 3
  const boxes = new Float32Array(Math.ceil(cornerCount / CHUNK) * 6)
  for (let box = 0; box < boxes.length; box += 6) {
    boxes.fill(Infinity, box, box + 3)
    boxes.fill(-Infinity, box + 3, box + 6)
    const first = (box / 6) * CHUNK
    const end = Math.min(cornerCount, first + CHUNK)
    for (let corner = first; corner < end; corner++) {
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

function meetsBox(boxes: Float32Array, at: number, origin: number[], direction: number[], limit: number): boolean {
  let enter = 0
  let leave = limit
  for (let axis = 0; axis < 3; axis++) {
    const low = boxes[at + axis]! - origin[axis]!
    const high = boxes[at + axis + 3]! - origin[axis]!
    const along = direction[axis]!
    if (along === 0) {
      if (low > 0 || high < 0) return false
    } else {
      enter = Math.max(enter, Math.min(low / along, high / along))
      leave = Math.min(leave, Math.max(low / along, high / along))
    }
  }
  return enter <= leave
}

/**
 * Both faces count: files of other programs often have them the wrong way round. The method is that of Möller and Trumbore.
 * Here and in other loops over all triangles, numbers aren't taken out of arrays in pairs: that is slow until it is compiled.
 */
function distanceToTriangle(points: ArrayLike<number>, a: number, b: number, c: number, { origin, direction }: Ray) {
  const x = points[a]!
  const y = points[a + 1]!
  const z = points[a + 2]!
  const ux = points[b]! - x
  const uy = points[b + 1]! - y
  const uz = points[b + 2]! - z
  const vx = points[c]! - x
  const vy = points[c + 1]! - y
  const vz = points[c + 2]! - z
  const px = direction.y * vz - direction.z * vy
  const py = direction.z * vx - direction.x * vz
  const pz = direction.x * vy - direction.y * vx
  const scale = ux * px + uy * py + uz * pz
  const tx = origin.x - x
  const ty = origin.y - y
  const tz = origin.z - z
  const u = (tx * px + ty * py + tz * pz) / scale
  if (!(u >= 0 && u <= 1)) return Infinity // also where the ray runs along the triangle
  const qx = ty * uz - tz * uy
  const qy = tz * ux - tx * uz
  const qz = tx * uy - ty * ux
  const v = (direction.x * qx + direction.y * qy + direction.z * qz) / scale
  if (!(v >= 0 && u + v <= 1)) return Infinity
  const distance = (vx * qx + vy * qy + vz * qz) / scale
  return distance >= 0 ? distance : Infinity
}
