/*
 * Checks how connectors meet the walls of a case: whether they need an opening, how large it is,
 * and where the boxes of plugs and cut-outs land. The tests share one case, one board and one USB
 * connector, and spread them into variants instead of changing them. Wall positions follow from
 * the case's inside, here x from 10 to 70 and y from 20 to 60, with walls 2 thick around it.
 */
import { expect, test } from 'vitest'
import type { BoardConnector, BoardFeatures } from './enclosure-fit.ts'
import {
  connectorAccess,
  connectorOpening,
  defaultConnectorAccess,
  enclosureOpeningBounds,
  enclosureOpeningClearance,
  portEnvelopes,
  rotatedEdge,
} from './enclosure-ports.ts'
import type { EnclosureDesign } from './enclosure.ts'

const path = 'board.kicad_pcb'
const space = { x: 10, y: 20, width: 60, depth: 40, height: 20, wall: 2, floor: 2, lid: 2, clearance: 1 }
const design: EnclosureDesign = {
  version: 1,
  mode: 'generated',
  confirmed: false,
  source: null,
  space,
  boards: [],
  obstacles: [],
  mounts: [],
  openings: [],
}
const usb: BoardConnector = {
  ref: 'J1',
  footprint: 'USB_C_Receptacle_HRO',
  x: 4,
  y: 10,
  edge: 'minX',
  widthMm: 9,
  heightMm: 3.2,
  bounds: { minX: 0, minY: 5.5, maxX: 7, maxY: 14.5 },
}
const features: BoardFeatures = {
  pcbRevision: '1',
  thicknessMm: 1.6,
  outline: { minX: 0, minY: 0, maxX: 50, maxY: 20, widthMm: 50, heightMm: 20 },
  holes: [],
  connectors: [usb],
}

test.each([
  ['USB_C_Receptacle', 'external'],
  ['RJ45', 'external'],
  ['MICRO-SD_Socket', 'external'],
  ['Amphenol_132289_sma_EdgeMount', 'external'],
  ['JST_PH_S4B', 'internal'],
  ['', 'internal'],
])('connectors called "%s" are %s', (name, access) => expect(defaultConnectorAccess(name)).toBe(access))

// A choice beats a cable, and a cable beats the position at the edge. Once J2 is wired, its
// `isForOutside` no longer counts and the JST name decides, which gives internal.
test('what stands out over the edge is plugged in from outside, unless a cable ends there or somebody has chosen', () => {
  const socket = { ref: 'J2', footprint: 'JST_PH_S4B', isForOutside: true }
  const end = (ref: string) => ({ boardPath: path, ref })
  const wired = { ...design, connections: [{ id: 'c', from: end('J2'), to: end('J3'), length: 100, slack: 0 }] }
  const chosen = { ...wired, portAccess: [{ ...end('J2'), access: 'external' as const }] }
  const access = [design, wired, chosen].map((one) => connectorAccess(one, path, socket))
  expect(access).toEqual(['external', 'internal', 'external'])
})

test('an opening is as wide as the face that looks through the wall, unless somebody has measured it', () => {
  // The centre of 1.4 differs from half the height, 1.5, so the result shows which of them is
  // used. The face measures 9 along x and 3.2 along y; a minX wall runs along y and therefore
  // takes 3.2.
  const face = {
    bounds: { minX: 0, minY: 1, maxX: 9, maxY: 4.2 },
    heightMm: 3,
    centerZ: 1.4,
    source: 'fabrication-outline',
  }
  const measured = { ...usb, face }
  expect(connectorOpening(measured)).toEqual({
    x: 4.5,
    y: 2.6,
    width: expect.closeTo(3.2),
    height: 3,
    centerZ: 1.4,
    shape: 'rounded',
    source: 'fabrication-outline',
  })
  expect(connectorOpening(measured, 'maxY').width).toBe(9)
  expect(connectorOpening(measured, 'minX', { width: 10, height: 4 })).toMatchObject({
    width: 10,
    height: 4,
    centerZ: 1.4,
    source: 'Custom dimensions',
  })
  // The "c" must be followed by the end of the name or by something other than a letter or digit,
  // so the 2 in USB_C2 rules it out.
  const shapes = ['USB-C', 'usb c 16P', 'USB_C2', 'USB_Micro-B'].map(
    (footprint) => connectorOpening({ ...usb, footprint }).shape,
  )
  expect(shapes).toEqual(['rounded', 'rounded', 'rectangle', 'rectangle'])
})

