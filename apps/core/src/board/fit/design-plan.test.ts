/*
 * Reads small boards from text, derives default designs from them, and tests the plan or the whole
 * report that follows. The shared scene and design are never changed: tests spread `usual` or
 * `tight` into new objects and replace only the values in question. The last two tests read boards
 * of their own from altered text. Reports are searched by code or message, because other issues
 * may stand beside the expected one.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../../../../desktop/ui/enclosure/geometry/default-design.ts'
import { boardFeatures } from '../case/board-features.ts'
import { readBoard } from '../pcb/scene.ts'
import { checkDesign } from './designed-case.ts'
import { planDesign } from './design-plan.ts'
import { fitFeatures } from './fit-features.ts'

/** 60 × 40 mm, with a socket at its left edge that is as wide as the board. */
const BOARD = `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
  (gr_rect (start 0 0) (end 60 40) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  (footprint "Connector_USB:USB_C_Receptacle_Horizontal" (layer "F.Cu") (at 3 20 270)
    (property "Reference" "J1" (at 0 0) (layer "F.SilkS"))
    (fp_rect (start -20 -3.5) (end 20 3.5) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
    (pad "1" smd rect (at -1 -4) (size 0.5 1) (layers "F.Cu")) (pad "2" smd rect (at 1 -4) (size 0.5 1) (layers "F.Cu"))))`
/**
 * The socket is turned by 270 degrees, so its 40 mm run along y from 0 to 40, and its 7 mm along x
 * from -0.5 to 6.5, half a millimetre past the left edge.
 */
const scene = readBoard(BOARD)
const features = boardFeatures(scene)
const fit = fitFeatures(scene, features, '0'.repeat(64))
const usual = defaultEnclosureDesign(fit)
/**
 * Runs from y -0.5 to 40.5, just 1 mm longer than the board.
 */
const tight = { ...usual, space: { ...usual.space, y: -0.5, depth: 41, clearance: 0.4 } }

const questionOf = (design: EnclosureDesign) => ({
  design,
  boards: design.boards.map((placement) => ({ placement, features, fit })),
})

test('a wall is open from end to end before a connector as wide as it, but not for whatever somebody types', async () => {
  const isPastWall = async (design: EnclosureDesign) =>
    (await checkDesign(questionOf(design))).report.issues.some(({ code }) => code === 'opening-bounds')
  const [opening] = tight.openings
  expect(await isPastWall(tight)).toBe(false)
  // The same opening with the same numbers: only `followBoard` decides whether its bounds are
  // forgiven.
  expect(await isPastWall({ ...tight, openings: [{ ...opening!, followBoard: false }] })).toBe(true)
  const { boards } = questionOf(tight)
  // The plan cuts openings to the inside of their wall, so this one ends at -0.5 and at -0.5 + 41
  // = 40.5.
  expect(planDesign(tight, boards).openings).toMatchObject([{ from: -0.5, to: 40.5 }])
})

test('a socket that is too near to a closed wall needs an opening as much as room', async () => {
  const space = { ...usual.space, x: -1 }
  const messageFor = async (access: 'internal' | 'external') => {
    // Both runs have the wall in the same place and differ only in `access`.
    const design = { ...usual, space, portAccess: [{ boardPath: 'board.kicad_pcb', ref: 'J1', access }] }
    const { report } = await checkDesign(questionOf(design))
    return report.issues.find(({ code }) => code === 'outside-space')?.message
  }
  expect(await messageFor('internal')).toContain('open the wall before J1')
  expect(await messageFor('external')).toBeUndefined()
})

test.each([
  ['inside', {}, []],
  ['in a wall', { x: usual.space.x - 1 }, ['error']],
  ['in the lid', { height: 60 }, ['error']],
  ['beside the case', { x: usual.space.x + usual.space.width + 5 }, ['review']],
])('what room is kept for lies in the case: a battery %s', async (_where, place, severities) => {
  const { x, y, floor: z } = usual.space
  // `place` comes last, so that each row overrides the position or height of a battery that
  // otherwise stands on the floor in a corner of the inside.
  const battery = { name: 'Battery', x, y, z, width: 10, depth: 10, height: 1, ...place }
  const { report } = await checkDesign(questionOf({ ...usual, obstacles: [battery] }))
  const about = report.issues.filter(({ message }) => /^Battery (reaches into|lies outside)/.test(message))
  expect(about.map(({ severity }) => severity)).toEqual(severities)
})

