/*
 * Joins sibling meshes that look alike, one parent at a time, so that the rest of the tree keeps
 * its shape. `isBatchable` sorts out the children that have to stay, `batchKey` groups the others,
 * and `merge` replaces each group of two or more. The old geometries are collected over the whole
 * tree and disposed of at the end, because meshes under different parents may share one.
 */
import { type BufferGeometry, InterleavedBufferAttribute, type Material, Mesh, type Object3D } from 'three'
import { joinGeometries, layoutOf } from './join-geometries.ts'
import { isMesh } from './materials.ts'

type PlainMesh = Mesh<BufferGeometry, Material>

/**
 * Makes one mesh of the many small ones beside each other that look alike: each costs the browser a call at every drawing.
 * Parts, which have names, stay by themselves.
 */
export function batchPreviewMeshes(root: Object3D): void {
  // The parents are listed first, since changing children during the walk would upset it.
  const parents: Object3D[] = []
  root.traverse((object) => object.children.length > 1 && parents.push(object))
  const retired = new Set<BufferGeometry>()
  for (const parent of parents) {
    const groups = new Map<string, PlainMesh[]>()
    for (const child of parent.children) {
      if (!isBatchable(child)) continue
      const key = batchKey(child)
      const group = groups.get(key)
      if (group) group.push(child)
      else groups.set(key, [child])
    }
    for (const group of groups.values()) {
      if (group.length < 2) continue
      for (const { geometry } of group) retired.add(geometry)
      parent.remove(...group)
      parent.add(merge(group))
    }
  }
  root.traverse((object) => isMesh(object) && retired.delete(object.geometry)) // others still use it
  for (const geometry of retired) geometry.dispose()
}

function isBatchable(child: Object3D): child is PlainMesh {
  if (!isMesh(child) || 'isSkinnedMesh' in child || 'isInstancedMesh' in child) return false
  const { geometry, material, children, visible, userData } = child
  // See-through meshes are sorted by distance when drawn, which one joined mesh would prevent.
  if (children.length > 0 || !visible || Array.isArray(material) || material.transparent) return false
  if (typeof userData['nativeComponentName'] === 'string') return false
  const { groups, morphAttributes, drawRange, attributes } = geometry
  if (groups.length > 0 || Object.keys(morphAttributes).length > 0) return false
  if (drawRange.start !== 0 || drawRange.count !== Infinity) return false
  if (Object.values(attributes).some((attribute) => attribute instanceof InterleavedBufferAttribute)) return false
  // The determinant below and `merge` later both read this matrix, which may lag behind position,
  // rotation and scale.
  child.updateMatrix()
  return child.matrix.determinant() > 0 // a mirrored mesh would show its inside
}

function batchKey(mesh: PlainMesh): string {
  const { geometry, material } = mesh
  const { renderOrder, layers, castShadow, receiveShadow, frustumCulled } = mesh
  const look = [renderOrder, layers.mask, castShadow, receiveShadow, frustumCulled]
  // Materials count by identity: two with equal colours still make two groups.
  return [material.uuid, geometry.index !== null, ...look, layoutOf(geometry)].join()
}

function merge(meshes: PlainMesh[]): Mesh {
  const first = meshes[0]!
  const { name, userData, renderOrder, castShadow, receiveShadow, frustumCulled } = first
  // A mesh has a `geometry` and a `matrix`, so it serves as a placed geometry itself. Its local
  // matrix is enough, as the joined mesh goes under the same parent.
  const merged = new Mesh(joinGeometries(meshes), first.material)
  merged.layers.mask = first.layers.mask
  return Object.assign(merged, {
    name,
    userData: { ...userData },
    renderOrder,
    castShadow,
    receiveShadow,
    frustumCulled,
  })
}
