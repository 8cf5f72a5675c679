/*
 * Runs the whole layout search on small made-up boards and compares sizes, positions, openings and
 * error messages with exact values. Board outlines start at (100, 50) on their sheet, so a
 * placement is the place in the case minus that corner. The helpers build a design together with
 * its matching inputs, and each test changes only the design fields that it is about. Defaults
 * such as wall, height and clearance enter the expected numbers, so changing them shifts results
 * here.
 */
import { overlap, placeRect } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import type { BoardConnector, EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../default-design.ts'
import { selectEnclosureBoards } from '../design-boards.ts'
import { proposeEnclosureLayout } from './propose-layout.ts'

type Changes = Partial<EnclosureDesign>

/** A board of this size, somewhere on its sheet, with a USB socket at its left edge. */
function board(
  path: string,
  width: number,
  height: number,
  hasPort = true,
): Omit<EnclosureBoardInput, 'placement'> & { path: string } {
  // The outline doesn't start at zero, so code that forgets to subtract the sheet's origin gives
  // wrong placements.
  const outline = { minX: 100, minY: 50, maxX: 100 + width, maxY: 50 + height, widthMm: width, heightMm: height }
  const usb: BoardConnector = {
    ref: 'J1',
    footprint: 'USB_C',
    x: 103,
    y: 50 + height / 2,
    edge: 'minX',
    widthMm: 9,
    heightMm: 3,
    bounds: { minX: 100, minY: 45.5 + height / 2, maxX: 107, maxY: 54.5 + height / 2 },
  }
  const hole = { id: 'h1', x: 104, y: 54, diameterMm: 3.2, shape: 'round', purpose: 'mounting' }
  return {
    path,
    features: { pcbRevision: '1', thicknessMm: 1.6, outline, holes: [hole], connectors: hasPort ? [usb] : [] },
  }
}

/**
 * Returns the two leading arguments of the search, ready to be spread. Changes replace whole
 * top-level fields. Features and placements are paired by index, so the selected boards have to
 * keep the order of the paths.
 */
function project(boards: ReturnType<typeof board>[], changes: Changes = {}): [EnclosureDesign, EnclosureBoardInput[]] {
  const design = {
    ...selectEnclosureBoards(
      defaultEnclosureDesign(null),
      boards.map(({ path }) => path),
    ),
    ...changes,
  }
  return [design, boards.map(({ features }, index) => ({ features, placement: design.boards[index]! }))]
}

const two = [board('a.kicad_pcb', 40, 20), board('b.kicad_pcb', 30, 30)]
const plain = [board('a.kicad_pcb', 40, 20, false), board('b.kicad_pcb', 30, 30, false)]

test('a single board gets the smallest case around it', () => {
  const { design, search, notes } = proposeEnclosureLayout(...project([plain[0]!]))
  // With 1 mm around the board, 40 by 20 becomes 42 by 22, and its corner at 1 gives x = 1 - 100 =
  // -99 and y = 1 - 50 = -49.
  expect(design).toMatchObject({ space: { width: 42, depth: 22 }, boards: [{ x: -99, y: -49, z: 5, rotation: 0 }] })
  // Attempts are sizes times orders, repeated orders included: one board has a single distinct
  // order, yet four count.
  expect(search).toMatchObject({ orders: 4, attempts: 4 * search.dimensions })
  expect(notes.at(-1)).toBe('a.kicad_pcb: dimensions use estimated component bounds.')
  expect(MechanicalDesignSchema.parse(design)).toEqual(design)
})

test('boards stand apart, and their sockets reach a wall', () => {
  const inputs = project(two)
  const proposal = proposeEnclosureLayout(...inputs)
  expect(proposal).toMatchObject({ externalPorts: 2, openingsAdded: 2, unresolved: [], wallCount: 1 })
  // Openings follow the order in which boards were placed, not the order of the inputs: here b
  // went first.
  expect(proposal.design.openings.map(({ name, wall }) => [name, wall])).toEqual([
    ['b · J1', 'minX'],
    ['a · J1', 'minX'],
  ])
  // The proposal lists its boards in placing order as well, so outlines are found by path and not
  // by index.
  const [one, other] = proposal.design.boards.map((placement) => {
    const { features } = inputs[1].find((input) => input.placement.path === placement.path)!
    return placeRect(placement, features.outline)
  })
  expect(overlap(one!, other!, 3)).toBe(false)
  expect(proposeEnclosureLayout(...inputs)).toEqual(proposal)
})

test('a case with an obstacle keeps its size, and boards go around what is as high as they are', () => {
  const place = (z: number) => {
    const obstacles = [{ name: 'Fan', x: 0, y: 0, z, width: 30, depth: 30, height: 10 }]
    return proposeEnclosureLayout(...project([plain[0]!], { obstacles }))
  }
  const { design, search } = place(2)
  // An obstacle has its own place in the case, so only the given size is tried, with the four
  // orders.
  expect(search).toMatchObject({ dimensions: 1, attempts: 4 })
  expect(design.space).toMatchObject({ width: 100, depth: 70, height: 20 })
  // The fan ends at x = 30; 1 mm of clearance and the fit slack put the board at 31.001.
  expect(design.boards).toMatchObject([{ x: expect.closeTo(31.001 - 100), y: -49, rotation: 0 }])
  // Raised to z = 12, the fan leaves room below it, and the board goes back to the corner.
  expect(place(12).design.boards).toMatchObject([{ x: -99, y: -49 }])
})

test('a port that has to use a wall turns its board', () => {
  const portAccess = [{ boardPath: 'a.kicad_pcb', ref: 'J1', access: 'external' as const, wall: 'maxY' as const }]
  const { design } = proposeEnclosureLayout(...project([two[0]!], { portAccess }))
  expect(design.boards).toMatchObject([{ rotation: 270 }])
  expect(design.openings).toMatchObject([{ wall: 'maxY' }])
})

test('a case grows as high as cables need it that are led above the boards, unless its size is fixed', () => {
  const boards = plain.map(({ path, features }) => {
    const socket: BoardConnector = { ref: 'J2', x: 115, y: 60, edge: 'minX', widthMm: 8, heightMm: 6 }
    return { path, features: { ...features, connectors: [socket] } }
  })
  const arrange = (bendRadius: number, length: number, changes: Changes = {}) => {
    const [from, to] = boards.map(({ path }) => ({ boardPath: path, ref: 'J2' }))
    const cable = { id: 'c', from: from!, to: to!, length, slack: 5 }
    const led = [{ ...cable, ...(bendRadius && { routing: { diameter: 2, bendRadius } }) }]
    return proposeEnclosureLayout(...project(boards, { connections: led, ...changes })).design.space.height
  }
  // A radius of 0 leaves out the routing, so nothing is added to the height of 7. Otherwise one
  // layer is added, 2 * (radius + clearance) + diameter: 2 * (3 + 1) + 2 = 10 gives 17, and 2 * (5
  // + 1) + 2 = 14 gives 21.
  expect([arrange(0, 200), arrange(3, 200), arrange(5, 200)]).toEqual([7, 17, 21])
  // The battery fixes the size of the case, so no extra height is tried and the cable's own
  // problem reaches the message.
  const obstacles = [{ name: 'Battery', x: 80, y: 50, z: 2, width: 20, depth: 20, height: 10 }]
  expect(() => arrange(9, 200, { obstacles })).toThrow(
    'a.kicad_pcb · J2 → b.kicad_pcb · J2 finds no way: it needs a smaller bend radius or a higher case.',
  )
  expect(() => arrange(3, 50, { obstacles })).toThrow('J2 would have to be 89 mm long.')
})

// The cases fail at different stages: a missing connector or an unlinked post stops the call
// before any search, while the others fail only once no size and order is left. For the print
// area, a turned to 20 by 40 beside b already fills 50 by 40 without gaps or margins.
test.each<[string, Changes, string]>([
  [
    'a cable has no connector',
    {
      connections: [
        {
          id: 'c',
          from: { boardPath: 'a.kicad_pcb', ref: 'J1' },
          to: { boardPath: 'b.kicad_pcb', ref: 'J9' },
          length: 90,
          slack: 5,
        },
      ],
    },
    'A cable endpoint is missing.',
  ],
  [
    'a cable is too short',
    {
      connections: [
        {
          id: 'c',
          from: { boardPath: 'a.kicad_pcb', ref: 'J1' },
          to: { boardPath: 'b.kicad_pcb', ref: 'J1' },
          length: 10,
          slack: 5,
        },
      ],
    },
    'No collision-free layout',
  ],
  [
    'a post stands below no hole',
    { mounts: [{ x: 0, y: 0, diameter: 3, outer: 6, height: 5 }] },
    'Link manual posts to PCB holes',
  ],
  [
    'a plug ends within the wall',
    {
      portAccess: [
        {
          boardPath: 'a.kicad_pcb',
          ref: 'J1',
          access: 'external',
          plug: { width: 8, height: 5, depth: 20, reach: 0 },
        },
      ],
    },
    'The plug of a.kicad_pcb · J1 reaches 0 mm in, and the wall alone takes 2 mm: set its reach.',
  ],
  ['the print area is too small', { layoutLimit: { width: 50, depth: 40 } }, 'No collision-free layout'],
])('says why there is no layout when %s', (_case, changes, message) => {
  // A string given to toThrow only has to occur in the message, so the plug's sentence matches
  // although the general one comes before it.
  expect(() => proposeEnclosureLayout(...project(two, changes))).toThrow(message)
})
