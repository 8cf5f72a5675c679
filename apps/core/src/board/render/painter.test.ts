import { readFileSync } from 'node:fs'
import { Document, NodeIO } from '@gltf-transform/core'
import { expect, test } from 'vitest'
import { MeshBuilder, type MeshSurface } from '../draw/mesh-builder.ts'
import { readBoard } from '../pcb/scene.ts'
import { VIEWS } from './camera.ts'
import { MATERIAL_LIST } from './materials.ts'
import { makeModel } from './model.ts'
import { Painter } from './painter.ts'
import { REAL_SHAPE } from './real-parts.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const [WIDTH, HEIGHT] = [120, 90]

/** How many pixels are green, as the board's mask, how many light and grey, as the wall, and how many red. */
async function seen(text: string, view: keyof typeof VIEWS, glb?: Uint8Array) {
  const model = await makeModel(readBoard(text), WIDTH, 112, [view === 'bottom' ? 1 : 0], glb)
  const look = { width: WIDTH, height: HEIGHT, background: 'light', passes: 16, shaded: 4 } as const
  const pixels = new Painter(model, look).paint(VIEWS[view])
  let [mask, wall, red] = [0, 0, 0]
  for (let at = 0; at < pixels.length; at += 4) {
    const [r, g, b] = pixels.subarray(at, at + 3) as unknown as [number, number, number]
    if (g > r * 1.5 && g > b * 1.2) mask++
    if (r > 170 && Math.abs(r - g) < 3 && Math.abs(r - b) < 3) wall++
    if (r > 90 && g < r / 2 && b < r / 2) red++
  }
  return { missing: model.missing, pixels, red, mask: mask / WIDTH / HEIGHT, wall: wall / WIDTH / HEIGHT }
}

test('fills the picture with the board before a light wall, from above more than from the side', async () => {
  const [top, side] = [await seen(lamp, 'top'), await seen(lamp, 'side')]
  expect(top.missing).toEqual([])
  expect(top.mask).toBeGreaterThan(0.25)
  expect(top.wall).toBeGreaterThan(0.15)
  expect(side.mask).toBeLessThan(top.mask / 2)
})

test('shows each part on its own side of the board, and names one of which nothing is known', async () => {
  const bare = lamp.replace(/\(fp_rect [^\n]*/, '').replace(/\(fp_line [^\n]*/, '')
  const [with1, without1] = [await seen(lamp, 'top'), await seen(bare, 'top')]
  expect(without1.missing).toEqual(['R1'])
  expect(with1.pixels).not.toEqual(without1.pixels)
  expect((await seen(lamp, 'bottom')).pixels).toEqual((await seen(bare, 'bottom')).pixels)
})

const { parts, thickness } = readBoard(lamp)
const { x, y } = parts.find(({ ref }) => ref === 'R1')!
const metres = (across: number, down: number) => [(x + across) / 1000, (thickness + 3) / 1000, (y + down) / 1000]
/** A red plate above R1. */
const plate: MeshSurface = {
  positions: [metres(-3, -3), metres(3, -3), metres(3, 3), metres(-3, 3)].flat(),
  normals: [1, 2, 3, 4].flatMap(() => [0, 1, 0]),
  indices: [0, 1, 2, 0, 2, 3],
  colour: [1, 0, 0, 1],
  roughness: 1,
  metallic: 0,
}

function modelWith(surface: MeshSurface, copies = 1): Promise<Uint8Array> {
  const document = new Document()
  const mesh = new MeshBuilder(document).mesh('R1', [surface])
  const scene = document.createScene()
  for (let copy = 0; copy < copies; copy++) {
    scene.addChild(document.createNode('R1').setMesh(mesh).setExtras(REAL_SHAPE))
  }
  return new NodeIO().writeBinary(document)
}

test('shows a part as it is in the saved model', async () => {
  const bare = lamp.replace(/\(fp_rect [^\n]*/, '').replace(/\(fp_line [^\n]*/, '')
  const shown = await seen(bare, 'top', await modelWith(plate))
  expect(shown.missing).toEqual([])
  expect(shown.red).toBeGreaterThan(20)
  expect((await seen(lamp, 'top')).red).toBe(0)
})

test('shows each shape once where several parts have the same name', async () => {
  const board = readBoard(lamp)
  const R1 = board.parts.find(({ ref }) => ref === 'R1')!
  const glb = await modelWith(plate, 3)
  const { materials } = await makeModel({ ...board, parts: [R1, R1, R1] }, WIDTH, 1, [0], glb)
  expect(materials.filter((material) => material >= MATERIAL_LIST.length)).toHaveLength(3 * 2)
})

test.for<[string, Partial<MeshSurface>]>([
  ['without directions', { normals: [] }],
  ['with a corner that is not there', { indices: [0, 1, 4] }],
])('shows the usual body for a part %s', async ([, damage]) => {
  const shown = await seen(lamp, 'top', await modelWith({ ...plate, ...damage }))
  expect(shown.pixels).toEqual((await seen(lamp, 'top')).pixels)
})
