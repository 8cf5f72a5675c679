/*
 * Checks which message a new cable gets for its ends, length and slack, and that a valid one gets
 * null. Each row is run against a design with two boards, each with a single connector J1, and a
 * chosen number of existing cables.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { CheckedBoard } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { enclosureConnectionError } from './connection-error.ts'

const boards = ['a.kicad_pcb', 'b.kicad_pcb'].map((path): CheckedBoard => ({
  placement: { path, x: 0, y: 0, z: 5, rotation: 0 },
  features: {
    pcbRevision: '1',
    thicknessMm: 1.6,
    outline: { minX: 0, minY: 0, maxX: 40, maxY: 20, widthMm: 40, heightMm: 20 },
    holes: [],
    connectors: [{ ref: 'J1', x: 5, y: 5, edge: 'minX', widthMm: 8, heightMm: 6 }],
  },
}))
const port = (boardPath: string, ref = 'J1') => ({ boardPath, ref })
const [a, b, none] = [port('a.kicad_pcb'), port('b.kicad_pcb'), port('', '')]
/**
 * These run from b to a while the rows ask for a to b, so a match shows that direction doesn't
 * matter. All join the same two ports.
 */
const cables = (count: number): EnclosureDesign['connections'] =>
  Array.from({ length: count }, (_, index) => ({ id: String(index), from: b, to: a, length: 50, slack: 5 }))

// The optional numbers are length, slack and the count of existing cables. Rows that break several
// rules fix their order: with 100 cables, a missing port is reported before the limit, and the
// limit before the duplicate.
test.each<[string | null, Parameters<typeof enclosureConnectionError>[2], typeof a, number?, number?, number?]>([
  [null, a, b],
  [null, a, b, 50, 49.9],
  ['Choose a board and connector for each end.', none, none],
  ['Choose the To board, then its connector.', a, none],
  ['Choose a connector in both Port menus to add this cable guide.', port('a.kicad_pcb', ''), port('b.kicad_pcb', '')],
  ['Choose the From port to finish this cable guide.', port('a.kicad_pcb', ''), b, 50, 5, 100],
  ['A selected port is unavailable. Choose it again.', a, port('b.kicad_pcb', 'J7')],
  ['A selected port is unavailable. Choose it again.', a, port('gone.kicad_pcb')],
  ['Choose two different ports.', a, a],
  ['This case already has 100 connections.', a, b, 50, 5, 100],
  ['These ports are already connected.', a, b, 50, 5, 1],
  ['Cable length must be between 0 and 2,000 mm.', a, b, 2001],
  ['Extra room must be smaller than the cable length.', a, b, 50, 50],
])('says of a new cable: %s', (message, from, to, length = 100, slack = 10, count = 0) => {
  const design = {
    ...defaultEnclosureDesign(null),
    boards: boards.map(({ placement }) => placement),
    connections: cables(count),
  }
  expect(enclosureConnectionError(design, boards, from, to, length, slack)).toBe(message)
})
