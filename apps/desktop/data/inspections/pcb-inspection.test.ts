/*
 * Checks the reading of PCB inspections: which parts are found, which answers are refused, and how
 * typed positions, copper warnings and drawings are understood. The core service's own inspection
 * code runs on a fixture board in place of a connection, so requests and answers keep the form
 * that both sides share.
 */
import { readFileSync } from 'node:fs'
import type { PcbInspectionQuery } from '@orvenix/model/pcb-inspection'
import { expect, test } from 'vitest'
import { inspectBoard } from '../../../core/src/board/pcb/inspection.ts'
import { readBoard } from '../../../core/src/board/pcb/scene.ts'
import {
  inspectPcbParts,
  parsePartPositionInput,
  parsePcbPartInspection,
  pcbPlacementWarnings,
  pcbSvgHasNativeCoordinates,
} from './pcb-inspection.ts'

const lamp = readFileSync(new URL('../../../core/src/board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const revision = 'a'.repeat(64)
const board = { sourceId: 'lamp', manifestSha256: 'b'.repeat(64) }

/** The core service's own inspection, called as the client calls it. */
const client = {
  async callTool(_name: string, args?: unknown) {
    // The round trip through JSON drops undefined fields such as `near` or `references`, as
    // sending them would.
    const query = JSON.parse(JSON.stringify(args)) as PcbInspectionQuery & { projectId: string; board?: typeof board }
    // The answer names the board that was asked for, which is what the client compares with its
    // selection.
    const _board = query.board && { projectId: query.projectId, ...query.board }
    return { result: { json: { ...inspectBoard(readBoard(lamp), revision, query), _board } } }
  },
}

test('parts are found by their place or their reference, on the board that was asked for', async () => {
  const near = await inspectPcbParts(client, 'p', { near: { x: 119, y: 60, radius: 5 } })
  expect(near).toMatchObject({ sourceSha256: revision, parts: [{ ref: 'D<1>' }], truncated: false })
  expect((await inspectPcbParts(client, 'p', { reference: 'R1' }, board)).parts).toMatchObject([{ ref: 'R1', x: 110 }])
  // This answer names source "x" where "lamp" was chosen, and is refused for that before its parts
  // are read.
  const other = { callTool: async () => ({ result: { json: { _board: { projectId: 'p', sourceId: 'x' } } } }) }
  await expect(inspectPcbParts(other, 'p', {}, board)).rejects.toThrow('does not belong to the selected board source')
})

test('positions are taken only from an inspection in the known form', () => {
  const inspection = inspectBoard(readBoard(lamp), revision, { kinds: ['components'], limitPerKind: 200 })
  const [part] = inspection.results.components!.rows
  const withRows = (rows: unknown[]) => ({ ...inspection, results: { components: { rows } } })
  const needed = 'A saved PCB inspection is required before positioning parts.'
  // Apart from the first, each is a real inspection with one thing altered: the version, the
  // direction of the y axis, or a digest in capitals.
  for (const unknown of [
    { jobId: 'j' },
    { ...inspection, contract: { name: 'orvenix.pcb-inspection', version: '3.0.0' } },
    { ...inspection, coordinateSystem: { ...inspection.coordinateSystem, y: 'up' } },
    { ...inspection, revision: 'A'.repeat(64) },
  ]) {
    expect(() => parsePcbPartInspection(unknown)).toThrow(needed)
  }
  expect(() => parsePcbPartInspection(withRows([part, part]))).toThrow('Duplicate part references need resolving')
  expect(() => parsePcbPartInspection(withRows([{ ...part, ref: '' }]))).toThrow('1 to 80 characters')
})

// A rotation is brought into 0 to 360: -450 leaves -90, and a full turn more makes 270. `Number`
// would read an empty text as 0 and "0x10" as 16, so the pattern has to refuse them first.
test.each([
  [' 12.5 ', '-1e1', '-450', { x: 12.5, y: -10, rotation: 270 }],
  ['10000', '.5', '360000', { x: 10_000, y: 0.5, rotation: 0 }],
  ['10000.1', '0', '0', null],
  ['0', '0', '360001', null],
  ['', '0', '0', null],
  ['0x10', '0', '0', null],
  ['1 mm', '0', '0', null],
])('the typed position %j %j %j means %j', (x, y, rotation, position) => {
  expect(parsePartPositionInput({ x, y, rotation })).toEqual(position)
})

test('moving a part warns of the copper that it leaves behind', () => {
  // Only positive counts are added up: the -1 of VCC is dropped rather than lowering the 2 of GND,
  // and a net that is null adds nothing.
  const staleCopper = { GND: { staleCount: 2, shortedCount: 0 }, VCC: { staleCount: -1, shortedCount: 3 }, other: null }
  expect(pcbPlacementWarnings({ result: { json: { staleCopper } } })).toEqual({ affectedCopper: 2, possibleShorts: 3 })
  expect(pcbPlacementWarnings({})).toEqual({ affectedCopper: 0, possibleShorts: 0 })
})

// Only the root tag is searched, in capitals or not, so the attribute on an inner group doesn't
// count. Either kind of quote will do, but no spaces around the equals sign.
test.each([
  [`<?xml version="1.0"?>\n<SVG width="1" data-tallvine-coordinate-system='kicad-pcb-mm-v1'>`, true],
  ['<svg data-tallvine-coordinate-system = "kicad-pcb-mm-v1">', false],
  ['<svg><g data-tallvine-coordinate-system="kicad-pcb-mm-v1"/></svg>', false],
])('%s has native coordinates: %s', (svg, expected) => {
  expect(pcbSvgHasNativeCoordinates(svg)).toBe(expected)
})
