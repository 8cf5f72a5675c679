import { acceleratedRaycast, MeshBVH } from 'three-mesh-bvh'

/** A search tree for every mesh, which takes longer to build than many picks without one. */
export const searchTrees = (/** @type {import('three').Mesh[]} */ meshes) => {
  const trees = meshes.map(({ geometry }) => new MeshBVH(geometry, { maxLeafSize: 10 }))
  return {
    'three-mesh-bvh': (/** @type {import('three').Raycaster} */ caster) => {
      caster.firstHitOnly = true
      /** @type {import('three').Intersection[]} */
      const hits = []
      for (const [at, mesh] of meshes.entries()) {
        Object.assign(mesh.geometry, { boundsTree: trees[at] })
        acceleratedRaycast.call(mesh, caster, hits)
      }
      return hits.sort((a, b) => a.distance - b.distance)[0]
    },
  }
}
