/*
 * Turns a source, be it a described shape or the bytes of a file, into a group that a scene can
 * show. `decodeModel` gets the content from `contentOf`, which chooses a shape or a file reader,
 * or for boards through `boardOf`, which joins meshes and shares the result between callers.
 * Whatever comes back passes one check of size and bounds before its origin is moved to zero. The
 * item's own position and scale are not applied here.
 */
import { Box3, Group, Mesh, MeshStandardMaterial, type Object3D, DoubleSide, Vector3 } from 'three'
import { modelFormat } from '../assembly/assembly-items.ts'
import { disposeModel } from '../three/dispose-model.ts'
import { enclosurePreviewMaterial, isMesh, materialsOf, prepareBoardPreviewMaterials } from '../three/materials.ts'
import { batchPcbGeometry } from '../three/merge-board.ts'
import { readGlb } from '../three/read-glb.ts'
import { readObj } from '../three/read-obj.ts'
import { readStl } from '../three/read-stl.ts'
import { MAX_VERTICES } from '../three/stl-file.ts'
import type { MechanicalModelSource } from './model-source.ts'
import { sharedBoard } from './shared-boards.ts'
import { boardModel, guideModel, postModel, volumeModel } from './model-shapes.ts'

/**
 * Makes what a source shows: millimetres, Z up, its origin at zero. `batch` leaves few meshes of a board, which then draws
 * many times faster.
 */
export async function decodeModel(source: MechanicalModelSource, batch = true): Promise<Group> {
  const model = new Group()
  const content = batch && source.item.kind === 'board' ? await boardOf(source) : await contentOf(source)
  if (content) model.add(content)

  let vertices = 0
  model.traverse((object) => {
    if (!isMesh(object)) return
    object.castShadow = true
    // Counted per mesh, so a geometry that two meshes use counts twice.
    vertices += object.geometry.getAttribute('position').count
  })
  const box = new Box3().setFromObject(model)
  // A source without content ends here too, since an empty group has an empty box. The check for
  // finite numbers catches NaN, which `isEmpty` lets through.
  if (vertices > MAX_VERTICES || box.isEmpty() || ![...box.min, ...box.max].every(Number.isFinite)) {
    disposeModel(model)
    throw new Error('Model geometry is empty, invalid or too complex (limit: 6 million vertices).')
  }
  // An import is centred: one that spans 10 to 30 along X is moved by -20. Other kinds keep their
  // zero, and an origin given by the source goes before both.
  const own = source.item.kind === 'import' ? box.getCenter(new Vector3()) : new Vector3()
  const origin = source.origin ? new Vector3(...source.origin) : own
  // `add` takes the children away from `model`. The offset sits on this inner group, which leaves
  // the transform of the returned group free for the caller.
  const moved = new Group().add(...model.children)
  moved.position.copy(origin).negate()
  return model.add(moved)
}

/** A board in few meshes. */
function boardOf(source: MechanicalModelSource): Promise<Object3D> {
  const read = async () => {
    const board = new Group()
    const content = await contentOf(source)
    if (content) board.add(content)
    batchPcbGeometry(board)
    return board
  }
  // `read` is handed over and not called, so that a board already read needn't be read again.
  // Sharing goes by the file's data; a board drawn from its geometry has none and is built each
  // time.
  return source.data ? sharedBoard(source.data, read) : read()
}

async function contentOf(source: MechanicalModelSource): Promise<Object3D | undefined> {
  const { guide, volume, volumeColor, post, board, thickness, data } = source
  // The first field that is set wins, so a source with both a volume and data shows the volume.
  if (guide) return guideModel(guide)
  if (volume) return volumeModel(volume, volumeColor)
  if (post) return postModel(post)
  if (board) return boardModel(board, thickness)
  return data && fileModel(data, source)
}

async function fileModel(data: ArrayBuffer, source: MechanicalModelSource): Promise<Object3D> {
  const { path, kind } = source.item
  switch (modelFormat(path)) {
    case 'stl':
      return new Mesh(readStl(data), materialOf(source))
    case 'obj':
      return objModel(data, materialOf(source))
    case 'glb': {
      const model = await readGlb(data, 'Use a self-contained GLB with embedded textures and buffers.')
      if (kind === 'board') prepareBoardPreviewMaterials(model)
      // From metres with Y up.
      model.scene.scale.setScalar(1000)
      // Maps (x, y, z) to (x, -z, y): the height becomes Z.
      model.scene.rotation.x = Math.PI / 2
      return model.scene
    }
    default:
      throw new Error('This model format is not supported in the assembly viewer.')
  }
}

function objModel(data: ArrayBuffer, material: MeshStandardMaterial): Object3D {
  const model = readObj(data)
  model.traverse((object) => {
    if (!isMesh(object)) return
    // The parsed materials are released before the shared one takes their place, as the mesh no
    // longer refers to them afterwards.
    for (const parsed of materialsOf(object)) parsed.dispose()
    object.material = material
  })
  return model
}

function materialOf({ enclosure, item: { kind } }: MechanicalModelSource): MeshStandardMaterial {
  if (enclosure || kind === 'base' || kind === 'lid') return enclosurePreviewMaterial()
  const color = kind === 'import' ? '#aeb7bd' : '#a5adb2'
  // `DoubleSide` keeps triangles visible that face away from the camera.
  return new MeshStandardMaterial({ color, roughness: 0.42, metalness: 0.18, side: DoubleSide })
}
