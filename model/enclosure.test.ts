/*
 * Runs whole designs through the schema and compares the complete list of messages, so an extra
 * complaint fails a test as much as a lacking one. One valid design is the base, and each row
 * replaces some of its top-level keys. Messages about the design as a whole have nothing before
 * the colon; the others start with the path of their field.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { MechanicalDesignSchema } from './enclosure.ts'

const space = { x: 0, y: 0, width: 80, depth: 50, height: 20, wall: 2, floor: 2, lid: 2, clearance: 0 }
const board = { path: 'board.kicad_pcb', x: 0, y: 0, z: 5, rotation: 0 }
const mount = { x: 4, y: 4, diameter: 3, outer: 6, height: 5 }
const holder = { boardPath: 'board.kicad_pcb', kind: 'corner-clamps' }
const design = {
  version: 1,
  mode: 'generated',
  confirmed: false,
  source: null,
  space,
  boards: [board],
  obstacles: [],
  mounts: [mount],
  openings: [],
}
/**
 * Lacks the required `bossDiameter`, so a row has to add one before this can pass.
 */
const closure = { kind: 'lift-off', screwDiameter: 3, screwLength: 10, pilotDiameter: 2.5, clearanceDiameter: 3.2 }

// Some rows sit right at a limit: a post of 3 around a hole of 3 fails because the outer diameter
// must be larger, not equal. The doubled board is found because "." and empty segments are dropped
// before paths are compared.
test.each<[string, object, string[]]>([
  ['a small case', {}, []],
  ['an imported case without its file', { mode: 'imported' }, [': Choose the enclosure file first']],
  [
    'one board twice',
    { boards: [board, { ...board, path: './/board.kicad_pcb' }] },
    [': Include each PCB file only once in the enclosure'],
  ],
  ['two holders of one board', { holders: [holder, holder] }, ['holders: Choose one holder per board']],
  [
    'holders whose paths are written differently',
    { holders: [holder, { ...holder, boardPath: './board.kicad_pcb' }] },
    [],
  ],
  [
    'a post without a wall',
    { mounts: [mount, { ...mount, outer: 3 }] },
    ['mounts.1: Mount diameter must leave a wall around the hole'],
  ],
  [
    'a board outside the project',
    { boards: [{ ...board, path: 'a/../../board.kicad_pcb' }] },
    ['boards.0.path: Choose a file inside this project'],
  ],
  [
    'numbers out of range',
    { space: { ...space, x: 10_000.5, width: 0, wall: Number.NaN } },
    [
      'space.x: Use a number from -10000 to 10000',
      'space.width: Use a number above 0, at most 2000',
      'space.wall: Use a number from 0.5 to 20',
    ],
  ],
  [
    'a lid without screws whose boss is too thin',
    { closure: { ...closure, bossDiameter: 4 } },
    ['closure.bossDiameter: Use a number from 5 to 20'],
  ],
])('%s', (_case, change, expected) => {
  expect(issues(MechanicalDesignSchema, { ...design, ...change })).toEqual(expected)
})

// Unknown keys are dropped without an error, at the top as well as inside `space`.
test('a design keeps its known keys only', () => {
  expect(MechanicalDesignSchema.parse({ ...design, space: { ...space, color: 'red' }, by: 'me' })).toEqual(design)
})
