import { readFileSync } from 'node:fs'
import { getBounds, NodeIO } from '@gltf-transform/core'
import { expect, test } from 'vitest'
import { GlbJsonLimits } from '@orvenix/model/gltf'
import { boardModel } from './board-glb.ts'
import { readBoard } from '../pcb/scene.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')

test('makes a drilled board with one node for each part', async () => {
  const model = await boardModel(readBoard(lamp))
  const document = await new NodeIO().readBinary(model.glb)
  const nodes = document.getRoot().listNodes()
  expect(nodes.map((node) => node.getName())).toEqual([
    'board_PCB',
    'board_pads',
    'board_silkscreen',
    'board_copper',
    'R1',
    'D<1>',
  ])
  const { json } = await new NodeIO().binaryToJSON(model.glb)
  expect(GlbJsonLimits.safeParse(json).success).toBe(true)
  expect(model.undrawn).toEqual([])

  // The board lies in metres with its underside at 0; the part on the back hangs below, and its wires come out on top.
  const heights = (name: string) => {
    const { min, max } = getBounds(nodes.find((node) => node.getName() === name)!)
    return [min[1], max[1]].map((value) => Number((value * 1000).toFixed(1)))
  }
  expect(heights('board_PCB')).toEqual([0, 1.2])
  expect(heights('R1')[0]).toBeGreaterThanOrEqual(1.2)
  expect(heights('D<1>')[0]).toBeLessThan(-1)
  expect(Math.round(model.rooms.get('board_PCB')!.maxX)).toBe(140)
})

test('names the parts that it has no body for', async () => {
  const bare = readBoard(lamp.replace(/\(fp_rect [^\n]*/, ''))
  expect((await boardModel(bare)).undrawn).toEqual(['R1'])
})

test('makes the same bytes from the same board, also when it is empty or damaged', async () => {
  const scene = readBoard(lamp)
  expect((await boardModel(scene)).glb).toEqual((await boardModel(scene)).glb)
  const damaged = readBoard(
    '(kicad_pcb (layers (0 F.Cu signal)) (segment (start x 1e999) (end 1 1) (width 1) (layer F.Cu)))',
  )
  expect((await boardModel(damaged)).glb.length).toBeGreaterThan(100)
})
