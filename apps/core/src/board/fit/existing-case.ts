import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { Manifold, ManifoldToplevel } from 'manifold-3d'
import type { Body } from '../case/body.ts'

type Source = NonNullable<EnclosureDesign['source']>

/** In triangles: a file of 50 MB holds a million. */
const MOST = 1_000_000

/**
 * A case that somebody has already, where it lies in its design. Files show the real thing, so their y points up, while a
 * design counts it downwards.
 */
export function existingCase(file: Uint8Array, { scale, position, rotation }: Source): Body {
  const corners = cornersOf(file)
  const [a, b, c] = rotation.map((degrees) => (degrees * Math.PI) / 180) as [number, number, number]
  const points = new Map<string, number>()
  const body: Body = { name: 'Base', points: [], triangles: [] }
  const pointAt = (at: number) => {
    const [x, y, z] = [corners[at]! * scale, -corners[at + 1]! * scale, corners[at + 2]! * scale]
    const key = `${x},${y},${z}`
    const known = points.get(key)
    if (known !== undefined) return known
    // About z first, then y, then x, as the scene does it.
    const [x1, y1] = [x * Math.cos(c) - y * Math.sin(c), x * Math.sin(c) + y * Math.cos(c)]
    const [x2, z1] = [x1 * Math.cos(b) + z * Math.sin(b), z * Math.cos(b) - x1 * Math.sin(b)]
    const [y2, z2] = [y1 * Math.cos(a) - z1 * Math.sin(a), y1 * Math.sin(a) + z1 * Math.cos(a)]
    points.set(key, body.points.length)
    return body.points.push([x2 + position[0], y2 + position[1], z2 + position[2]]) - 1
  }
  for (let at = 0; at < corners.length; at += 9) {
    // A mirrored surface runs the other way round.
    const triangle: [number, number, number] = [pointAt(at), pointAt(at + 6), pointAt(at + 3)]
    if (new Set(triangle).size === 3) body.triangles.push(triangle)
  }
  return body
}

/** An STL file in either of its forms: nine numbers a triangle. */
function cornersOf(file: Uint8Array): ArrayLike<number> {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  const count = file.length >= 84 ? view.getUint32(80, true) : 0
  const isBinary = count > 0 && file.length >= 84 + 50 * count
  if (isBinary && count > MOST) throw new Error(`This STL file has more than ${MOST.toLocaleString('en')} triangles.`)
  const numbers = isBinary
    ? Array.from({ length: count * 9 }, (_, at) => view.getFloat32(96 + Math.floor(at / 9) * 50 + (at % 9) * 4, true))
    : [...new TextDecoder().decode(file).matchAll(/^\s*vertex\s+(\S+)\s+(\S+)\s+(\S+)/gm)].flatMap(([, ...xyz]) =>
        xyz.map(Number),
      )
  if (numbers.length === 0 || numbers.length % 9 !== 0 || !numbers.every(Number.isFinite)) {
    throw new Error('This is no STL file, or it is damaged.')
  }
  return numbers
}

/** Undefined when its surface isn't closed: nobody can tell the walls of such a case from its inside. */
export function solidOf({ Manifold, Mesh }: ManifoldToplevel, { points, triangles }: Body): Manifold | undefined {
  try {
    const mesh = new Mesh({
      numProp: 3,
      vertProperties: Float32Array.from(points.flat()),
      triVerts: Uint32Array.from(triangles.flat()),
    })
    mesh.merge()
    const solid = new Manifold(mesh)
    if (solid.volume() > 0) return solid
    solid.delete()
    return undefined
  } catch {
    return undefined // the library only takes closed surfaces
  }
}
