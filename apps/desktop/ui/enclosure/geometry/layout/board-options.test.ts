/*
 * Checks how a board turns into layout options, and how spacing, orders, wall openings and case
 * height come out. One 40 by 20 mm board with a USB socket on its maxX edge serves nearly
 * throughout; a helper lays a few changes over the shared design, and each test reads the
 * resulting room, heights or errors. The expected numbers rest on the default design, so a change
 * of its floor, wall, height or lid moves them.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../default-design.ts'
import { options } from './board-options.ts'
import { boardOrders } from './board-orders.ts'
import { caseHeight, placementOpenings } from './placed-boards.ts'
import { spacingFor } from './spacing.ts'

const path = 'io/main.kicad_pcb'
/**
 * The rotation of -90 and the z of 12 count only once the board is fixed; a free board is tried at
 * four quarter turns and gets a computed height.
 */
const placement = { path, x: 7, y: 8, z: 12, rotation: -90 }
const body = { minX: 34, minY: 6, maxX: 40, maxY: 14 }
const features: EnclosureBoardInput['features'] = {
  pcbRevision: '1',
  thicknessMm: 1.6,
  outline: { minX: 0, minY: 0, maxX: 40, maxY: 20, widthMm: 40, heightMm: 20 },
  holes: [{ id: 'h1', x: 3, y: 3, diameterMm: 3.2, shape: 'round' }],
  components: [{ ref: 'J1', x: 37, y: 10, bounds: body, heightMm: 4, bottom: false }],
  connectors: [{ ref: 'J1', footprint: 'USB_B', x: 37, y: 10, edge: 'maxX', widthMm: 8, heightMm: 4, bounds: body }],
}
const design: EnclosureDesign = { ...defaultEnclosureDesign(null), boards: [placement] }
/**
 * x and y stay 0 although the hole is at 3, 3, since room is reckoned about the hole that holeId
 * names.
 */
const post = { x: 0, y: 0, diameter: 2.5, outer: 6, height: 5, boardPath: path, holeId: 'h1' }
/**
 * The spread is shallow, so a change replaces a whole top-level field such as `space`.
 */
const optionsOf = (changes: Partial<EnclosureDesign>, board: Partial<EnclosureBoardInput> = {}, fixedCase = false) =>
  options({ ...design, ...changes }, { placement, features, ...board }, 1, fixedCase)

test('a board may be turned by quarters, with its socket', () => {
  const turned = optionsOf({})
  expect(turned.map(({ rotation, ports }) => [rotation, ports[0]?.edge])).toEqual([
    [0, 'maxX'],
    [90, 'maxY'],
    [180, 'minX'],
    [270, 'minY'],
  ])
  // A quarter turn takes x, y to -y, x, so the socket at 37, 10 comes to -10, 37. The underside is
  // at 2 of floor + 3 of least standoff, the top at 5 + 1.6 + 4.
  expect(turned[1]).toMatchObject({
    fixed: false,
    rect: { minX: -20, minY: 0, maxX: 0, maxY: 40 },
    wallRect: { minX: -20, maxX: 0 },
    z: 5,
    top: 10.6,
    ports: [{ aperture: { x: -10, y: 37, width: 8 }, bounds: { minX: -14, minY: 34, maxX: -6, maxY: 40 } }],
  })
})

test('a board needs wall beside a wide opening, and height below a deep one', () => {
  const wide: Partial<EnclosureDesign> = {
    portAccess: [{ boardPath: path, ref: 'J1', access: 'external', aperture: { width: 24, height: 16 } }],
  }
  const [free] = optionsOf(wide)
  // Half of it, 0.4 mm of clearance and 2 mm of wall, less 1 mm that walls are away from boards anyway.
  expect(free?.wallRect).toEqual({ minX: 0, minY: expect.closeTo(-3.4), maxX: 40, maxY: expect.closeTo(23.4) })
  // The opening's lower end lies 8 + 0.4 - 1.6 - 2 = 4.8 below the underside, and under it come 2
  // of wall and 2 of floor.
  expect(free?.z).toBeCloseTo(2 + 2 + 8 + 0.4 - 1.6 - 2)
  // A fixed case asks for no wall beside the opening, which leaves 10 - (12 + 0.4 - 1).
  expect(optionsOf(wide, {}, true)[0]?.wallRect.minY).toBeCloseTo(-1.4)
})

test('posts, screws, models and holders take room', () => {
  const [option] = optionsOf(
    {
      mounts: [{ ...post, headDiameter: 8, headHeight: 3, screwLength: 8 }],
      holders: [{ boardPath: path, kind: 'edge-clamps' }],
    },
    { modelBounds: { minX: 0, minY: 0, maxX: 44, maxY: 20, minZ: -2, maxZ: 7 } },
  )
  // The screw decides the height: 8 - 1.6 = 6.4 above a floor of 2. Its 8 mm head about 3, 3
  // reaches to -1, and the model's 7 mm above the underside give the top.
  expect(option).toMatchObject({ rect: { minX: -1, minY: -1, maxX: 44, maxY: 20 }, z: 8.4, top: 15.4 })
  // In the order board, part, model, post, screw head, holder; the last spans 20 of height and 2
  // of lid above the floor.
  expect(option?.obstacleRegions.map(({ minZ, maxZ }) => [minZ, maxZ])).toEqual([
    [8.4, 10],
    [10, 14],
    [6.4, 15.4],
    [2, 8.4],
    [10, 13],
    [2, 24],
  ])
  expect(option?.obstacleRegions.at(-1)).toMatchObject({ minX: -1.75, maxX: 41.75 })
})

