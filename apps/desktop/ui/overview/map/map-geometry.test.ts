/*
 * Checks the map's geometry and its camera against small, hand-placed boards. The geometry
 * functions keep no state, so each expected number follows from the coordinates passed in. The
 * camera tests each build their own `MapCamera` and depend on the order of calls, as a step starts
 * from the box that the one before it left.
 */
import { expect, test } from 'vitest'
import type { AssemblyLink, AssemblyNode } from '../../../data/inspections/assembly.ts'
import { MapCamera } from './map-camera.ts'
import { linkShapes, mapCoordinate, nextBoard, toolsPlace } from './map-geometry.ts'

const node = (id: string, x: number, y: number): AssemblyNode => ({
  instance: { id, sourceId: id, name: id },
  x,
  y,
  width: 270,
  height: 200,
})

const connection = ({ instance: a }: AssemblyNode, { instance: b }: AssemblyNode) => ({
  id: `${a.id}-${b.id}`,
  name: 'Cable',
  a: { instanceId: a.id, connector: 'J1' },
  b: { instanceId: b.id, connector: 'J1' },
})

// Math.round takes halves upwards: -0.25 becomes -2.5, then -2, and is saved as -0.2, not -0.3.
test.each([
  [12.345, 12.3],
  [-0.25, -0.2],
  [1_000_010, 1_000_000],
  [-1_000_010, -1_000_000],
])('%d is saved as %d', (value, saved) => expect(mapCoordinate(value)).toBe(saved))

test('connections leave the cards where they face each other, each at a port of its own', () => {
  const nodes = [node('left', 0, 0), node('right', 400, 0), node('below', 0, 300), node('far', 800, 0)] as const
  const [left, right, below, far] = nodes
  const link = (a: AssemblyNode, b: AssemblyNode): AssemblyLink => ({ connection: connection(a, b), a, b })
  const [cable, second, down, around] = linkShapes({
    nodes: [...nodes],
    links: [link(left, right), link(right, left), link(below, left), link(left, far)],
  })
  expect(cable).toMatchObject({ start: { x: 276 }, end: { x: 394 } })
  expect(second).toMatchObject({ start: { x: 394 }, end: { x: 276 } })
  // Both connections share the facing sides, at a third and two thirds of the height: y is about
  // 66.7 here and 133.3 there.
  expect(cable?.start.y).not.toBe(second?.end.y)
  // The detour to `far` also leaves `left` at the bottom. Ordered by the x of the other card this
  // end comes first, at 270 / 3 = 90. The ends are 88 apart, so each handle reaches out 44, to
  // 250.
  expect(down).toMatchObject({ start: { x: 135, y: 294 }, end: { y: 206 }, path: 'M135,294C135,250 90,250 90,206' })
  expect(around).toMatchObject({ start: { y: 206 }, end: { y: 206 } })
})

test('arrow keys go to the board that lies ahead', () => {
  const [a, b, c, d] = [node('a', 0, 0), node('b', 290, 230), node('c', 580, 0), node('d', 0, 230)]
  const nodes = [a, b, c, d]
  // Distance to the side counts double: `b` costs 290 + 2 * 230 = 750, `c` only 580.
  expect(nextBoard(nodes, a, { x: 1, y: 0 })).toBe(c)
  expect(nextBoard(nodes, a, { x: 0, y: 1 })).toBe(d)
  expect(nextBoard(nodes, a, { x: -1, y: 0 })).toBe(undefined)
})

test('tools stand above or below what is selected, inside the map and clear of its heading', () => {
  const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height })
  const host = box(100, 50, 1000, 700)
  const heading = box(100, 60, 300, 80)
  const bar = { width: 400, height: 44 }
  expect(toolsPlace(host, bar, box(500, 400, 200, 100), heading)).toEqual({ left: 300, top: 294, maxWidth: 968 })
  expect(toolsPlace(host, bar, box(110, 150, 100, 100), heading)).toMatchObject({ left: 16, top: 212 })
  // Held off the right edge at 1000 - 400 - 16 = 584, and off the foot at 700 - 44 - 90 = 566.
  expect(toolsPlace(host, bar, box(900, 900, 300, 100), heading)).toMatchObject({ left: 584, top: 566 })
  expect(toolsPlace(host, bar, null, null)).toMatchObject({ left: 300, top: 184 })
})

const bounds = { x: -24, y: -24, width: 898, height: 248 }

test('the camera begins with the whole map, and keeps its height and middle when the window changes', () => {
  const camera = new MapCamera(bounds)
  expect(camera.box).toMatchObject({ x: -24, width: 898 })
  expect(camera.box.y).toBeCloseTo(-164.118, 3)
  camera.measure({ width: 0, height: 500 })
  camera.measure({ width: 1000, height: 500 })
  expect(camera.box).toEqual({ x: -24, y: -124.5, width: 898, height: 449 })
  camera.measure({ width: 500, height: 500 })
  // The middle stays at x = 425: 449 / 2 to its left is 200.5.
  expect(camera.box).toEqual({ x: 200.5, y: -124.5, width: 449, height: 449 })
})

test('zooming keeps what lies under the pointer, and ends at its limits', () => {
  const camera = new MapCamera(bounds)
  camera.show({ x: 0, y: 0, width: 1000, height: 500 })
  camera.turnWheel(-5000, { x: 0.25, y: 0.5 })
  const { x, y, width, height } = camera.box
  // However far the wheel turns, one call zooms by no more than exp(0.3).
  expect(width).toBeCloseTo(1000 / Math.exp(0.3))
  expect([x + width / 4, y + height / 2]).toEqual([expect.closeTo(250), expect.closeTo(250)])
  camera.show({ x: 0, y: 0, width: 149, height: 75 })
  camera.zoom(1.25)
  expect(camera.box.width).toBe(149)
})

test('a board outside the picture is brought into it', () => {
  const camera = new MapCamera(bounds)
  camera.show({ x: 0, y: 0, width: 1000, height: 500 })
  camera.reveal({ x: 900, y: 100, width: 270, height: 200 })
  // Moves just far enough: the right edge at 1170 less the width of 1000.
  expect(camera.box).toMatchObject({ x: 170, y: 0 })
  camera.reveal({ x: 200, y: -300, width: 270, height: 200 })
  expect(camera.box).toMatchObject({ x: 170, y: -300 })
})