test('a side looks to the next wall after each quarter turn', () => {
  expect(rotatedEdge('maxX', 90)).toBe('maxY')
  expect(rotatedEdge('minY', 90)).toBe('maxX')
  // Counted from maxX at index 0, -90 gives -1, which `at` reads from the end of the list, and 270
  // gives 3: the same last entry.
  expect([-90, 270].map((rotation) => rotatedEdge('maxX', rotation))).toEqual(['minY', 'minY'])
})

// An allowance of 0.1 counts twice, so the default of 0.4 grows to 0.6. A clearance of 0 is a
// value of its own and doesn't bring the default back.
test('the clearance of openings counts the error of both surfaces', () => {
  expect(enclosureOpeningClearance({ fitAllowance: 0.1 })).toBeCloseTo(0.6)
  expect(enclosureOpeningClearance({ openingClearance: 0 })).toBe(0)
})

test('plugs take their room outside the wall that their connector looks at', () => {
  const plug = { width: 12, height: 6, depth: 15, reach: 8, travel: 10 }
  const withPlug: EnclosureDesign = {
    ...design,
    portAccess: [{ boardPath: path, ref: 'J1', access: 'external', plug }],
  }
  const at = (rotation: number, x: number, y: number) =>
    portEnvelopes(withPlug, [{ placement: { path, x, y, z: 5, rotation }, features }])
  const name = 'J1 plug access'
  // The underside lies at 5, the board is 1.6 thick and half of the connector's 3.2 comes on top;
  // the plug's box starts 3 below that centre.
  const inHeight = { z: expect.closeTo(5 + 1.6 + 1.6 - 3), height: 6 }
  // Depth and travel add up to 25, so the box runs from -17 to the wall's outer surface at x = 8.
  // The connector's middle is at y = 35, and half the plug's width less makes 29.
  expect(at(0, 12, 25)).toEqual([
    {
      boardPath: path,
      ref: 'J1',
      face: 'minX',
      gap: 2,
      reach: 8,
      plug: { name, x: -17, width: 25, y: 29, depth: 12, ...inHeight },
    },
  ])
  // Turned round, it looks at the wall on the right, 3 mm before it.
  expect(at(180, 67, 50)).toMatchObject([{ face: 'maxX', gap: 3, plug: { x: 72, width: 25, y: 34, ...inHeight } }])
  // A quarter turn takes minX to minY. The front then lies right on the inner face at y = 20, and
  // the plug's room ends at 18, outside the wall.
  expect(at(90, 40, 20)).toMatchObject([{ face: 'minY', gap: 0, plug: { y: -7, depth: 25, x: 24, width: 12 } }])
  expect(at(45, 12, 25)).toEqual([])
})

test('an opening is cut through its wall and as deep again into the case', () => {
  const openings: EnclosureDesign['openings'] = [
    { name: 'J1', wall: 'maxX', offset: 30, z: 5, width: 10, height: 4 },
    { name: 'J2', wall: 'minY', offset: 30, z: 5, width: 10, height: 4 },
  ]
  // Both boxes start one wall thickness below the inner face's coordinate. For maxX that is inside
  // the case, 68 to 72 with the wall from 70; for minY it is the outer surface, 18 to 22 with the
  // wall up to 20.
  expect(enclosureOpeningBounds({ ...design, openings })).toEqual([
    { name: 'J1', x: 68, width: 4, y: 25, depth: 10, z: 5, height: 4 },
    { name: 'J2', x: 25, width: 10, y: 18, depth: 4, z: 5, height: 4 },
  ])
})
