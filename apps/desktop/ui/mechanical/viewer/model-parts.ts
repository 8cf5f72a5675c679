import { Box3, Color, type Material, type Mesh, type Object3D } from 'three'
import { BOARD_BODY, isMesh, materialsOf } from '../three/materials.ts'

/** The objects of each part, by its reference. */
export type ModelParts = ReadonlyMap<string, readonly Object3D[]>

const nameOf = ({ userData }: Object3D): string | null => {
  const name: unknown = userData['nativeComponentName']
  return typeof name === 'string' ? name : null
}

/** Finds the parts of a board in its model. Those without a body are left out. */
export function nativeModelParts(model: Object3D, references: readonly string[]): ModelParts {
  const known = new Set(references)
  const parts = new Map<string, Object3D[]>()
  model.updateWorldMatrix(true, true)
  model.traverse((object) => {
    const name = nameOf(object)
    if (name === null || !known.has(name) || new Box3().setFromObject(object).isEmpty()) return
    const objects = parts.get(name)
    if (objects) objects.push(object)
    else parts.set(name, [object])
  })
  return parts
}

/** The reference of the part to which an object belongs. */
export function modelPartReference(object: Object3D, parts: ModelParts): string | null {
  for (let at: Object3D | null = object; at; at = at.parent) {
    const name = nameOf(at)
    if (name !== null && parts.get(name)?.includes(at)) return name
  }
  return null
}

export function modelObjectVisible(object: Object3D): boolean {
  for (let at: Object3D | null = object; at; at = at.parent) if (!at.visible) return false
  return true
}

/** Shows a board with its parts or without them. Other models always stay whole. */
export class BoardComponentVisibility {
  readonly components: { mesh: Mesh; visible: boolean }[] = []

  constructor(model: Object3D) {
    const meshes: Mesh[] = []
    model.traverse((object) => isMesh(object) && meshes.push(object))
    const surfaceOf = ({ userData }: Mesh): unknown => userData['nativeBoardSurface']
    if (!meshes.some((mesh) => surfaceOf(mesh) === BOARD_BODY)) return
    for (const mesh of meshes) if (!surfaceOf(mesh)) this.components.push({ mesh, visible: mesh.visible })
  }

  setAssembled(isAssembled: boolean): void {
    for (const { mesh, visible } of this.components) mesh.visible = isAssembled && visible
  }
}

const [TINT, GLOW] = [new Color('#22d3ee'), new Color('#032f37')]
const STRENGTH = 0.35

/** Colours the selected part. Other parts may share its materials, so it gets copies of its own. */
export class ModelPartTint {
  readonly originals = new Map<Mesh, Material | Material[]>()
  clones: Material[] = []

  /** Tells how many meshes it has coloured. */
  apply(objects: readonly Object3D[]): number {
    this.clear()
    for (const object of objects) {
      object.traverse((mesh) => {
        if (!isMesh(mesh) || this.originals.has(mesh)) return
        this.originals.set(mesh, mesh.material)
        const tinted = materialsOf(mesh).map(tintedCopy)
        this.clones.push(...tinted)
        mesh.material = Array.isArray(mesh.material) ? tinted : tinted[0]!
      })
    }
    return this.originals.size
  }

  clear(): void {
    for (const [mesh, material] of this.originals) mesh.material = material
    for (const copy of this.clones) copy.dispose()
    this.originals.clear()
    this.clones = []
  }
}

function tintedCopy(material: Material): Material {
  const copy = material.clone() as Material & { color?: Color; emissive?: Color }
  copy.color?.lerp(TINT, STRENGTH) // one still sees which part it is
  copy.emissive?.copy(GLOW)
  return copy
}
