/*
 * Runs `loadModel` on models that are built in memory, and checks which meshes come out, how bad
 * files are refused and which way up a model lies; one test is about `fitModelCamera` instead.
 * `glb` writes a valid binary model, and `withProperties` exchanges parts of its JSON, so that a
 * broken GLB differs from a good one in a single respect. STL and OBJ files are written out as
 * strings, which `text` turns into bytes.
 */
import { Document, NodeIO } from '@gltf-transform/core'
import { type Mesh, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { fitModelCamera } from './camera-fit.ts'
import { loadModel } from './load-model.ts'

/** A triangle on each node; those without a name lie beside each other. */
async function glb(nodes: { name?: string; scale?: number }[]): Promise<ArrayBuffer> {
  const document = new Document()
  const position = document
    .createAccessor()
    .setType('VEC3')
    .setArray(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]))
    .setBuffer(document.createBuffer())
  const material = document.createMaterial()
  const scene = document.createScene()
  for (const { name = '', scale = 1 } of nodes) {
    const triangle = document.createPrimitive().setAttribute('POSITION', position).setMaterial(material)
    const mesh = document.createMesh().addPrimitive(triangle)
    // Scaling x alone by -1 mirrors the triangle.
    scene.addChild(document.createNode(name).setMesh(mesh).setScale([scale, 1, 1]))
  }
  // The copy has a buffer of exactly its own length, so byte 0 of the buffer is the first of the
  // model.
  return (await new NodeIO().writeBinary(document)).slice().buffer
}

/** The same model with further properties in its description, or with others. */
function withProperties(model: ArrayBuffer, properties: object): ArrayBuffer {
  const glb = new Uint8Array(model)
  // A GLB starts with 12 bytes of header, whose last four hold the total length. The JSON chunk
  // follows: its length at 12, its type at 16, its text from 20 on.
  const length = new DataView(model).getUint32(12, true)
  const own = JSON.parse(new TextDecoder().decode(glb.subarray(20, 20 + length))) as object
  // Whole top-level properties are replaced, not merged. One that is given as undefined
  // disappears, since JSON leaves it out.
  const text = JSON.stringify({ ...own, ...properties })
  // Chunks have to end on a multiple of four bytes, and JSON is filled up with spaces: 401
  // characters become 404. Characters count as bytes here, which holds for ASCII.
  const json = new TextEncoder().encode(text.padEnd(Math.ceil(text.length / 4) * 4))
  const rest = glb.subarray(20 + length)
  const bytes = new Uint8Array(20 + json.length + rest.length)
  bytes.set(glb.subarray(0, 20))
  bytes.set(json, 20)
  bytes.set(rest, 20 + json.length)
  const view = new DataView(bytes.buffer)
  // Both lengths have to follow the new text, or the file would be refused for its size and not
  // for the property under test.
  view.setUint32(8, bytes.length, true)
  view.setUint32(12, json.length, true)
  return bytes.buffer
}

const meshesOf = (model: Object3D) => {
  const meshes: Mesh[] = []
  model.traverse((object) => 'isMesh' in object && meshes.push(object as Mesh))
  return meshes
}

test('small surfaces become one, but for parts and mirrored ones', async () => {
  const model = await loadModel(await glb([{}, {}, { scale: -1 }, { name: 'R1' }, { name: 'R1' }]), 'a.GLB')
  const sizes = meshesOf(model).map(({ geometry }) => geometry.getAttribute('position').count)
  // The two plain triangles make one mesh of 6 points. The mirrored one and both called R1 keep
  // their 3.
  expect(sizes.toSorted((a, b) => a - b)).toEqual([3, 3, 3, 6])
  const names = meshesOf(model).map(({ userData }) => userData['nativeComponentName'] as unknown)
  expect(names.filter(Boolean)).toEqual(['R1', 'R1'])
})

