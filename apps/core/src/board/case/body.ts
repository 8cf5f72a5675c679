import type { Manifold } from 'manifold-3d'

type Triple = [number, number, number]

/** A closed surface in millimetres; the corners of its triangles run counter-clockwise as seen from outside. */
export interface Body {
  name: string
  points: Triple[]
  /** Three numbers of points each. */
  triangles: Triple[]
}

export function bodyOf(name: string, solid: Manifold): Body {
  const { vertProperties, triVerts, numProp, numTri, numVert } = solid.getMesh()
  const triple = (from: ArrayLike<number>, at: number) => [from[at], from[at + 1], from[at + 2]] as Triple
  return {
    name,
    points: Array.from({ length: numVert }, (_, index) => triple(vertProperties, index * numProp)),
    triangles: Array.from({ length: numTri }, (_, index) => triple(triVerts, index * 3)),
  }
}

/** With y the other way round, from the frame of a design to the real thing. */
export const mirrored = ({ name, points, triangles }: Body): Body => ({
  name,
  points: points.map(([x, y, z]) => [x, 0 - y, z]),
  triangles: triangles.map(([a, b, c]) => [a, c, b]),
})

/** The file that slicers of 3D printers read, in its binary form. */
export function stl({ points, triangles }: Body): Uint8Array {
  const [HEAD, TRIANGLE] = [84, 50]
  const bytes = new Uint8Array(HEAD + triangles.length * TRIANGLE)
  const view = new DataView(bytes.buffer)
  view.setUint32(HEAD - 4, triangles.length, true)
  for (const [index, corners] of triangles.entries()) {
    // Normals stay 0: readers take them from the corners.
    const at = HEAD + index * TRIANGLE + 12
    for (const [corner, point] of corners.entries()) {
      for (const [axis, value] of points[point]!.entries()) view.setFloat32(at + corner * 12 + axis * 4, value, true)
    }
  }
  return bytes
}
