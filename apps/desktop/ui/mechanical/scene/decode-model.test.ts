/*
 * Checks how models are decoded, shared, measured, refused and replaced, on small files that are
 * made in memory. `boardGlb` writes a board in the axes and metres of glTF, and `boxOf` and
 * `measured` reduce a result to a few rounded numbers, so that a wrong scale, turn, origin or
 * facing shows up as a wrong number. The last test runs one `SceneModels` through a series of
 * lists, where each step builds on what the step before has left.
 */
import { Document, NodeIO } from '@gltf-transform/core'
import { Box3, BoxGeometry, Group, InstancedMesh, type Object3D, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { mechanicalItem } from '../assembly/assembly-items.ts'
import { worldStl } from '../three/stl-file.ts'
import { decodeModel } from './decode-model.ts'
import { MechanicalScene } from './mechanical-scene.ts'
import type { BoardGeometry } from './model-source.ts'
import { SceneModels } from './scene-models.ts'

/** A box of 10 × 1.6 × 20 mm in metres, its corner at zero: 10 to the right, 1.6 up, 20 towards the board's lower edge. */
async function boardGlb(): Promise<ArrayBuffer> {
  const document = new Document()
  const buffer = document.createBuffer()
  const box = new BoxGeometry(0.01, 0.0016, 0.02).translate(0.005, 0.0008, 0.01)
  const position = document.createAccessor().setType('VEC3').setBuffer(buffer)
  position.setArray(new Float32Array(box.getAttribute('position').array))
  const index = document.createAccessor().setType('SCALAR').setBuffer(buffer)
  index.setArray(new Uint16Array(box.index!.array))
  const half = document.createPrimitive().setAttribute('POSITION', position).setIndices(index)
  half.setMaterial(document.createMaterial())
  const scene = document.createScene()
  // Two nodes share one primitive, the second 10 mm to the right. The whole board is therefore 20
  // × 1.6 × 20 mm, and there is more than one mesh to join.
  for (const x of [0, 0.01]) {
    scene.addChild(
      document.createNode(`R${x}`).setMesh(document.createMesh().addPrimitive(half)).setTranslation([x, 0, 0]),
    )
  }
  // `slice` copies just the written bytes, so that the buffer has nothing before or after them.
  return (await new NodeIO().writeBinary(document)).slice().buffer
}

const text = (content: string) => new TextEncoder().encode(content).slice().buffer

/**
 * Rounds to hundredths. Adding 0 turns -0 into 0, which `toEqual` would tell apart.
 */
const boxOf = (model: Object3D) => {
  const { min, max } = new Box3().setFromObject(model)
  return [min, max].map((corner) => corner.toArray().map((value) => Math.round(value * 100) / 100 + 0))
}

/** What the triangles of an STL enclose (below zero if they face inwards), and its lowest Y. */
async function measured(stl: Blob) {
  const file = new DataView(await stl.arrayBuffer())
  let [volume, minY] = [0, Infinity]
  // A binary STL starts with a header of 80 bytes and a count of 4. Each triangle then takes 50
  // bytes: a normal of 12, three corners of 12 and 2 bytes at the end.
  for (let at = 84; at < file.byteLength; at += 50) {
    const [a, b, c] = [12, 24, 36].map((from) => {
      const [x, y, z] = [0, 4, 8].map((axis) => file.getFloat32(at + from + axis, true))
      return new Vector3(x, y, z)
    })
    // This is the signed volume of the tetrahedron between a triangle and the origin. Over a
    // closed surface, what lies outside cancels out: the board gives 20 × 20 × 1.6 = 640.
    volume += a!.dot(b!.cross(c!)) / 6
    // One corner is enough for a box, because the triangles of its lowest face lie wholly at that
    // Y.
    minY = Math.min(minY, a!.y)
  }
  return [Math.round(volume), Math.round(minY)]
}

test('a board is as it is made, also when it is saved, and is drawn in one piece', async () => {
  const item = mechanicalItem('renders/board.glb', 'board')
  const board = await decodeModel({ item, data: await boardGlb() })
  // The turn to Z up maps (x, y, z) to (x, -z, y), so the far corner at (0.02, 0.0016, 0.02)
  // metres ends up at (20, -20, 1.6) millimetres.
  expect(boxOf(board)).toEqual([
    [0, -20, 0],
    [20, 0, 1.6],
  ])
  const meshes: Object3D[] = []
  board.traverse((object) => 'isMesh' in object && meshes.push(object))
  expect(meshes).toHaveLength(1)
  expect(await measured(worldStl(board))).toEqual([640, -20])
  expect(await measured(await MechanicalScene.boardStl('board.glb', await boardGlb()))).toEqual([640, -20])
})

test('a board that two scenes show is read once, and each puts it where it wants', async () => {
  const item = mechanicalItem('renders/board.glb', 'board')
  const data = await boardGlb()
  // A geometry's uuid belongs to one object, so equal lists mean that the geometry is shared and
  // not merely alike.
  const shapesOf = (model: Object3D) => {
    const shapes: string[] = []
    model.traverse((mesh) => 'geometry' in mesh && shapes.push((mesh.geometry as BoxGeometry).uuid))
    return shapes
  }
  // Two are asked for at once and the third after they are done, which covers both a reading under
  // way and one that has finished.
  const [one, other] = await Promise.all([decodeModel({ item, data }), decodeModel({ item, data, origin: [20, 0, 0] })])
  const third = await decodeModel({ item, data })
  expect(shapesOf(one)).toHaveLength(1)
  expect([shapesOf(other), shapesOf(third)]).toEqual([shapesOf(one), shapesOf(one)])
  expect([one, other, third].map((model) => boxOf(model)[0])).toEqual([
    [0, -20, 0],
    [-20, -20, 0],
    [0, -20, 0],
  ])
})

test('a board without a model is a plate with the boxes of its parts', async () => {
  const outline = { minX: 100, minY: 50, maxX: 140, maxY: 80 }
  // Without any width, the parts still have to count in the height of the result.
  const wire = { minX: 110, minY: 60, maxX: 110, maxY: 70 }
  const board: BoardGeometry = {
    outline,
    holes: [{ x: 105, y: 55, diameterMm: 3 }],
    parts: [
      { ref: 'U1', bounds: wire, heightMm: 2, bottom: false },
      { ref: 'J1', bounds: wire, heightMm: 5, bottom: true },
    ],
    connectors: [{ ref: 'J1' }],
  }
  const item = mechanicalItem('@board-envelope', 'board')
  // The outline's middle is (120, 65) with Y downwards, hence -65 in the origin; 40 × 30 mm then
  // spans -20 to 20 and -15 to 15. J1 reaches 5 below the plate, and U1 adds 2 to a plate of 1.6.
  expect(boxOf(await decodeModel({ item, board, origin: [120, -65, 0] }))).toEqual([
    [-20, -15, -5],
    [20, 15, 3.6],
  ])
})

test.each([
  ['a format that can’t be shown', 'a.step', text(''), /not supported in the assembly viewer/],
  ['an STL without triangles', 'a.STL', text('solid a\nendsolid a'), /STL is empty or invalid/],
  ['an OBJ without surfaces', 'a.obj', text('# nothing'), /empty, invalid or too complex/],
  ['an OBJ with three million triangles', 'a.obj', text('f 1 2 3\n'.repeat(3_000_000)), /too many groups or corners/],
])('%s is refused', async (_case, path, data, message) => {
  await expect(decodeModel({ item: mechanicalItem(path), data })).rejects.toThrow(message)
})

test('what is drawn many times counts as often in a file', () => {
  // One box has 6 × 34 × 34 = 6,936 vertices, far below the limit, but a thousand instances bring
  // it to 6,936,000.
  const model = new Group().add(new InstancedMesh(new BoxGeometry(1, 1, 1, 33, 33, 33), [], 1000))
  expect(() => worldStl(model)).toThrow(/limit: 6 million vertices/)
  expect(() => worldStl(new Group())).toThrow(/no mesh geometry/)
})

test('only the newest list counts, nothing is read twice, and one bad file leaves the rest', async () => {
  const models = new SceneModels(new Group())
  const data = await boardGlb()
  const good = { item: mechanicalItem('good.glb'), data }
  const bad = { item: mechanicalItem('bad.stl'), data: text('') }
  // Not awaited, so that the next list overtakes it; an overtaken call gives null and leaves no
  // model behind.
  const late = models.replace([{ item: mechanicalItem('old.glb'), data }])
  const errors = [expect.stringMatching(/^bad.stl: /)]
  expect(await models.replace([bad, good])).toEqual({ hasChanged: true, errors })
  expect(await late).toBeNull()
  expect([...models.keys()]).toEqual(['good.glb'])

  // The spy notices a file being read. A new scale is no reason to decode again, not even for the
  // file that failed: its error is repeated from before.
  const reading = vi.spyOn(globalThis, 'DataView')
  expect(await models.replace([{ ...bad, item: { ...bad.item, scale: 2 } }, good])).toEqual({
    hasChanged: false,
    errors,
  })
  expect(reading).not.toHaveBeenCalled()
  reading.mockRestore()

  const { object } = models.get('good.glb')!
  // A new position replaces the source that is kept, but the model stays and `hasChanged` is
  // false.
  const moved = { ...good, item: { ...good.item, position: [1, 2, 3] as [number, number, number] } }
  expect(await models.replace([moved])).toEqual({ hasChanged: false, errors: [] })
  expect(models.get('good.glb')).toEqual({ source: moved, object })

  const dispose = vi.fn<() => void>()
  object.traverse((mesh) => 'geometry' in mesh && (mesh.geometry as BoxGeometry).addEventListener('dispose', dispose))
  // New data under the same id is read again. As it can't be decoded, the former model goes and
  // its geometry is released.
  await models.replace([{ ...good, data: text('no model') }])
  expect([models.size, dispose.mock.calls.length]).toEqual([0, 1])
})
