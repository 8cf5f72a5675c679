import { createHash } from 'node:crypto'
import type { Pose } from '@orvenix/common/kicad/pose'
import type { BoardPart } from '../pcb/scene.ts'
import { MATERIAL_LIST, type Material } from '../render/materials.ts'
import { Mesh, type Vec } from '../render/mesh.ts'
import { addPart, inOwnDirections } from '../render/parts.ts'
import { partBody } from './bodies.ts'

/** What of a part is made of one material, in millimetres. */
export interface PartSurface {
  material: Material
  positions: number[]
  normals: number[]
  indices: number[]
}

export interface PartShape {
  surfaces: PartSurface[]
  /** Parts of the same shape have the same. */
  key: string
  /** How far it reaches above the board's surface. */
  height: number
}

/** Builds a part in its own directions, whatever its place on the board: equal parts are equal shapes then. */
class OwnMesh extends Mesh {
  constructor() {
    super([0, 0])
  }
  override stand(_pose: Pose, _z: number, up: 1 | -1) {
    super.stand({ x: 0, y: 0, angle: 0 }, 0, up)
  }
}

/** The body of a part as its package mostly looks; undefined when nothing shows what it looks like. */
export function partShape(part: BoardPart, thickness: number): PartShape | undefined {
  const mesh = new OwnMesh()
  if (!addPart(mesh, part, thickness)) return undefined
  const facing = part.flipped ? -1 : 1
  let height = 0
  for (let at = 2; at < mesh.positions.length; at += 3) height = Math.max(height, mesh.positions[at]! * facing)
  addFirstPin(mesh, part, height)
  const surfaces = byMaterial(mesh)
  const hash = createHash('sha1')
  for (const { material, positions } of surfaces) {
    hash.update(String(MATERIAL_LIST.indexOf(material))).update(new Float32Array(positions))
  }
  return { surfaces, key: hash.digest('hex'), height }
}

/** A dot on chips, in the corner of their first pin. */
function addFirstPin(mesh: Mesh, part: BoardPart, top: number) {
  const first = part.pads.findIndex(({ number }) => number === '1' || number === 'A1')
  const body = partBody(part)
  if (first < 0 || !body || part.pads.length < 4 || !/^(U|IC|Q)\d/.test(part.ref)) return
  const { pads, x1, y1, x2, y2 } = inOwnDirections({ ...part, pads: [part.pads[first]!] }, body)
  const [pad] = pads
  const inset = Math.min(0.9, Math.min(x2 - x1, y2 - y1) * 0.2)
  if (!pad) return
  const x = Math.max(x1 + inset, Math.min(x2 - inset, pad.x))
  const y = Math.max(y1 + inset, Math.min(y2 - inset, pad.y))
  const rim = Array.from({ length: 12 }, (_, index): Vec => {
    const angle = (index * Math.PI) / 6
    return [x + Math.cos(angle) * inset * 0.4, y + Math.sin(angle) * inset * 0.4, top + 0.02]
  })
  mesh.face(rim, [0, 0, 1], 'tin')
}

function byMaterial({ positions, normals, corners, materials }: Mesh): PartSurface[] {
  const surfaces = new Map<number, PartSurface & { known: Map<number, number> }>()
  for (const [at, point] of corners.entries()) {
    const number = materials[Math.floor(at / 3)]!
    let surface = surfaces.get(number)
    if (!surface) {
      surface = { material: MATERIAL_LIST[number]!, positions: [], normals: [], indices: [], known: new Map() }
      surfaces.set(number, surface)
    }
    let own = surface.known.get(point)
    if (own === undefined) {
      own = surface.positions.length / 3
      surface.known.set(point, own)
      for (let axis = point * 3; axis < point * 3 + 3; axis++) {
        // Turning a part back leaves traces that would tell equal ones apart.
        surface.positions.push(Math.round(positions[axis]! * 1000) / 1000)
        surface.normals.push(normals[axis]!)
      }
    }
    surface.indices.push(own)
  }
  return [...surfaces.values()]
}
