/*
 * Checks the geometry helpers for enclosure designs against one invented board. Its features give
 * the default design once, when the module loads, and the tests vary that design by spreading it
 * into new objects, so none may change it in place. Most expected numbers follow from the board's
 * outline, its lowest part and the resulting height of 8 mm.
 */
import { type EnclosureDesign, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import type { BoardFeatures } from '@orvenix/model/enclosure-fit'
import type { ProjectDetail } from '@orvenix/model/projects'
import { expect, test } from 'vitest'
import {
  centerEnclosureBoard,
  designedFiles,
  enclosureFileLabel,
  enclosureSourceBoards,
  mountingCandidates,
} from './board-files.ts'
import { defaultEnclosureDesign } from './default-design.ts'
import { resizeEnclosureToFit, selectEnclosureBoards, withModelBounds } from './design-boards.ts'
import { nativeEnclosureClearanceIssues } from './model-clearance.ts'
import { alignEnclosureMounts, linkEnclosureMounts } from './mounts.ts'
import { refreshEnclosureOpenings, withPortOpenings } from './openings.ts'

/**
 * Has to equal the path that the default design gives its board, since openings, posts and models
 * are matched by it.
 */
const path = 'board.kicad_pcb'
const part = (ref: string, x: number, heightMm: number, bottom = false) => ({
  ref,
  x,
  y: 60,
  bounds: { minX: x - 3, minY: 57, maxX: x + 3, maxY: 63 },
  heightMm,
  bottom,
})
/**
 * Each hole stands for a case: for mounting, unclassified, a slot, without any purpose, and
 * belonging to part J1. Of the connectors, J1 sticks out 2 mm over the left edge, J2 has a
 * footprint for inside use, and J3 has no footprint.
 */
const features: BoardFeatures = {
  pcbRevision: '1',
  thicknessMm: 1.6,
  outline: { minX: 100, minY: 50, maxX: 140, maxY: 70, widthMm: 40, heightMm: 20 },
  holes: [
    { id: 'h1', x: 103, y: 53, diameterMm: 3.2, shape: 'round', purpose: 'mounting' },
    { id: 'h2', x: 137, y: 53, diameterMm: 3.2, shape: 'round', purpose: 'unclassified' },
    { id: 'h3', x: 103, y: 67, diameterMm: 3.2, shape: 'slot', purpose: 'mounting' },
    { x: 137, y: 67, diameterMm: 2.2, shape: 'round' },
    { id: 'h5', x: 120, y: 60, diameterMm: 1, shape: 'round', ref: 'J1' },
  ],
  components: [part('J1', 101, 3.2), part('C1', 120, 5, true)],
  connectors: [
    {
      ref: 'J1',
      footprint: 'USB_C',
      x: 101,
      y: 60,
      edge: 'minX',
      widthMm: 6,
      heightMm: 3.2,
      bounds: part('', 101, 0).bounds,
    },
    { ref: 'J2', footprint: 'JST_PH', x: 120, y: 69, edge: 'maxY', widthMm: 6, heightMm: 6 },
    { ref: 'J3', x: 139, y: 60, edge: 'maxX', widthMm: 6, heightMm: 6 },
  ],
}
const design = defaultEnclosureDesign(features)
const inputs = [{ placement: design.boards[0]!, features }]

test("the default case surrounds the project's own board and its parts", () => {
  // The schema must accept the design and neither add nor remove a field.
  expect(MechanicalDesignSchema.parse(design)).toEqual(design)
  // C1 hangs 5 mm below the board, J1 stands out at the left.
  expect(design.space).toMatchObject({ x: 96, y: 48, width: 46, depth: 24, height: 20 })
  // Floor 2, plus 5 for C1 and 1 of clearance.
  expect(design.boards).toEqual([{ path, x: 0, y: 0, z: 8, rotation: 0 }])
  // The unclassified hole h2 gets no post. The last hole has no id, so its post isn't tied to the
  // board.
  expect(design.mounts).toEqual([
    { x: 103, y: 53, diameter: 3.2, outer: expect.closeTo(5.6), height: 6, boardPath: path, holeId: 'h1' },
    { x: 137, y: 67, diameter: 2.2, outer: expect.closeTo(4.6), height: 6 },
  ])
  expect(design.openings.map(({ ref }) => ref)).toEqual(['J1', 'J3'])
  // J1 is 6 by 3.2 mm and gets 0.4 mm on each side. Its opening therefore begins 0.4 mm below the
  // board's top at 9.6.
  expect(design.openings[0]).toMatchObject({
    wall: 'minX',
    offset: 60,
    z: expect.closeTo(8 + 1.6 - 0.4),
    width: expect.closeTo(6.8),
    height: expect.closeTo(4),
    shape: 'rounded',
    followBoard: true,
  })
  expect(defaultEnclosureDesign(null)).toMatchObject({
    space: { x: 0, y: 0, width: 100, depth: 70, height: 20, wall: 2, floor: 2, lid: 2, clearance: 1 },
    boards: [],
  })
})

test('openings follow their boards, and go with connectors that are internal by now', () => {
  const pinned = { name: 'Own', wall: 'minY' as const, offset: 5, z: 5, width: 5, height: 5 }
  // A turn by -270° equals one by 90°: the port at minX then faces minY, and its y of 60 becomes
  // 200 - 60 = 140 along that wall. The allowance of 0.1 widens the opening by 0.2 on each side.
  const moved: EnclosureDesign = {
    ...design,
    fitAllowance: 0.1,
    boards: [{ path, x: 200, y: 0, z: 10, rotation: -270 }],
    openings: [...design.openings, pinned],
  }
  // The opening of J3 is gone afterwards, while the pinned one, which names no board, stays as it
  // was.
  const { openings } = refreshEnclosureOpenings(moved, inputs)
  expect(openings).toEqual([
    {
      ...design.openings[0],
      wall: 'minY',
      offset: 140,
      z: expect.closeTo(10 + 1.6 - 0.6),
      width: expect.closeTo(7.2),
      height: expect.closeTo(4.4),
    },
    pinned,
  ])
  expect(() =>
    refreshEnclosureOpenings({ ...moved, boards: [{ ...inputs[0]!.placement, rotation: 45 }] }, inputs),
  ).toThrow("Turn J1's board to 0°, 90°, 180° or 270° so its port faces a wall, or use a custom opening.")
  expect(() => refreshEnclosureOpenings(design, [])).toThrow("Reload J1's board before updating its port opening.")
})

test('ports that somebody wants to reach from outside get an opening, as long as they are there', () => {
  const [opening] = design.openings
  // The board has no J9, so this wish yields no opening.
  const portAccess = ['J1', 'J9'].map((ref) => ({ boardPath: path, ref, access: 'external' as const }))
  const { openings } = withPortOpenings({ ...design, openings: [], portAccess }, inputs)
  expect(openings).toMatchObject([{ ref: 'J1', followBoard: true, wall: opening!.wall, offset: opening!.offset }])
  // The design already has an opening for J1, which must not be doubled.
  expect(withPortOpenings({ ...design, portAccess }, inputs).openings).toHaveLength(1)
})

test('boards that are no longer chosen take all with them that is theirs', () => {
  const here = { boardPath: path, ref: 'J1' }
  const there = { boardPath: 'io.kicad_pcb', ref: 'J1' }
  // The path that is given twice counts once. The new board starts 3 mm above the floor of 2.
  const full: EnclosureDesign = {
    ...selectEnclosureBoards(design, ['io.kicad_pcb', path, path]),
    holders: [{ boardPath: path, kind: 'edge-clamps' }],
    portAccess: [{ ...here, access: 'internal' }],
    connections: [{ id: 'c', from: here, to: there, length: 50, slack: 5 }],
  }
  expect(full.boards).toEqual([{ path: 'io.kicad_pcb', x: 0, y: 0, z: 5, rotation: 0 }, design.boards[0]])
  // The post at 137 names no board and stays; the connection goes because one of its ends is gone.
  expect(selectEnclosureBoards(full, ['io.kicad_pcb'])).toMatchObject({
    boards: [{ path: 'io.kicad_pcb' }],
    mounts: [{ x: 137 }],
    openings: [],
    holders: [],
    portAccess: [],
    connections: [],
  })
  const many = Array.from({ length: 21 }, (_, index) => `${index}.kicad_pcb`)
  expect(() => selectEnclosureBoards(design, many)).toThrow('Choose up to 20 boards for one case.')
})

test('posts are tied to the one hole above them, and move with it', () => {
  const post = (x: number, diameter = 3) => ({ x, y: 53, diameter, outer: 6, height: 5 })
  // Beside the hole at 103, 0.04 mm is close enough and 0.06 mm is not. The post of 3.3 mm is
  // thicker than its hole of 3.2.
  const mounts = [post(103.04), post(103.06), post(137, 3.3), post(137)]
  const linked = linkEnclosureMounts({ ...design, mounts }, inputs)
  expect(linked.mounts.map(({ holeId }) => holeId)).toEqual(['h1', undefined, undefined, 'h2'])
  // With the same board given twice, two holes fit each post, and an ambiguous post stays untied.
  const twice = linkEnclosureMounts({ ...design, mounts }, [...inputs, ...inputs])
  expect(twice.mounts.some(({ holeId }) => holeId)).toBe(false)
  // Tied posts take the position of their hole, 103 + 10 and 137 + 10, and reach from the floor at
  // 2 to the board at 12. Their diameter is kept.
  const moved = alignEnclosureMounts(linked, [{ features, placement: { ...inputs[0]!.placement, x: 10, z: 12 } }])
  expect(moved.mounts.map(({ x, height, diameter }) => [x, height, diameter])).toEqual([
    [113, 10, 3],
    [103.06, 5, 3],
    [137, 5, 3.3],
    [147, 10, 3],
  ])
})

test('tells which detailed models come too close to the case', () => {
  const bounds = { minX: 98, minY: 50, maxX: 140, maxY: 70, minZ: -5, maxZ: 5 }
  const check = (minX: number, fitAllowance = 0) => {
    const models = { [path]: { pcbRevision: '1', bounds: { ...bounds, minX } } }
    return nativeEnclosureClearanceIssues({ ...design, fitAllowance }, withModelBounds(inputs, models))
  }
  // The wall is at 96 and the clearance 1, so half a micrometre too little is still tolerated.
  expect(check(97 - 0.0005)).toEqual([])
  // The allowance of 0.1 raises the required clearance from 1 to 1.2. The region's z is the
  // board's 8 minus 5.
  expect(check(96.5, 0.1)).toEqual([
    {
      code: 'native-clearance',
      severity: 'error',
      message: `${path}: loaded native geometry has 0.50 mm minimum cavity clearance; 1.2 mm is required. Reposition the board or enlarge the case.`,
      regions: [{ name: 'Native PCB bounds', x: 96.5, y: 50, z: 3, width: 43.5, depth: 20, height: 10 }],
    },
  ])
  // The model belongs to revision 0 and the features to 1, so its bounds are left out.
  const older = withModelBounds(inputs, { [path]: { pcbRevision: '0', bounds } })
  expect(nativeEnclosureClearanceIssues(design, older)).toEqual([])
})

test('a case grows by itself only where nothing in it would lose its place', () => {
  const limited = { ...design, layoutLimit: { width: 50, depth: 50 }, confirmed: true }
  // Equal to the default design again: the limit is removed and the confirmation withdrawn.
  expect(resizeEnclosureToFit(limited)).toEqual(design)
  expect(() => resizeEnclosureToFit({ ...limited, mode: 'imported' })).toThrow('An imported case cannot grow')
  // This opening still names its board, but no longer follows it, which is enough to fix the size.
  const pinned = { ...limited, openings: [{ ...design.openings[0]!, followBoard: false }] }
  expect(() => resizeEnclosureToFit(pinned)).toThrow('This case has fixed boards, obstacles or manual openings.')
})

test('offers the boards of the project, and calls files as their users do', () => {
  // Extensions and folder names count in any case, and backslashes separate folders too.
  const files = ['b.KICAD_PCB', 'Exports/x.kicad_pcb', 'lib\\vendor\\x.kicad_pcb', 'a/a.kicad_pcb', 'notes.md']
  // What is chosen already stays on offer even in a foreign folder, and isn't listed twice.
  expect(enclosureSourceBoards(files, ['exports/chosen.kicad_pcb', 'a/a.kicad_pcb'])).toEqual([
    'a/a.kicad_pcb',
    'b.KICAD_PCB',
    'exports/chosen.kicad_pcb',
  ])
  const project = (...paths: string[]) =>
    ({
      files: paths.map((file) => ({ path: file })),
      manifest: { importedBoard: { path: 'Sniffer.kicad_pcb' } },
    }) as ProjectDetail
  expect(designedFiles(project('Sniffer.kicad_pcb', 'board.kicad_pcb'))).toEqual(['board.kicad_pcb'])
  // While the project has no board of its own, the imported original remains.
  expect(designedFiles(project('Sniffer.kicad_pcb'))).toEqual(['Sniffer.kicad_pcb'])
  const labels = ['cad/imports/0f8e2c1a-1b2c-4d5e-8f90-abcdefabcdef-case.step', 'boards/io/io.kicad_pcb', 'a.kicad_pcb']
  expect(labels.map(enclosureFileLabel)).toEqual(['case.step', 'boards/io/io.kicad_pcb', 'a.kicad_pcb'])
})

test('knows the holes for screws, and the middle of the case', () => {
  // Here the unclassified hole counts; the slot and the hole of J1 do not.
  expect(mountingCandidates(features).map(({ x, y }) => [x, y])).toEqual([
    [103, 53],
    [137, 53],
    [137, 67],
  ])
  // The middle of the case is at 119, 60 and that of the outline at 120, 60. Half a turn takes the
  // latter to -120, -60, so the board moves by 239 and 120.
  const centred = centerEnclosureBoard({ ...design.boards[0]!, rotation: 180 }, features.outline, design.space)
  expect(centred).toMatchObject({ x: 239, y: 120, z: 8, rotation: 180 })
})
