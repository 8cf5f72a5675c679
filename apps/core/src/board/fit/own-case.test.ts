/*
 * Takes cases modelled in code through the whole way of an imported one: written to a file,
 * measured, laid around a board, checked and built. The board is the same small one nearly
 * everywhere, so expected places can be worked out from its coordinates. A first check tells the
 * room inside the case, from which the design is laid out, and a second one judges that design.
 * Some tests then change the design or the board after it is laid out, to see what is told.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { Manifold, Vec3 } from 'manifold-3d'
import { expect, test } from 'vitest'
import { caseAroundBoards } from '../../../../desktop/ui/enclosure/geometry/case-around-boards.ts'
import { defaultEnclosureDesign } from '../../../../desktop/ui/enclosure/geometry/default-design.ts'
import { type Body, bodyOf, stl } from '../case/body.ts'
import { boardFeatures } from '../case/board-features.ts'
import { stepFile } from '../case/step-file.ts'
import { stepPreview } from '../case/step-preview.ts'
import { solids } from '../pcb/areas.ts'
import { readBoard } from '../pcb/scene.ts'
import { buildDesign, checkDesign } from './designed-case.ts'
import { existingCase, solidOf } from './existing-case.ts'
import { fitFeatures } from './fit-features.ts'

/**
 * The pad is unplated and sits at the origin of its footprint, so the hole lies exactly at the x
 * and y given here.
 */
const hole = (ref: string, x: number, y: number) => `
  (footprint "MountingHole:MountingHole_3.2mm_M3" (layer "F.Cu") (at ${x} ${y})
    (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS"))
    (pad "" np_thru_hole circle (at 0 0) (size 3.2 3.2) (drill 3.2) (layers "*.Cu" "*.Mask")))`

/** 60 × 40 mm, with a socket at its left edge and screws at its right end only. */
const BOARD = `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
  (gr_rect (start 100 50) (end 160 90) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  ${hole('H1', 155, 55)} ${hole('H2', 155, 85)}
  (footprint "Connector_USB:USB_C_Receptacle_Horizontal" (layer "F.Cu") (at 103 60 270)
    (property "Reference" "J1" (at 0 0) (layer "F.SilkS"))
    (fp_rect (start -4.5 -3.5) (end 4.5 3.5) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
    (pad "1" smd rect (at -1 -4) (size 0.5 1) (layers "F.Cu")) (pad "2" smd rect (at 1 -4) (size 0.5 1) (layers "F.Cu"))))`

const scene = readBoard(BOARD)
const features = boardFeatures(scene)
const fit = fitFeatures(scene, features, '0'.repeat(64))
const madeAt = '2027-01-01T10:00:00Z'
const library = await solids()
const { Manifold: Solid, CrossSection: Area } = library

/**
 * The second argument is the corner with the lowest coordinates, not the middle.
 */
const block = (size: Vec3, at: Vec3) => Solid.cube(size).translate(at)
/** Around 70 × 44 × 20 mm, open above. */
const box = (wall = 2, floor = 2) =>
  block([70 + 2 * wall, 44 + 2 * wall, 20 + floor], [-wall, -wall, 0]).subtract(block([70, 44, 21], [0, 0, floor]))
/**
 * The square is drawn smaller by the radius and then grown by it, which rounds its corners without
 * changing the size wanted. For a radius of 5 and 3 mm more, 66 mm grow by 5 on each side to 76,
 * the outside of a 3 mm wall.
 */
const rounded = (radius: number, more: number) =>
  Area.square([70 + 2 * (more - radius), 44 + 2 * (more - radius)], true).offset(radius, 'Round', 2, 40)
/**
 * They start at z 1, inside the 2 mm floor, so that they become one piece with the box. The room
 * is still expected to measure 70 × 44 mm, as if they weren't there.
 */
const ribs = [
  ...[15, 35, 55].map((x) => Solid.union([block([1.5, 1.2, 12], [x, 0, 1]), block([1.5, 1.2, 12], [x, 42.8, 1])])),
  block([1.5, 2, 12], [0, 31, 1]), // before the socket
]

/** Somewhere in its file, as cases mostly are. */
const filed = (solid: Manifold, scale = 1): Body => bodyOf('Case', solid.translate([33, -12, 5]).scale(1 / scale))

/**
 * The scale undoes the division made when the body is filed: 70 mm become about 2.756 units at
 * 25.4, and 70 mm again when read. The position is only a start, for the case is laid around the
 * boards later.
 */
