import { grown } from '@orvenix/common/polygons'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { Manifold, ManifoldToplevel } from 'manifold-3d'
import { type Body, stl } from '../case/body.ts'
import { listed } from '../case/case-warnings.ts'
import { solids } from '../pcb/areas.ts'
import type { DesignBoard } from './design-plan.ts'
import { fitQuestion, issue, type NamedRoom } from './issues.ts'

type Source = NonNullable<EnclosureDesign['source']>

/** In triangles: a file of 50 MB holds a million. */
const MOST = 1_000_000
/** Parts are compared as boxes, which are wider than they. */
const PLAY = 0.3
/** In cubic millimetres. */
const LEAST = 0.5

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

export interface CheckedCase {
  mesh: Uint8Array
  isClosed: boolean
  issues: EnclosureFitIssue[]
}

/** Whether parts of the boards stand in the material of an existing case. */
export async function checkExistingCase(
  file: Uint8Array,
  design: EnclosureDesign,
  boards: DesignBoard[],
): Promise<CheckedCase> {
  if (!design.source) throw new Error('Choose the enclosure file first.')
  const body = existingCase(file, design.source)
  const library = await solids()
  const made: { delete(): void }[] = []
  const keep = <T extends { delete(): void }>(one: T) => {
    made.push(one)
    return one
  }
  try {
    const solid = solidOf(library, body)
    if (!solid) {
      const message = "The surface of this file isn't closed, so nobody can tell its walls from its inside."
      return { mesh: stl(body), isClosed: false, issues: [issue('review', 'import-coverage', message)] }
    }
    keep(solid)
    const issues = fitQuestion(design, boards).boards.flatMap(({ path, rooms, placed }): EnclosureFitIssue[] => {
      const onTop = new Set(placed.parts.filter(({ bottom }) => !bottom).map(({ ref }) => ref))
      const hit = rooms.filter((room) => {
        const { minX, minY, maxX, maxY } = grown(room, -PLAY)
        // Of what stands on a board only thin wires reach below it.
        const low = onTop.has(room.name) ? Math.max(room.minZ, placed.z) : room.minZ
        const size: [number, number, number] = [maxX - minX, maxY - minY, room.maxZ - low - 2 * PLAY]
        if (size.some((length) => length <= 0)) return false
        const box = keep(keep(library.Manifold.cube(size)).translate(minX, minY, low + PLAY))
        return keep(solid.intersect(box)).volume() > LEAST
      })
      if (hit.length === 0) return []
      const names = listed(hit.map(({ name }: NamedRoom) => (name === 'Board' ? 'the board' : name)))
      return [
        issue('error', 'shell-surface', `${path}: the material of the case stands where ${names} should be.`, hit),
      ]
    })
    const note = 'The surface of your case was compared with the boxes around the parts.'
    return { mesh: stl(body), isClosed: true, issues: [...issues, issue('review', 'shell-coverage', note)] }
  } finally {
    for (const one of made) one.delete()
  }
}

function solidOf({ Manifold, Mesh }: ManifoldToplevel, { points, triangles }: Body): Manifold | undefined {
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
