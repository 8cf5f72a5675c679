import type { BufferGeometry, Matrix4, Object3D } from 'three'
import { isMesh } from './materials.ts'
import { forEachPlace } from './mesh-places.ts'
import { placePoints } from './place-points.ts'
import { pointsOf } from './points-of.ts'
import { writeNormal } from './triangle-normal.ts'

/** In a model that is shown, and in one that is written. */
export const MAX_VERTICES = 6_000_000

/** How long they are in the file, in pairs of bytes. */
const [HEADER, TRIANGLE] = [42, 25]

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

  const file = new Uint16Array(HEADER + triangles * TRIANGLE)
  new DataView(file.buffer).setUint32(80, triangles, true)
  let at = HEADER
  visitPlaces(object, (geometry, matrix) => {
    at = writeTriangles(file, at, geometry, matrix)
  })
  return new Blob([file], { type: 'model/stl' })
}

function visitPlaces(root: Object3D, visit: (geometry: BufferGeometry, matrix: Matrix4) => void) {
  root.traverse((mesh) => isMesh(mesh) && forEachPlace(mesh, (matrix) => visit(mesh.geometry, matrix)))
}

const triangleCount = ({ index, attributes }: BufferGeometry) =>
  Math.floor((index ?? attributes['position']!).count / 3)

function writeTriangles(file: Uint16Array, at: number, geometry: BufferGeometry, matrix: Matrix4): number {
  const own = pointsOf(geometry)
  const points = new Float32Array(own.length)
  placePoints(own, matrix, points)
  const corners = geometry.index?.array
  const isMirrored = matrix.determinant() < 0
  // Its normal, then its corners. In the file they lie where no number of four bytes can be written.
  const triangle = new Float32Array(12)
  const pairs = new Uint16Array(triangle.buffer)
  const end = triangleCount(geometry) * 3
  for (let corner = 0; corner < end; corner += 3) {
    const second = isMirrored ? corner + 2 : corner + 1
    const third = isMirrored ? corner + 1 : corner + 2
    const a = (corners ? corners[corner]! : corner) * 3
    const b = (corners ? corners[second]! : second) * 3
    const c = (corners ? corners[third]! : third) * 3
    writeNormal(points, a, b, c, triangle, 0)
    for (let axis = 0; axis < 3; axis++) {
      triangle[3 + axis] = points[a + axis]!
      triangle[6 + axis] = points[b + axis]!
      triangle[9 + axis] = points[c + axis]!
    }
    for (let pair = 0; pair < pairs.length; pair++) file[at + pair] = pairs[pair]!
    at += TRIANGLE
  }
  return at
}
