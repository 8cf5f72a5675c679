import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { VIEWS } from './camera.ts'
import { makeModel } from './model.ts'
import { Painter } from './painter.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const [WIDTH, HEIGHT] = [120, 90]

/** How many pixels are green, as the board's mask, and how many light and grey, as the wall. */
async function seen(text: string, view: keyof typeof VIEWS) {
  const model = await makeModel(readBoard(text), WIDTH, 112, [view === 'bottom' ? 1 : 0])
  const look = { width: WIDTH, height: HEIGHT, background: 'light', passes: 16, shaded: 4 } as const
  const pixels = new Painter(model, look).paint(VIEWS[view])
  let [mask, wall] = [0, 0]
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = pixels.subarray(at, at + 3) as unknown as [number, number, number]
    if (green > red * 1.5 && green > blue * 1.2) mask++
    if (red > 170 && Math.abs(red - green) < 3 && Math.abs(red - blue) < 3) wall++
  }
  return { missing: model.missing, pixels, mask: mask / WIDTH / HEIGHT, wall: wall / WIDTH / HEIGHT }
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