const imported = (scale = 1): EnclosureDesign => ({
  ...defaultEnclosureDesign(fit),
  mode: 'imported',
  source: { path: 'cad/imports/case.stl', scale, position: [0, 0, 0], rotation: [0, 0, 0] },
})

const questionOf = (design: EnclosureDesign, source: Uint8Array) => {
  return { design, source, boards: design.boards.map((placement) => ({ placement, features, fit })) }
}

/**
 * The room comes from a check of the design as it is, before the case lies around its boards. A
 * source whose room can't be measured therefore can't be laid out here.
 */
async function laidAround(source: Uint8Array, design = imported()): Promise<EnclosureDesign> {
  const { room } = await checkDesign(questionOf(design, source))
  return caseAroundBoards(
    design,
    room!,
    design.boards.map((placement) => ({ placement, features: fit })),
  )
}

/**
 * Only errors count: each report also holds notes to review, which would upset the exact lists
 * expected below.
 */
async function errorsOf(design: EnclosureDesign, source: Uint8Array): Promise<string[]> {
  const { report } = await checkDesign(questionOf(design, source))
  return report.issues.filter(({ severity }) => severity === 'error').map(({ message }) => message)
}

test.each<[string, Manifold, { scale?: number; isStep?: boolean }]>([
  ['a box', box(), {}],
  [
    'a rounded one, drawn in a CAD program',
    rounded(5, 3)
      .extrude(23)
      .subtract(rounded(2, 0).extrude(23).translate(0, 0, 3)),
    { isStep: true },
  ],
  ['one with ribs', Solid.union([box(), ...ribs]), {}],
  ['one in inches', box(), { scale: 25.4 }],
])("somebody's own case gets openings and posts around the board: %s", async (_name, solid, { scale, isStep }) => {
  const body = filed(solid, scale)
  // Both ways end in bytes that the check reads alike; the STEP file is turned into its preview
  // first.
  const source = isStep ? await stepPreview(new TextEncoder().encode(stepFile('case', [body], madeAt))) : stl(body)
  const design = await laidAround(source, imported(scale))
  expect(design.space).toMatchObject({ width: 70, depth: 44, height: 20 })
  const { report } = await checkDesign(questionOf(design, source))
  expect(report.issues.filter(({ severity }) => severity === 'error')).toEqual([])
  // The solid is still in millimetres and not yet moved, so its size can be compared directly, to
  // within 0.05 mm.
  const { min, max } = solid.boundingBox()
  expect(report.outsideSize?.width).toBeCloseTo(max[0] - min[0], 1)

  const { files } = await buildDesign({ ...questionOf(design, source), madeAt, estimated: [] })
  expect(files.map(({ name }) => name)).toEqual(['.stl', '.step'])
  // What is printed shows the real thing, whose y points up.
  const asPrinted = existingCase(files[0]!.data as Uint8Array, { ...design.source!, scale: 1, position: [0, 0, 0] })
  // This has to be a closed surface again, or there is no solid to ask. The built file is already
  // in millimetres and in place, hence the scale of 1 and the position of zero when it is read.
  const printed = solidOf(library, asPrinted)!
  const { x, floor } = design.space
  // A winding number above zero means that the point lies within material.
  const isSolid = (...places: Vec3[]) => printed.windingNumber(places).map((times) => times > 0)
  // The wall before the socket, and beside it; a post under its hole, and around that; a pillar under a free corner.
  expect(isSolid([x - 1, 60, 8], [x + 1.2, 60, 8], [x - 1, 75, 8])).toEqual([false, false, true])
  expect(isSolid([155, 85, floor + 1], [157.2, 85, floor + 1])).toEqual([false, true])
  // One piece is the wall, and four stand free of it, as many as the board has corners.
  expect(printed.slice(floor + 2.5).decompose()).toHaveLength(5)
})

test('a case that carries its board already keeps its posts as they are', async () => {
  // From z 1 to 5, so each post is rooted in the floor and rises 3 mm above it. The hole H2 is 55
  // and 35 mm from the board's corner; with the board 2 mm inside the walls, that gives 57 and 37.
  const post = (x: number, y: number) =>
    Solid.cylinder(4, 3, 3, 24)
      .subtract(Solid.cylinder(5, 1.2, 1.2, 24))
      .translate(x, y, 1)
  const own = Solid.union([box(), post(57, 7), post(57, 37), post(6, 7), post(6, 37)])
  const source = stl(filed(own))
  const { report } = await checkDesign(questionOf(await laidAround(source), source))
  const [note] = report.issues.filter(({ code }) => code === 'shell-coverage')
  // The semicolon belongs to what is checked: anything more between it and the count of openings
  // would fail here.
  expect(note?.message).toContain('A copy of your case got 1 opening;')
})

