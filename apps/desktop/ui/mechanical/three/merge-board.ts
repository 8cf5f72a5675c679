import { Box3, type BufferGeometry, Matrix4, Mesh, type Material, type Object3D } from 'three'
import { joinGeometries, layoutOf, type PlacedGeometry } from './join-geometries.ts'
import { isMesh } from './materials.ts'

type PlainMesh = Mesh<BufferGeometry, Material>

/**
 * Makes a few large meshes of the many small ones of a board, wherever they lie in it. Its parts can't be told from each
 * other any more: for that there is `batchPreviewMeshes`.
 */
export function batchPcbGeometry(root: Object3D): void {
  root.updateWorldMatrix(true, true)
  const toRoot = root.matrixWorld.clone().invert()
  const groups = new Map<string, (PlacedGeometry & { mesh: PlainMesh })[]>()
  root.traverseVisible((object) => {
    if (object === root || !isMergeable(object)) return
    const { geometry } = object
    const placed = { mesh: object, geometry, matrix: new Matrix4().multiplyMatrices(toRoot, object.matrixWorld) }
    const plane = planeOf(placed, object.material)
    if (plane === undefined) return
    const key = [object.material.id, geometry.index !== null, layoutOf(geometry), object.renderOrder, plane].join()
    const group = groups.get(key)
    if (group) group.push(placed)
    else groups.set(key, [placed])
  })

  const retired = new Set<BufferGeometry>()
  for (const group of groups.values()) {
    if (group.length < 2) continue
    const { material, renderOrder } = group[0]!.mesh
    const merged = new Mesh(joinGeometries(group), material)
    root.add(Object.assign(merged, { name: 'PCB surfaces', renderOrder }))
    for (const { mesh, geometry } of group) {
      mesh.removeFromParent()
      retired.add(geometry)
    }
  }
  root.traverse((object) => isMesh(object) && retired.delete(object.geometry)) // others still use it
  for (const geometry of retired) geometry.dispose()
  removeEmptyNodes(root)
}

function isMergeable(object: Object3D): object is PlainMesh {
  if (!isMesh(object) || 'isSkinnedMesh' in object || 'isInstancedMesh' in object) return false
  const { geometry, material, children } = object
  const { start, count } = geometry.drawRange
  return (
    children.length === 0 && // they would go with it
    !Array.isArray(material) &&
    Object.keys(geometry.morphAttributes).length === 0 &&
    start === 0 &&
    count === Infinity
  )
}

/**
 * See-through surfaces are drawn from the farthest to the nearest, so only those in one plane can become one. Undefined for
 * those that lie in none.
 */
function planeOf({ geometry, matrix }: PlacedGeometry, { transparent }: Material): string | undefined {
  if (!transparent) return 'solid'
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  const { min, max } = new Box3().copy(geometry.boundingBox!).applyMatrix4(matrix)
  const axis = (['x', 'y', 'z'] as const).find((axis) => max[axis] - min[axis] < 1e-9)
  return axis && `${axis}:${min[axis].toFixed(9)}`
}

function removeEmptyNodes({ children }: Object3D) {
  for (const child of children) removeEmptyNodes(child)
  const isNode = ({ type }: Object3D) => type === 'Group' || type === 'Object3D'
  for (const child of children.filter((child) => isNode(child) && child.children.length === 0)) child.removeFromParent()
}
