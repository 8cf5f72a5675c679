import { type Node, NodeIO, type Primitive, type Scene, type TypedArray } from '@gltf-transform/core'
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { lightOf, type Material } from './materials.ts'
import type { Mesh, Vec } from './mesh.ts'

/** Marks the parts of a model that have their real shapes. All others have the body that their package mostly has. */
export const REAL_SHAPE = { realShape: true }

/** More would keep the painter busy for minutes. The finest parts go without. */
const MOST_TRIANGLES = 500_000

/** How many steps the directions of a bent surface are told apart by. */
const BENDS = 16

/** The parts of a saved model that look real in it, by their references. */
export async function realParts(glb: Uint8Array): Promise<Map<string, Node[]>> {
  const parts = new Map<string, Node[]>()
  let room = MOST_TRIANGLES
  const sized = (await scenesIn(glb))
    .flatMap((scene) => scene.listChildren())
    .filter((node) => node.getExtras().realShape === true && primitivesOf(node).every(isWhole))
    .map((node) => ({ node, triangles: primitivesOf(node).reduce((sum, primitive) => sum + sizeOf(primitive), 0) }))
  for (const { node, triangles } of sized.toSorted((a, b) => a.triangles - b.triangles)) {
    room -= triangles
    if (room < 0) break
    parts.set(node.getName(), [...(parts.get(node.getName()) ?? []), node])
  }
  return parts
}

/** The file may have come with a project from elsewhere. */
async function scenesIn(glb: Uint8Array): Promise<Scene[]> {
  try {
    return (await new NodeIO().readBinary(glb)).getRoot().listScenes()
  } catch {
    throw new Error(`${BOARD_MODEL_PATH} is damaged. Make the 3D model anew.`)
  }
}

/** Adds a part where it stands in the model. */
export function addRealPart(mesh: Mesh, nodes: Node[]): void {
  mesh.stand({ x: 0, y: 0, angle: 0 }, 0, 1)
  for (const node of nodes) {
    const matrix = node.getWorldMatrix()
    for (const { primitive, corners } of primitivesOf(node)) {
      const positions = vectors(primitive, 'POSITION', matrix, 1000)
      const normals = vectors(primitive, 'NORMAL', matrix, 1)
      const first = mesh.points(positions, normals)
      const material = mesh.tint(materialOf(primitive))
      // What faces one way counts as flat: the painter needs fewer looks at it.
      const before = mesh.surface
      for (let at = 0; at < corners.length; at += 3) {
        const [x, y, z] = (normals[corners[at]!] ?? [0, 0, 1]).map((part) => Math.round((part + 1) * (BENDS / 2)))
        mesh.surface = before + 1 + (x! * (BENDS + 1) + y!) * (BENDS + 1) + z!
        mesh.triangle(first + corners[at]!, first + corners[at + 1]!, first + corners[at + 2]!, material)
      }
      mesh.surface = before + (BENDS + 1) ** 3 + 1
    }
  }
}

/** In triangles. Points that no triangle has take their time as well. */
const sizeOf = ({ primitive, corners }: Surface) =>
  Math.max(corners.length, primitive.getAttribute('POSITION')?.getCount() ?? 0) / 3

/** Whether each corner is there, and faces somewhere. */
function isWhole({ primitive, corners }: Surface): boolean {
  const [points, normals] = ['POSITION', 'NORMAL'].map((name) => primitive.getAttribute(name)?.getCount() ?? 0)
  return points === normals && corners.every((corner: number) => corner < points!)
}

interface Surface {
  primitive: Primitive
  corners: TypedArray
}

const primitivesOf = (node: Node): Surface[] =>
  (node.getMesh()?.listPrimitives() ?? []).map((primitive) => ({
    primitive,
    corners: primitive.getIndices()?.getArray() ?? new Uint16Array(),
  }))

/** A model's vectors as the board counts: z up, y towards its lower edge. */
function vectors(primitive: Primitive, name: 'POSITION' | 'NORMAL', m: ArrayLike<number>, scale: number): Vec[] {
  const array = primitive.getAttribute(name)?.getArray() ?? []
  const isPlace = name === 'POSITION' ? 1 : 0
  return Array.from({ length: array.length / 3 }, (_, index) => {
    const [x, y, z] = [array[index * 3]!, array[index * 3 + 1]!, array[index * 3 + 2]!]
    const along = (row: number) => (m[row]! * x + m[4 + row]! * y + m[8 + row]! * z + m[12 + row]! * isPlace) * scale
    return [along(0), along(2), along(1)]
  })
}

/** Models of parts show metal as a plain colour: the grey and the golden one of KiCad's libraries. */
const METALS = [lightOf('#d2d1c7'), lightOf('#dbbc7e')]

const BLACK = 0.03

function materialOf(primitive: Primitive): Material {
  const [red, green, blue] = primitive.getMaterial()?.getBaseColorFactor() ?? [0.5, 0.5, 0.5]
  const colour: Material['colour'] = [red, green, blue]
  const metal = METALS.some((known) => known.every((part, at) => Math.abs(part - colour[at]!) < 0.03))
  const isBlack = Math.max(...colour) < BLACK // the plastic of chips, on which their names are printed
  return { colour, roughness: metal ? 0.3 : 0.4, metal, ...(isBlack && { texture: 'marks' }) }
}