// `gap` is the distance between the boards, as the other one is moved left by its own 60 mm and
// the gap. `x` is where the inside begins: the last row keeps the gap of 10 mm that is enough in
// the first, and only brings the wall 18 mm nearer.
test.each([
  ['room', 10, -90, []],
  ['another board before it', 3, -90, ['J1 needs room for itself and its cable, and there is another board']],
  ['a wall before it', 10, -72, ['J1 needs room for itself and its cable, and there is a wall']],
])('the plug of a cable between boards has %s', async (_what, gap, x, said) => {
  const [placement] = usual.boards
  const other = { ...placement!, path: 'other.kicad_pcb', x: placement!.x - 60 - gap }
  const ends = [placement!, other].map(({ path }) => ({ boardPath: path, ref: 'J1' }))
  const cable = { id: 'cable', from: ends[0]!, to: ends[1]!, length: 200, slack: 10 }
  const space = { ...usual.space, x, width: 200 }
  const design = { ...usual, space, boards: [placement!, other], openings: [], connections: [cable] }
  const { report } = await checkDesign(questionOf(design))
  const found = report.issues.filter(({ code }) => code === 'plug-collision')
  // Lists of different length aren't equal, so a second message about the other end of the cable
  // would fail as well.
  expect(found.map(({ message }) => message)).toEqual(said.map((text) => expect.stringContaining(text)))
})

test('no thin bridge stays between an opening and the rim', () => {
  const { space } = usual
  const isOpenAbove = (below: number) => {
    // The height of 4 mm cancels out, which leaves the top of the opening exactly `below` under
    // the rim. No connector belongs to it, so only that distance can open it upwards.
    const high = { wall: 'maxX' as const, offset: 20, width: 10, height: 4, z: space.floor + space.height - 4 - below }
    const design = { ...usual, openings: [{ name: 'Air', ...high }] }
    return planDesign(design, questionOf(design).boards).openings[0]?.toRim
  }
  expect([isOpenAbove(0.5), isOpenAbove(3)]).toEqual([true, false])
})

test('the first case has no post where something is soldered into its hole', () => {
  const hole = (ref: string, x: number) => `(footprint "MountingHole:M3" (layer "F.Cu") (at ${x} 20)
    (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS"))
    (pad "" np_thru_hole circle (at 0 0) (size 3.2 3.2) (drill 3.2) (layers "*.Cu")))`
  const resistor = `(footprint "R_0805" (layer "B.Cu") (at 41.8 20) (property "Reference" "R1" (at 0 0) (layer "B.SilkS"))
    (pad "1" smd rect (at -1 0) (size 1 1.4) (layers "B.Cu")) (pad "2" smd rect (at 1 0) (size 1 1.4) (layers "B.Cu")))`
  // Takes off the parenthesis that closes the board, adds the footprints and closes it again. The
  // hole of H2 reaches from x 38.4 to 41.6, and the nearer pad of R1 from 40.3 to 41.3, so they
  // overlap; H1 is 10 mm further away.
  const holed = readBoard(BOARD.replace(/\)$/, `${hole('H1', 30)}${hole('H2', 40)}${resistor})`))
  const { mounts } = defaultEnclosureDesign(fitFeatures(holed, boardFeatures(holed), '0'.repeat(64)))
  expect(mounts.map(({ holeId }) => holeId)).toEqual(['H1'])
})

test('a socket without a telling name gets an opening where it stands out over the edge', () => {
  const opened = (x: number) => {
    const nameless = readBoard(
      BOARD.replace('Connector_USB:USB_C_Receptacle', 'Maker:HR911105A').replace('(at 3 20', `(at ${x} 20`),
    )
    const { openings } = defaultEnclosureDesign(fitFeatures(nameless, boardFeatures(nameless), '0'.repeat(64)))
    return openings.map(({ ref, wall }) => `${ref} ${wall}`)
  }
  // At x 3 the outline of the socket begins at 3 - 3.5 = -0.5, beyond the edge. At 3.5 it begins
  // at 0, flush with the edge, which isn't enough for an opening.
  expect([opened(3), opened(3.5)]).toEqual([['J1 minX'], []])
})
