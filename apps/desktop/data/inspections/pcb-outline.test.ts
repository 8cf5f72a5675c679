/*
 * Checks when a board outline may be resized as a rectangle and, if not, which reason is given.
 * Outlines are written as short lines of four numbers, turned into segments and wrapped in an
 * inspection answer. Most of the refused ones are a 50 by 30 square with one side replaced.
 */
import { expect, test } from 'vitest'
import { inspectPcbOutline, parsePcbOutlineInspection } from './pcb-outline.ts'

/**
 * The sides go round the rectangle, each starting where the one before it ends.
 */
const SQUARE = ['0 0 50 0', '50 0 50 30', '50 30 0 30', '0 30 0 0']

/** An edge from "x y x y". */
function edge(line: string, index: number) {
  const [x, y, endX, endY] = line.split(' ').map(Number)
  const ends = { start: { x, y }, end: { x: endX, y: endY } }
  return {
    id: `e${index}`,
    owner: 'board',
    layer: 47,
    kind: 'segment',
    locked: false,
    toolOwnedOutline: false,
    ...ends,
  }
}

/**
 * The counts follow the rows, so the list is complete unless `change` says otherwise.
 */
const inspection = (rows: unknown[], change: object = {}) => ({
  contract: { name: 'orvenix.pcb-inspection', version: '2.0.0' },
  coordinateSystem: { units: 'mm', origin: 'KiCad board origin', x: 'right', y: 'down' },
  revision: 'a'.repeat(64),
  results: { board_geometry: { rows, returned: rows.length, total: rows.length, truncated: false, ...change } },
})

const bounds = { minX: 0, minY: 0, maxX: 50, maxY: 30 }

// The single rectangle runs from its far corner back to 0 0; its bounds come out the same, as they
// are the least and greatest coordinates.
test.each<[string, object[], object]>([
  ['four sides', SQUARE.map(edge), { edgeIds: ['e0', 'e1', 'e2', 'e3'], bounds }],
  ['one rectangle', [{ ...edge('50 30 0 0', 0), kind: 'rectangle' }], { edgeIds: ['e0'], bounds }],
  ['nothing yet', [], { edgeIds: [], bounds: null }],
])('an outline of %s can be resized', async (_case, rows, outline) => {
  const client = { callTool: async () => ({ result: { json: inspection(rows) } }) }
  const expected = { sourceSha256: 'a'.repeat(64), ...outline, editable: true, reason: null }
  expect(await inspectPcbOutline(client, 'p')).toEqual(expected)
})

// The reasons are tried in order, so a row must pass all earlier checks to reach its own. A
// slanting side and a mere point both fail as not axis-aligned, since exactly one coordinate must
// stay the same. "50 0 50 20" stops short of the corner at 30. "0 0 0 30" is the last side
// backwards, which leaves three different sides; the last row has four sides but one ID.
test.each<[string, object[], object?]>([
  ['The outline inspection is incomplete.', SQUARE.map(edge), { truncated: undefined }],
  ['The outline inspection is incomplete.', SQUARE.map(edge), { total: 5 }],
  ['This runtime cannot verify native outline IDs and locks.', [{ ...edge('0 0 1 1', 0), id: '' }]],
  ['This outline is locked.', SQUARE.map(edge).with(2, { ...edge('50 30 0 30', 2), locked: true })],
  ['The outline has no usable width or height.', ['0 0 50 0', '50 0 0 0'].map(edge)],
  ['This outline is not a simple rectangle.', [...SQUARE, '10 10 20 10'].map(edge)],
  ['The outline is not an axis-aligned rectangle.', SQUARE.with(1, '0 0 50 30').map(edge)],
  ['The outline is not an axis-aligned rectangle.', SQUARE.with(1, '0 0 0 0').map(edge)],
  ['The rectangle has additional edge vertices.', SQUARE.with(1, '50 0 50 20').map(edge)],
  ['The outline has duplicate or disconnected edges.', SQUARE.with(1, '0 0 0 30').map(edge)],
  ['The outline has duplicate or disconnected edges.', SQUARE.map((line) => edge(line, 0))],
])('an outline is left to KiCad: %s', (reason, rows, change) => {
  expect(parsePcbOutlineInspection(inspection(rows, change))).toEqual({
    sourceSha256: 'a'.repeat(64),
    edgeIds: [],
    bounds: null,
    editable: false,
    reason: expect.stringContaining(reason) as string,
  })
})

test('an answer in another form is no outline', () => {
  // An answer that can't be read throws, whereas a readable outline that can't be resized is
  // returned with its reason.
  expect(() => parsePcbOutlineInspection({ results: {} })).toThrow('Inspect the saved PCB before changing its outline.')
})
