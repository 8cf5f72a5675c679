import { type BufferGeometry, type InstancedMesh, type Material, type Object3D, Texture } from 'three'
import { materialsOf } from './materials.ts'

/** Gives back what a model holds in the memory of the graphics card. Lines and points hold as much as meshes do. */
export function disposeModel(root: Object3D): void {
  const [geometries, materials, textures] = [new Set<BufferGeometry>(), new Set<Material>(), new Set<Texture>()]
  root.traverse((object) => {
    if (!isDrawn(object)) return
    if ('isInstancedMesh' in object) (object as unknown as InstancedMesh).dispose()
    geometries.add(object.geometry)
    for (const material of materialsOf(object)) materials.add(material)
  })
  for (const material of materials) {
    for (const value of Object.values(material) as unknown[]) if (value instanceof Texture) textures.add(value)
    material.dispose()
  }
  for (const geometry of geometries) geometry.dispose()
  for (const texture of textures) texture.dispose()
}

const isDrawn = (
  object: Object3D,
): object is Object3D & { geometry: BufferGeometry; material: Material | Material[] } =>
  'geometry' in object && 'material' in object
