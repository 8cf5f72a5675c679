import { type Color, DoubleSide, type Material, type Mesh, MeshStandardMaterial, type Object3D } from 'three'

/** What a case is made of. It belongs to the caller. */
export const enclosurePreviewMaterial = () =>
  new MeshStandardMaterial({ color: '#b4bcc2', roughness: 0.55, metalness: 0.05, side: DoubleSide })

/** The body of a board among its own surfaces. */
export const BOARD_BODY = 'board_PCB'

/** In the views' light, what lies under the solder mask would look faded beside the parts. */
const MASKED = new Set([BOARD_BODY, 'board_copper', 'board_soldermask'])

/** Copper, print and the like lie in nodes named like this. A number is added to names that occur twice. */
const BOARD_NODE = /^(board_[A-Za-z]+)(_\d+)?$/

/**
 * Marks the surfaces of the board itself, by which they are told from its parts, and mends materials whose maker said
 * nothing about them: they would count as rough metal, which is nearly black.
 */
export function prepareBoardPreviewMaterials({ scene }: { scene: Object3D }): void {
  markSurfaces(scene, undefined)
  const masks = new Set<Material>()
  scene.traverse((object) => {
    if (isMesh(object) && MASKED.has(String(object.userData['nativeBoardSurface']))) {
      for (const material of materialsOf(object)) masks.add(material)
    }
  })
  for (const material of masks) if (material instanceof MeshStandardMaterial) material.color.multiplyScalar(0.5)
  for (const material of standardMaterials(scene)) {
    if (material.metalness === 1 && material.roughness === 1 && !material.metalnessMap) {
      material.metalness = 0.1
      material.roughness = 0.6
    }
  }
}

function markSurfaces(object: Object3D, above: string | undefined) {
  const surface = BOARD_NODE.exec(object.name)?.[1] ?? above
  if (surface && isMesh(object)) object.userData['nativeBoardSurface'] = surface
  for (const child of object.children) markSurfaces(child, surface)
}

export const isMesh = (object: Object3D): object is Mesh => 'isMesh' in object

export const materialsOf = ({ material }: { material: Material | Material[] }): Material[] =>
  Array.isArray(material) ? material : [material]

function standardMaterials(model: Object3D): Set<MeshStandardMaterial> {
  const found = new Set<MeshStandardMaterial>()
  model.traverse((object) => {
    if (!isMesh(object)) return
    for (const material of materialsOf(object)) if (material instanceof MeshStandardMaterial) found.add(material)
  })
  return found
}

/** Without gloss, a board that is looked at from straight above has the same clear colours all over. */
export class BoardInspectionMaterials {
  readonly #looks: { material: MeshStandardMaterial; color: Color; roughness: number; metalness: number }[]

  constructor(model: Object3D) {
    this.#looks = [...standardMaterials(model)].map((material) => {
      const { roughness, metalness } = material
      return { material, color: material.color.clone(), roughness, metalness }
    })
  }

  setFlat(isFlat: boolean): void {
    for (const { material, color, roughness, metalness } of this.#looks) {
      material.color.copy(color).multiplyScalar(isFlat ? 1.6 : 1) // that light is weaker
      material.roughness = isFlat ? 1 : roughness
      material.metalness = isFlat ? 0 : metalness
    }
  }

  dispose(): void {
    this.#looks.length = 0
  }
}
