import type { Material, Object3D } from 'three'
import { MathUtils } from 'three'
import { isMesh, materialsOf } from '../three/materials.ts'
import type { MechanicalModelSource } from './model-source.ts'

export interface SceneLook {
  /** Parts of the case are shown. */
  caseVisible: boolean
  /** How far lids are lifted, in millimetres. */
  explode: number
  translucent: boolean
}

/** Puts a model where its item says. */
export function poseModel(object: Object3D, source: MechanicalModelSource, { caseVisible, explode }: SceneLook): void {
  const { position, rotation, scale, visible, kind } = source.item
  const [x, y, z] = rotation.map((degrees) => MathUtils.degToRad(degrees)) as [number, number, number]
  object.position.set(...position)
  object.rotation.set(x, y, z, 'XYZ')
  if (kind === 'lid') object.translateZ(explode)
  object.scale.setScalar(scale)
  object.visible = visible && (!source.enclosure || caseVisible)
}

const MOST_OPAQUE = 0.28

/** Makes materials see-through, and gives them back their own look. */
export class Translucency {
  readonly #own = new WeakMap<Material, Pick<Material, 'opacity' | 'transparent' | 'depthWrite'>>()

  apply(model: Object3D, isTranslucent: boolean): void {
    model.traverse((object) => {
      if (!isMesh(object)) return
      for (const material of materialsOf(object)) {
        const { opacity, transparent, depthWrite } = this.#own.get(material) ?? material
        this.#own.set(material, { opacity, transparent, depthWrite })
        const isTransparent = isTranslucent || transparent
        if (material.transparent !== isTransparent) material.needsUpdate = true // it is drawn by another program
        material.transparent = isTransparent
        material.opacity = isTranslucent ? Math.min(MOST_OPAQUE, opacity) : opacity
        material.depthWrite = !isTranslucent && depthWrite
      }
    })
  }
}