test('a locked board keeps its place, and is turned by quarters', () => {
  const locked = { ...placement, locked: true }
  expect(optionsOf({}, { placement: locked })).toMatchObject([
    { fixed: true, rotation: -90, z: 12, ports: [{ edge: 'minY' }] },
  ])
  const askew = { placement: { ...locked, rotation: 45 } }
  expect(() => optionsOf({}, askew)).toThrow(`Set ${path} to a quarter-turn rotation before locking it`)
  // At z 12 over a floor of 2 the post is 10 high, so 1.6 + 10 = 11.6 is the longest screw that
  // passes. Screws are checked before the rotation, so only that one gets as far as the complaint
  // about 45 degrees.
  const screws = [1.6, 11.6, 11.7].map((screwLength) => () => optionsOf({ mounts: [{ ...post, screwLength }] }, askew))
  expect(screws[0]).toThrow(`Choose a longer board screw for ${path}`)
  expect(screws[1]).toThrow('quarter-turn')
  expect(screws[2]).toThrow(`The board screw for ${path} extends below its post.`)
})

test.each<[string, Partial<EnclosureDesign>, 'compact' | 'assembly', number, number]>([
  ['little clearance', { space: { ...design.space, clearance: 0.2 } }, 'compact', 3, 1],
  ['room for hands', { space: { ...design.space, clearance: 0.2 } }, 'assembly', 8, 1],
  ['much clearance', { space: { ...design.space, clearance: 2 } }, 'compact', 4, 2],
  ['holders', { holders: [{ boardPath: path, kind: 'edge-clamps' }], fitAllowance: 0.1 }, 'compact', 6.3, 3.15],
])('boards stand apart with %s', (_case, changes, goal, boardGap, margin) => {
  expect(spacingFor({ ...design, ...changes }, goal)).toMatchObject({
    boardGap: expect.closeTo(boardGap),
    margin: expect.closeTo(margin),
  })
})

test('the first boards in an order are the fixed ones, then each in turn', () => {
  const boards = ['a', 'b', 'c', 'd'].map((name, index) => {
    // Areas shrink from a to d while ports are alike, so area decides wherever an order has no
    // other rule.
    const outline = { ...features.outline, maxX: 50 - index }
    const one = {
      placement: { ...placement, path: name, rotation: 0, locked: name === 'c' },
      features: { ...features, outline },
    }
    return options(design, one, 1, true)
  })
  const names = boardOrders(design, boards).map((order) => order.map((index) => 'abcd'[index]).join(''))
  expect(names).toEqual(['cabd', 'cdba', 'cdba', 'cabd', 'cabd', 'cdab', 'cdab'])
})

test('a port that reaches its wall gets an opening, unless it has one that stays', () => {
  const [option] = optionsOf({})
  const at = (x: number) => ({ ...option!, x, y: 1, world: option!.rect })
  const openings = (x: number, changes: Partial<EnclosureDesign> = {}) =>
    placementOpenings({ ...design, ...changes }, [at(x)], 60, 40, 1)
  // At 17.5 the socket ends 2.5 short of the wall at 60 and still reaches it; 17.4 leaves 2.6,
  // which is too much. The opening is centred at 10 + 1 and is 8 + 2 * 0.4 wide.
  expect(openings(17.5)).toMatchObject({
    openings: [{ name: 'main · J1', wall: 'maxX', offset: 11, width: 8.8 }],
    unresolved: [],
  })
  expect(openings(17.4)).toEqual({ openings: [], unresolved: [`${path}: J1 cannot reach its facing wall`] })
  const own = { ...openings(17.5).openings[0]!, followBoard: false }
  // The socket is far from its wall here, but an opening that doesn't follow the board is kept and
  // settles the port.
  expect(openings(1, { openings: [own] })).toEqual({ openings: [own], unresolved: [] })
  const plug = { width: 12, height: 6, depth: 20, reach: 10 }
  const [reached] = optionsOf({ portAccess: [{ boardPath: path, ref: 'J1', access: 'external', plug }] })
  const withPlug = [12, 11.9].map((x) =>
    placementOpenings(design, [{ ...reached!, x, y: 1, world: reached!.rect }], 60, 40, 1),
  )
  // A reach of 10 less 2 of wall spans the gap of 60 - 52 = 8 at x 12, but not the 8.1 at 11.9.
  expect(withPlug.map(({ unresolved }) => unresolved.length)).toEqual([0, 1])
})

test('a case is whole millimetres high, unless it keeps its height', () => {
  const [option] = optionsOf({})
  const placed = [{ ...option!, top: 23.2, x: 0, y: 0, world: option!.rect }]
  expect(caseHeight(design, placed, false, 1.8)).toBe(24)
  // A kept height stays at 20 even with a board whose top is at 23.2.
  expect(caseHeight(design, placed, true, 1.8)).toBe(20)
})
