import type { BufferGeometry, Matrix4, Object3D } from 'three'
import { isMesh } from './materials.ts'
import { forEachPlace } from './mesh-places.ts'
import { pointsOf } from './points-of.ts'

/** In a model that is shown, and in one that is written. */
export const MAX_VERTICES = 6_000_000

const [HEADER_BYTES, TRIANGLE_BYTES] = [84, 50]

/** Writes what is drawn of a model, where it lies in the scene, as a binary STL. Mirrored parts keep their outside out. */
export function worldStl(object: Object3D): Blob {
  object.updateWorldMatrix(true, true)
  let [meshes, vertices, triangles] = [0, 0, 0]
  visitPlaces(object, (geometry) => {
    meshes += 1
    vertices += geometry.getAttribute('position').count
    triangles += triangleCount(geometry)
    if (vertices > MAX_VERTICES) {
      throw new Error('The transformed model is too complex to export (limit: 6 million vertices).')
    }
  })
  if (meshes === 0) throw new Error('The imported model has no mesh geometry to export.')

  const file = new DataView(new ArrayBuffer(HEADER_BYTES + triangles * TRIANGLE_BYTES))
  file.setUint32(80, triangles, true)
  let at = HEADER_BYTES
  visitPlaces(object, (geometry, matrix) => {
    at = writeTriangles(file, at, geometry, matrix)
  })
  return new Blob([file.buffer], { type: 'model/stl' })
}

function visitPlaces(root: Object3D, visit: (geometry: BufferGeometry, matrix: Matrix4) => void) {
  root.traverse((mesh) => isMesh(mesh) && forEachPlace(mesh, (matrix) => visit(mesh.geometry, matrix)))
}

const triangleCount = ({ index, attributes }: BufferGeometry) =>
  Math.floor((index ?? attributes['position']!).count / 3)

function writeTriangles(file: DataView, at: number, geometry: BufferGeometry, matrix: Matrix4): number {
  const points = pointsOf(geometry)
  const index = geometry.index?.array
  const [a, b, c, , d, e, f, , g, h, i, , u, v, w] = matrix.elements
  const placed = new Float32Array(points.length)
  for (let at = 0; at < points.length; at += 3) {
    const [x, y, z] = [points[at]!, points[at + 1]!, points[at + 2]!]
    placed[at] = a * x + d * y + g * z + u
    placed[at + 1] = b * x + e * y + h * z + v
    placed[at + 2] = c * x + f * y + i * z + w
  }
  const [second, third] = matrix.determinant() < 0 ? [2, 1] : [1, 2]
  const end = triangleCount(geometry) * 3
  for (let corner = 0; corner < end; corner += 3) {
    const from = (offset: number) => (index ? index[corner + offset]! : corner + offset) * 3
    writeTriangle(file, at, placed, from(0), from(second), from(third))
    at += TRIANGLE_BYTES
  }
  return at
}

function writeTriangle(file: DataView, at: number, points: Float32Array, a: number, b: number, c: number) {
  const [x, y, z] = [points[a]!, points[a + 1]!, points[a + 2]!]
  const [ux, uy, uz] = [points[b]! - x, points[b + 1]! - y, points[b + 2]! - z]
  const [vx, vy, vz] = [points[c]! - x, points[c + 1]! - y, points[c + 2]! - z]
  const [nx, ny, nz] = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx]
  const length = Math.sqrt(nx * nx + ny * ny + nz * nz) || 1
  file.setFloat32(at, nx / length, true)
  file.setFloat32(at + 4, ny / length, true)
  file.setFloat32(at + 8, nz / length, true)
  let next = at + 12
  for (const point of [a, b, c]) {
    for (let axis = 0; axis < 3; axis++, next += 4) file.setFloat32(next, points[point + axis]!, true)
  }
}
