import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mechanicalItem } from '../assembly/assembly-items.ts'
import { MechanicalScene } from './mechanical-scene.ts'
import type { MechanicalModelSource } from './model-source.ts'

const events: unknown[][] = []
let host: HTMLElement
let scene: MechanicalScene

beforeEach(async () => {
  await page.viewport(900, 600)
  events.length = 0
  host = document.createElement('div')
  host.style.cssText = 'position: fixed; inset: 0'
  document.body.append(host)
  const report =
    (name: string) =>
    (...values: unknown[]) =>
      void events.push([name, ...values])
  scene = new MechanicalScene(host, {
    select: report('select'),
    transform: report('transform'),
    measured: report('measured'),
    zoom: report('zoom'),
    error: report('error'),
  })
})

afterEach(() => {
  scene.dispose()
  host.remove()
})

const cube = (id: string, x: number): MechanicalModelSource => ({
  item: { ...mechanicalItem(`${id}.stl`), id, position: [x, 0, 0] },
  volume: { x: -5, y: -5, z: 0, width: 10, depth: 10, height: 10 },
})

test('a click picks a model', async () => {
  await scene.setModels([cube('left', 0), cube('right', 30)])
  scene.view('top')
  await expect.poll(() => events).toContainEqual(['zoom', 100])
  await expect.poll(() => scene.projectPoint(30, 0, 5)).toBeTruthy()
  const at = scene.projectPoint(30, 0, 5)!
  await userEvent.click(host, { position: at })
  await expect.poll(() => events).toContainEqual(['select', 'right'])
})
