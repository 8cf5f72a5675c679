/*
 * Checks how cables between two connectors are measured and, on request, led around what stands in
 * the case. Small builders make the boards, cables and designs that the tests vary. Ends are
 * looked up in the boards passed beside the design, whose own list stays empty. A way is searched
 * for only when the third argument is true and the cable has `routing`.
 */
import { expect, test } from 'vitest'
import { cableAssessments } from './enclosure-cables.ts'
import type { BoardFeatures, CheckedBoard } from './enclosure-fit.ts'
import type { EnclosureDesign } from './enclosure.ts'

/** A board of 20 x 20 with a tall connector in its middle. */
const features: BoardFeatures = {
  pcbRevision: '1',
  thicknessMm: 2,
  outline: { minX: 0, minY: 0, maxX: 20, maxY: 20, widthMm: 20, heightMm: 20 },
  holes: [],
  components: [
    { ref: 'J1', x: 10, y: 10, bounds: { minX: 8, minY: 8, maxX: 12, maxY: 12 }, heightMm: 12, bottom: false },
  ],
  connectors: [{ ref: 'J1', x: 10, y: 10, edge: 'maxX', widthMm: 4, heightMm: 12 }],
}
const board = (path: string, x: number, rotation = 0): CheckedBoard => ({
  placement: { path, x, y: 10, z: 5, rotation },
  features,
})
/**
 * Unturned, the two connectors lie at x 20 and 120, so 100 apart.
 */
const boards = [board('a', 10), board('b', 110)]

const cable = (id: string, length: number, routing?: { diameter: number; bendRadius: number }) => ({
  id,
  from: { boardPath: 'a', ref: 'J1' },
  to: { boardPath: 'b', ref: 'J1' },
  length,
  slack: 10,
  ...(routing && { routing }),
})
const design = (...connections: NonNullable<EnclosureDesign['connections']>): EnclosureDesign => ({
  version: 1,
  mode: 'generated',
  confirmed: false,
  source: null,
  space: { x: 0, y: 0, width: 150, depth: 60, height: 40, wall: 2, floor: 2, lid: 2, clearance: 1 },
  boards: [],
  obstacles: [],
  mounts: [],
  openings: [],
  connections,
})

test('a cable needs the way between the middles of its connectors, and its slack', () => {
  // The way of 100 and the slack of 10 need 110. A shortfall of up to 1e-5 is forgiven, so
  // 109.999995 passes and 109.9 doesn't.
  const cables = [110, 109.999995, 109.9].map((length) => cable('c', length))
  const assessed = cableAssessments(design(...cables), boards)
  expect(assessed.map(({ reachable }) => reachable)).toEqual([true, true, false])
  // The z of 13 is 5 for the placement, 2 for the board and 6 for half the connector.
  expect(assessed[0]).toMatchObject({ a: { x: 20, y: 20, z: 13 }, distance: 100, required: 110, route: null })
  // A board turns about the origin of its own coordinates, not its middle: (10, 10) becomes (-10,
  // 10), and (0, 20) once placed.
  const turned = cableAssessments(design(cable('c', 110)), [board('a', 10, 90), board('b', 110)])
  expect(turned[0]?.a).toEqual({ x: 0, y: 20, z: 13 })
})

test('nobody knows how long a cable to a missing board or connector has to be', () => {
  const nowhere = { ...cable('c', 500), to: { boardPath: 'b', ref: 'J9' } }
  const missing = { distance: null, required: null, reachable: false }
  expect(cableAssessments(design(nowhere), boards)).toMatchObject([{ ...missing, b: null }])
  expect(cableAssessments(design(cable('c', 500)), boards.slice(0, 1))).toMatchObject([{ ...missing, b: null }])
  expect(cableAssessments({ ...design(), connections: undefined }, boards)).toEqual([])
})

test('a cable goes around parts and posts, but not around its own connectors', () => {
  const routing = { diameter: 2, bendRadius: 3 }
  const free = cableAssessments(design(cable('c', 500, routing)), boards, true)
  expect(free[0]?.route?.route).toMatchObject({ length: 100, bends: 0 })
  // Covers x 72 to 78, y 17 to 23 and z 2 to 22, right across the straight way at y 20 and z 13.
  const post = { x: 75, y: 20, diameter: 3, outer: 6, height: 20 }
  const led = cableAssessments({ ...design(cable('c', 500, routing)), mounts: [post] }, boards, true)
  expect(led[0]?.route?.route?.bends).toBe(2)
  expect(led[0]?.required).toBeGreaterThan(110)
})

test('later cables leave the earlier ones their room', () => {
  const routing = { diameter: 2, bendRadius: 3 }
  // The first cable's room joins the obstacles without naming a connector, so it is never exempt.
  // A failed search leaves `required` null instead of falling back to the straight distance.
  const [first, second] = cableAssessments(design(cable('1', 500, routing), cable('2', 500, routing)), boards, true)
  expect(first?.reachable).toBe(true)
  // Both begin at the same place, which is taken.
  expect(second).toMatchObject({ distance: 100, route: { route: null }, required: null, reachable: false })
})
