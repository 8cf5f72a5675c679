import { messageOf } from '@orvenix/common/message-of'
import { Box3, type Group, type Object3D, type Ray, type Vector3 } from 'three'
import { disposeModel } from '../three/dispose-model.ts'
import { pickModel } from '../three/pick-model.ts'
import { decodeModel } from './decode-model.ts'
import type { MechanicalModelSource } from './model-source.ts'

interface LoadedModel {
  source: MechanicalModelSource
  object: Group
}

/** What can't be shown, and why. */
interface RefusedModel {
  source: MechanicalModelSource
  reason: string
}

interface ModelChange {
  /** Models came or went. */
  hasChanged: boolean
  /** One line for each model that can't be shown. */
  errors: string[]
}

/** The models of a scene, by the id of their item. */
export class SceneModels extends Map<string, LoadedModel> {
  readonly #parent: Object3D
  /** By the id of their item as well. They aren't read again as long as they are the same. */
  #refused = new Map<string, RefusedModel>()
  #generation = 0

  constructor(parent: Object3D) {
    super()
    this.#parent = parent
  }

  /** Reads what is new in a list, and then shows just what stands in it. Null if another list has come meanwhile. */
  async replace(sources: readonly MechanicalModelSource[]): Promise<ModelChange | null> {
    const generation = ++this.#generation
    const decoded = new Map<string, Group>()
    const refused = new Map<string, RefusedModel>()
    for (const source of sources) {
      const { id } = source.item
      const loaded = this.get(id)
      if (loaded && showsTheSame(loaded.source, source)) continue
      const before = this.#refused.get(id)
      if (before && showsTheSame(before.source, source)) {
        refused.set(id, before)
        continue
      }
      try {
        decoded.set(id, await decodeModel(source))
      } catch (error) {
        refused.set(id, { source, reason: messageOf(error) })
      }
      if (generation !== this.#generation) {
        for (const object of decoded.values()) disposeModel(object)
        return null
      }
    }

    this.#refused = refused
    const named = new Set(sources.map(({ item }) => item.id))
    const gone = [...this.keys()].filter((id) => !named.has(id) || refused.has(id) || decoded.has(id))
    for (const id of gone) this.#remove(id)
    for (const source of sources) {
      const object = decoded.get(source.item.id) ?? this.get(source.item.id)?.object
      if (!object) continue
      if (!object.parent) this.#parent.add(object)
      this.set(source.item.id, { source, object })
    }
    const errors = sources.flatMap(({ item }) => {
      const refusal = refused.get(item.id)
      return refusal ? `${item.name}: ${refusal.reason}` : []
    })
    return { hasChanged: gone.length > 0 || decoded.size > 0, errors }
  }

  /** Around all visible models. */
  extent(): Box3 {
    const box = new Box3()
    for (const { object } of this.values()) if (object.visible) box.expandByObject(object)
    return box
  }

  /** Which model a ray meets first, and where. */
  pick(ray: Ray): { id: string; point: Vector3 } | null {
    const selectable = [...this].filter(([, { source }]) => source.selectable !== false)
    const hit = pickModel(
      ray,
      selectable.map(([, { object }]) => object),
    )
    const owner = hit && selectable.find(([, { object }]) => object.getObjectById(hit.mesh.id))
    return owner ? { id: owner[0], point: hit.point } : null
  }

  /** Also of models that are still being read. */
  dispose(): void {
    this.#generation += 1
    for (const id of this.keys()) this.#remove(id)
  }

  #remove(id: string) {
    const { object } = this.get(id)!
    object.removeFromParent()
    disposeModel(object)
    this.delete(id)
  }
}

/** Files and boards are compared by identity: their owners keep them as long as nothing has changed. */
function showsTheSame(old: MechanicalModelSource, next: MechanicalModelSource): boolean {
  const ownShape = ({ post, volume, volumeColor, guide, thickness, origin }: MechanicalModelSource) =>
    JSON.stringify([post, volume, volumeColor, guide, thickness, origin])
  return old.data === next.data && old.board === next.board && ownShape(old) === ownShape(next)
}
