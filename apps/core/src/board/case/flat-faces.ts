import type { Body } from './body.ts'

export type Vector = readonly [x: number, y: number, z: number]

/** Between two points of a body. */
export type Edge = [from: number, to: number]

export interface Face {
  normal: Vector
  /** The outer edges first, then those of each hole. */
  loops: Edge[][]
}

/** Joins triangles that lie beside each other in one plane. */
export function flatFaces({ points, triangles }: Body): Face[] {
  const normals = triangles.map(([a, b, c]) =>
    unit(crossed(difference(points[b]!, points[a]!), difference(points[c]!, points[a]!))),
  )
  const edgeKey = (from: number, to: number) => from * points.length + to
  /** The triangle at each edge, in the direction in which it runs around it. */
  const owner = new Map<number, number>()
  for (const [index, [a, b, c]] of triangles.entries()) {
    owner.set(edgeKey(a, b), index).set(edgeKey(b, c), index).set(edgeKey(c, a), index)
  }
  const faceOf = new Map<number, number>()
  const faces: number[][] = []
  for (const first of triangles.keys()) {
    if (faceOf.has(first)) continue
    const members = [first]
    faceOf.set(first, first)
    for (const member of members) {
      for (const [from, to] of around(triangles[member]!)) {
        const other = owner.get(edgeKey(to, from))
        if (other === undefined || faceOf.has(other) || !isFlat(normals[first]!, normals[other]!)) continue
        faceOf.set(other, first)
        members.push(other)
      }
    }
    faces.push(members)
  }

  return faces.map((members) => {
    const face = members[0]!
    const isInside = ([from, to]: Edge) => faceOf.get(owner.get(edgeKey(to, from))!) === face
    const open = new Map(
      members
        .flatMap((member) => around(triangles[member]!).filter((edge) => !isInside(edge)))
        .map((edge) => [edgeKey(...edge), edge]),
    )
    const loops: Edge[][] = []
    for (const [key, start] of open) {
      const loop = [start]
      open.delete(key)
      for (;;) {
        // Turns around the end of the last edge, through all triangles of the face that lie there.
        let next = after(triangles[owner.get(edgeKey(...loop.at(-1)!))!]!, loop.at(-1)!)
        while (isInside(next)) next = after(triangles[owner.get(edgeKey(next[1], next[0]))!]!, [next[1], next[0]])
        if (!open.delete(edgeKey(...next))) break
        loop.push(next)
      }
      loops.push(loop)
    }
    const normal = normals[face]!
    const area = (loop: Edge[]) => {
      const [origin] = loop[0]!
      const parts = loop.map(([from, to]) =>
        crossed(difference(points[from]!, points[origin]!), difference(points[to]!, points[origin]!)),
      )
      return parts.reduce((sum, part) => sum + dot(part, normal), 0)
    }
    return { normal, loops: loops.toSorted((a, b) => area(b) - area(a)) }
  })
}

const around = ([a, b, c]: readonly [number, number, number]): Edge[] => [
  [a, b],
  [b, c],
  [c, a],
]

/** The edge that follows another in a triangle. */
const after = (triangle: readonly [number, number, number], [, to]: Edge): Edge => [
  to,
  triangle[(triangle.indexOf(to) + 1) % 3]!,
]

const isFlat = (a: Vector, b: Vector) => dot(a, b) > 1 - 1e-7

export const difference = (a: Vector, b: Vector): Vector => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
const dot = (a: Vector, b: Vector) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
const crossed = (a: Vector, b: Vector): Vector => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

export function unit(vector: Vector): Vector {
  const length = Math.hypot(...vector) || 1
  return [vector[0] / length, vector[1] / length, vector[2] / length]
}
