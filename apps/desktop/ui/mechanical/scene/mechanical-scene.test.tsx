/*
 * Drives a `MechanicalScene` in a real browser with clicks and drags, and checks what it draws,
 * reports and releases. Every test gets a fresh host and scene, whose callbacks land in `reports`,
 * while `frames` counts the changes of view. Places are given in millimetres and projected to the
 * page, so `showCubes` and `drawn` must have settled the camera before a click is aimed.
 */
import { Object3D, type WebGLRenderer } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { mechanicalItem } from '../assembly/assembly-items.ts'
import { MechanicalScene } from './mechanical-scene.ts'
import type { MechanicalModelSource } from './model-source.ts'

let host: HTMLElement
let scene: MechanicalScene
let reports: unknown[][]
let frames = 0

beforeEach(async () => {
  await page.viewport(900, 600)
  host = document.createElement('div')
  host.style.cssText = 'position: fixed; inset: 0'
  document.body.append(host)
  reports = []
  frames = 0
  const report =
    (name: string) =>
    (...values: unknown[]) =>
      void reports.push([name, ...values])
  scene = new MechanicalScene(host, {
    select: report('select'),
    transform: report('transform'),
    measured: report('measured'),
    zoom: report('zoom'),
    error: report('error'),
    viewChanged: () => void (frames += 1),
  })
})

afterEach(() => {
  scene.dispose()
  host.remove()
})

/** 10 mm on each side. */
const cube = (id: string, x: number): MechanicalModelSource => ({
  item: { ...mechanicalItem(`${id}.stl`), id, position: [x, 0, 0] },
  volume: { x: 0, y: 0, z: 0, width: 10, depth: 10, height: 10 },
})

/** Shows two cubes from above. */
async function showCubes() {
  await scene.setModels([cube('left', 0), cube('right', 30)])
  scene.view('top')
  await drawn()
}

/** Nothing is left to draw. */
async function drawn() {
  // Waits two animation frames at a time until the count stands still. A count of zero means that
  // the first drawing is still to come, so it keeps waiting.
  let before: number
  do {
    before = frames
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
  } while (frames === 0 || frames > before)
}

/**
 * The cubes are centred on their position and reach from -5 to 5, so this is a point on the top
 * face.
 */
const at = (x: number, y = 0) => scene.projectPoint(x, y, 5)!

/** Whether there is anything at a place in the picture. A canvas can be read only right after it was drawn. */
function isDrawnAt({ x, y }: { x: number; y: number }): boolean {
  scene.drawFrame()
  const canvas = host.querySelector('canvas')!
  const copy = new OffscreenCanvas(1, 1).getContext('2d')!
  // The canvas can have more pixels than the page gives it, so places on the page are scaled to
  // its own.
  const scale = canvas.width / canvas.clientWidth
  copy.drawImage(canvas, x * scale, y * scale, 1, 1, 0, 0, 1, 1)
  return copy.getImageData(0, 0, 1, 1).data[3]! > 0
}

test('models appear, and are picked by a click but not by a drag', async () => {
  await showCubes()
  // The left cube ends at 5 and the right one begins at 25, so 15 is empty ground between them.
  expect([isDrawnAt(at(0)), isDrawnAt(at(15)), isDrawnAt(at(30))]).toEqual([true, false, true])
  await userEvent.click(host, { position: at(30) })
  await userEvent.click(host, { position: at(15) })
  await userEvent.dragAndDrop(host, host, { sourcePosition: at(0), targetPosition: at(0, 5) })
  expect(reports.filter(([name]) => name === 'select')).toEqual([
    ['select', 'right'],
    ['select', null],
  ])
})

test('a distance is measured between two clicks', async () => {
  await showCubes()
  scene.setMode('measure')
  // Drops what was reported up to here, so that only the clicks count.
  reports = []
  // The click at 15 hits neither cube and sets no end; the distance of 30 comes from the first and
  // the last.
  for (const x of [0, 15, 30]) await userEvent.click(host, { position: at(x) })
  expect(reports.map(([name, value]) => [name, value && Math.round(value as number)])).toEqual([
    ['measured', null],
    ['measured', null],
    ['measured', null],
    ['measured', 30],
  ])
})