test('a case with little room lies evenly around its board, whose socket reaches into the wall', async () => {
  const tight = block([66, 46, 22], [-2, -2, 0]).subtract(block([62, 42, 21], [0, 0, 2]))
  const source = stl(filed(tight))
  const design = await laidAround(source)
  // The board starts at 100 and 50 and measures 60 × 40 mm, so a room of 62 × 42 leaves 1 mm on
  // each side.
  expect(design.space).toMatchObject({ x: 99, y: 49, width: 62, depth: 42 })
  expect(await errorsOf(design, source)).toEqual([])
})

test('what is pressed from below is named, for the floor of an own case stays as it is', async () => {
  const button = `(footprint "Button_Switch_SMD:SW_Push" (layer "B.Cu") (at 130 70) (property "Reference" "SW1" (at 0 0) (layer "B.SilkS"))
    (pad "1" smd rect (at -2 0) (size 1 1) (layers "B.Cu" "B.Paste")) (pad "2" smd rect (at 2 0) (size 1 1) (layers "B.Cu" "B.Paste")))`
  // The last bracket closes the whole board, so the button goes in before it and the bracket is
  // put back.
  const pressed = boardFeatures(readBoard(BOARD.replace(/\)$/, `${button})`)))
  const source = stl(filed(box()))
  const { boards, ...question } = questionOf(await laidAround(source), source)
  // The case was laid around the board without the button; only the features are exchanged, so
  // nothing else differs.
  const { report } = await checkDesign({ ...question, boards: boards.map((one) => ({ ...one, features: pressed })) })
  const notes = report.issues.flatMap(({ code, message }) => (code === 'shell-coverage' ? message : []))
  expect(notes.join()).toContain('The floor got no openings, although these are reached or seen from below: SW1.')
})

test("what somebody's case doesn't allow is told", async () => {
  const source = stl(filed(box()))
  const design = await laidAround(source)
  const [x, y, z] = design.source!.position
  const at = (position: Vec3) => ({ ...design, source: { ...design.source!, position } })
  // Not laid out yet, the case spans y from -34 to 14 once its y is turned, while the board starts
  // at 50.
  expect(await errorsOf(imported(), source)).toEqual([expect.stringContaining('The boards lie outside your case.')])
  expect(await errorsOf(at([x + 6, y, z]), source)).toEqual([expect.stringContaining('6 mm into the left wall')])
  expect(await errorsOf({ ...design, openings: [] }, source)).toEqual([
    expect.stringContaining('J1 stands behind the material of your case.'),
  ])

  // Without one triangle the surface has a hole, and inside and outside can't be told apart.
  const open = filed(box())
  open.triangles.pop()
  expect(await errorsOf(design, stl(open))).toEqual([expect.stringContaining("surface of this file isn't closed")])
  const thick = stl(filed(box(15)))
  expect(await errorsOf(await laidAround(thick), thick)).toEqual([
    expect.stringContaining('15 mm of material lie there, which is no wall.'),
    expect.stringContaining('J1 stands behind the material of your case.'),
  ])
  const shut = async (lid: Manifold) => {
    const file = stl(filed(Solid.union(box(), lid)))
    const { report } = await checkDesign(questionOf(await laidAround(file), file))
    return report.issues.some(({ code }) => code === 'assembly-obstruction')
  }
  // The walls end at z 22. A lid from 21.5 grows together with them and shuts the room, while one
  // from 22.2 floats above as a piece of its own.
  expect([await shut(block([74, 48, 2], [-2, -2, 21.5])), await shut(block([74, 48, 2], [-2, -2, 22.2]))]).toEqual([
    true,
    false,
  ])
  // The second block reaches from z -1 to 8, past the lower end of the walls, so the frame is open
  // right through.
  const frame = stl(filed(box(2, 0).subtract(block([70, 44, 9], [0, 0, -1]))))
  expect(await errorsOf(await laidAround(frame), frame)).toContainEqual(
    expect.stringContaining('Post 1 has nothing below it'),
  )
})