// Each input is a function, so the huge ones are built only when their own test runs.
test.each<[string, () => Promise<ArrayBuffer> | ArrayBuffer, string, RegExp]>([
  [
    'a GLB that needs another file',
    async () => withProperties(await glb([{}]), { images: [{ uri: 'wood.png' }] }),
    'a.glb',
    /Use a self-contained GLB for preview/,
  ],
  [
    'a compressed GLB',
    async () => withProperties(await glb([{}]), { extensionsRequired: ['EXT_meshopt_compression'] }),
    'a.glb',
    /without compression/,
  ],
  [
    'a GLB that shows nothing',
    async () => withProperties(await glb([{}]), { scenes: undefined, scene: undefined }),
    'a.glb',
    /no usable geometry/,
  ],
  ['a page that was saved as a model', () => text('<!doctype html>'.repeat(9)), 'a.glb', /not a GLB model/],
  ['half a GLB', async () => (await glb([{}])).slice(0, 400), 'a.glb', /incomplete/],
  ['an empty file', () => new ArrayBuffer(0), 'a.STL', /STL/],
  ['an STL whose solids never end', () => text('solid '.repeat(700_000)), 'a.stl', /invalid/],
  ['an STL whose facets never end', () => text(`solid a\n${'facet '.repeat(700_000)}endsolid`), 'a.stl', /invalid/],
  ['an OBJ with a million groups', () => text('o a\nf 1 2 3\n'.repeat(1_000_000)), 'a.obj', /too many groups/],
  ['an OBJ with a face of a million corners', () => text(`f ${'1 2 3 \\\n'.repeat(300_000)}`), 'a.obj', /corners/],
  [
    'a GLB that counts more corners than it holds',
    async () => withProperties(await glb([{}]), { accessors: [{ componentType: 5126, count: 1e8, type: 'VEC3' }] }),
    'a.glb',
    /too complex/,
  ],
  [
    'a GLB whose nodes hold each other',
    async () => withProperties(await glb([{}]), { nodes: [{ children: [1] }, { children: [0] }] }),
    'a.glb',
    /too complex/,
  ],
  ['an STL without triangles', () => new ArrayBuffer(84), 'a.stl', /no triangles to display/],
])('%s is refused with a sentence', async (_case, make, path, message) => {
  // The input is made before `expect` sees the promise, so a failure in making it can't pass for a
  // refusal.
  await expect(loadModel(await make(), path)).rejects.toThrow(message)
})

test('an STL lies on its side as its printer would have it, an OBJ as it is', async () => {
  const stl =
    'solid a\nfacet normal 0 0 1\nouter loop\nvertex 0 0 1\nvertex 1 0 1\nvertex 0 1 1\nendloop\nendfacet\nendsolid a'
  const model = await loadModel(text(stl), 'case.stl')
  // Nothing is drawn here, so the world matrix has to be brought up to date by hand.
  model.updateMatrixWorld()
  // A quarter turn about x takes the file's z axis to y, which is up in the scene.
  expect(new Vector3(0, 0, 1).applyMatrix4(model.matrixWorld).y).toBeCloseTo(1)
  expect(meshesOf(await loadModel(text('v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n'), 'a.Obj'))).toHaveLength(1)
})

test('the camera stands where the whole box shows', () => {
  const straight = new Vector3(0, 0, 1)
  // At 90 degrees, twice the distance is in sight: 4 units from 2 away, of which a box 2 wide
  // fills 0.5.
  const { distance } = fitModelCamera(new Vector3(2, 1, 0), {
    fieldOfView: 90,
    aspect: 1,
    fill: 0.5,
    direction: straight,
  })
  expect(distance).toBeCloseTo(2) // half the width takes half of what is in sight there
  expect(() => fitModelCamera(new Vector3(1, 1, 1), { fieldOfView: 38, aspect: 0 })).toThrow(/usable viewport/)
})

/**
 * It can stand last because the tests call it only after the whole module has run.
 */
const text = (content: string) => new TextEncoder().encode(content).slice().buffer