test('a drag moves the selected model and is reported once, unless it is cut short', async () => {
  await showCubes()
  scene.setMode('translate')
  scene.select('left')
  await drawn()
  const transforms = () => reports.filter(([name]) => name === 'transform')
  // The cube's lower side is at -5 to begin with, so adding 5 gives its middle.
  const place = () => scene.bounds('left')!.min.x + 5
  const [from, to] = [scene.projectPoint(0, 0, 0)!, scene.projectPoint(10, 0, 0)!]
  const drag = () =>
    userEvent.dragAndDrop(host, host, {
      sourcePosition: { x: from.x + 50, y: from.y }, // the handle along X
      targetPosition: { x: to.x + 50, y: to.y },
    })

  let hasMoved = false
  // Waits until the cube has really moved before the window loses focus. Without `hasMoved`, the
  // test would also pass if the drag had never taken hold.
  const cutShort = () => {
    if (place() === 0) return
    hasMoved = true
    window.dispatchEvent(new Event('blur'))
  }
  host.addEventListener('pointermove', cutShort)
  await drag()
  host.removeEventListener('pointermove', cutShort)
  expect([hasMoved, place()]).toEqual([true, 0])
  expect(transforms()).toEqual([])

  // The same drag again, now to its end, shows that the cancelled one left nothing behind. Both
  // ends are shifted by the same 50 pixels, so the cube moves by the full 10 mm.
  await drag()
  expect(transforms()).toEqual([['transform', 'left', [expect.closeTo(10, 0), 0, 0], [0, 0, 0]]])
  expect(reports.some(([name]) => name === 'select')).toBe(false)
})

test('after a turn that was cut short the view is drawn as finely as before', async () => {
  await showCubes()
  const canvas = host.querySelector('canvas')!
  const { width } = canvas
  // A pressed button tells the drag from a pointer that merely passes over.
  const cutShort = ({ buttons }: PointerEvent) => buttons > 0 && window.dispatchEvent(new Event('blur'))
  host.addEventListener('pointermove', cutShort)
  await userEvent.dragAndDrop(host, host, { sourcePosition: at(15), targetPosition: at(15, 5) })
  await drawn()
  // The width counts drawn pixels, so coarser drawing would show here. It is polled, because the
  // full width may return later than the last frame.
  await expect.poll(() => canvas.width).toBe(width)
})

test('nothing is drawn while nothing changes, and nothing is left in the graphics card afterwards', async () => {
  const beforeRender = vi.spyOn(Object3D.prototype, 'onBeforeRender')
  await showCubes()
  // three passes the renderer as the first argument of `onBeforeRender`, which is how the test
  // gets hold of it. It has to be read before `mockRestore`, which also forgets the calls.
  const renderer = beforeRender.mock.lastCall![0] as WebGLRenderer
  beforeRender.mockRestore()
  scene.setMode('measure')
  // From here on the scene gets a measurement, a selection, fit marks and rings, so that each of
  // them has something to release.
  for (const x of [0, 30]) await userEvent.click(host, { position: at(x) })
  scene.select('left')
  scene.setFitOverlay([cube('', 0).volume!], cube('', 0).volume!)
  scene.setMountingHoles([{ x: 0, y: 0, z: 5, diameter: 3, linked: true }])
  await drawn()
  // Makes sure that there is something in memory, or the zeros below would prove nothing.
  expect(renderer.info.memory.geometries).toBeGreaterThan(9)

  scene.dispose()
  expect(renderer.info.memory).toMatchObject({ geometries: 0, textures: 0 })
  expect(host.childElementCount).toBe(0)
})

test('a panel that opens over the models moves nothing; the next fit keeps clear of it', async () => {
  await showCubes()
  const before = [at(0), at(30)]
  scene.setViewportInsets({ left: 0, right: 400, top: 0, bottom: 0 })
  scene.render()
  await drawn()
  // New insets alone leave the camera as it is, even after another render.
  expect([at(0), at(30)]).toEqual(before)
  const view = scene.getView()
  scene.fit()
  await drawn()
  // The picture is 900 wide and the panel takes 400 on the right, so 500 is where the free part
  // ends.
  expect(at(30).x).toBeLessThan(500)
  scene.restoreView(view)
  await drawn()
  // The insets are still set, yet the restored view puts the cube back where it was before the
  // fit.
  expect(at(0).x).toBeCloseTo(before[0]!.x)
})
