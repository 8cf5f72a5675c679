import { Mesh, type Object3D } from 'three'
import { enclosurePreviewMaterial, prepareBoardPreviewMaterials } from './materials.ts'
import { batchPreviewMeshes } from './merge-meshes.ts'
import { readGlb } from './read-glb.ts'
import { readObj } from './read-obj.ts'
import { readStl } from './read-stl.ts'

/** Reads a saved model. Its path tells the format: STL, OBJ, else GLB. What it fails with is for the user. */
export async function loadModel(bytes: ArrayBuffer, path: string): Promise<Object3D> {
  if (/\.stl$/i.test(path)) return stlModel(bytes)
  if (/\.obj$/i.test(path)) return readObj(bytes)

  const model = await readGlb(bytes, 'This model references another file. Use a self-contained GLB for preview.')
  const { scene, parser, animations } = model
  prepareBoardPreviewMaterials(model)
  const { nodes = [] } = parser.json as { nodes?: { name?: unknown }[] }
  scene.traverse((object) => {
    // The library changes names: the file's own are the references of parts.
    const node = parser.associations.get(object)?.nodes
    const name = node === undefined ? undefined : nodes[node]?.name
    object.userData['nativeComponentName'] = typeof name === 'string' ? name : null
  })
  if (animations.length === 0) batchPreviewMeshes(scene)
  return scene
}

function stlModel(bytes: ArrayBuffer): Object3D {
  const geometry = readStl(bytes)
  if (!geometry.getAttribute('position')?.count) {
    geometry.dispose()
    throw new Error('This STL contains no triangles to display. Choose another file, or replace it and retry.')
  }
  const mesh = new Mesh(geometry, enclosurePreviewMaterial())
  mesh.rotation.x = -Math.PI / 2 // its z is up
  return mesh
}
