import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { Vec3 } from 'manifold-3d'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../../../../desktop/ui/enclosure/geometry/default-design.ts'
import { type Body, bodyOf } from '../case/body.ts'
import { boardFeatures } from '../case/board-features.ts'
import { solids } from '../pcb/areas.ts'
import { readBoard } from '../pcb/scene.ts'
import { checkDesign } from './designed-case.ts'
import { fitFeatures } from './fit-features.ts'

/** Its pads lie below its body, which is 6 mm wide and as high as its name says. */
const part = (ref: string, x: number, y: number, height: number) =>
  `(footprint "Maker:L_H${height}mm" (layer "F.Cu") (at ${x} ${y}) (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS"))
    (fp_rect (start -3 -3) (end 3 3) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
    (pad "1" smd rect (at -2 0) (size 1 1) (layers "F.Cu")) (pad "2" smd rect (at 2 0) (size 1 1) (layers "F.Cu")))`

const hole = (x: number, y: number) =>
  `(footprint "MountingHole:M3" (layer "F.Cu") (at ${x} ${y}) (property "Reference" "H${x}-${y}" (at 0 0) (layer "F.SilkS"))
    (pad "" np_thru_hole circle (at 0 0) (size 3.2 3.2) (drill 3.2) (layers "*.Cu" "*.Mask")))`

/** 60 × 40 mm, with a screw hole in each corner. */
const boardWith = (item: string) =>
  `(kicad_pcb (version 20241229) (general (thickness 1.6))
    (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
    (gr_rect (start 0 0) (end 60 40) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
    ${hole(5, 5)} ${hole(55, 5)} ${hole(5, 35)} ${hole(55, 35)} ${item})`

async function codesOf(board: string, wishes: Partial<EnclosureDesign>, models?: Map<string, Body>) {
  const scene = readBoard(board)
  const features = boardFeatures(scene)
  const fit = fitFeatures(scene, features, '0'.repeat(64))
  const design = { ...defaultEnclosureDesign(fit), ...wishes }
  const boards = design.boards.map((placement) => ({ placement, features, fit }))
  const question = { design, boards, ...(models && { models: new Map([['board.kicad_pcb', models]]) }) }
  const { report } = await checkDesign(question)
  return report.issues.map(({ code }) => code).filter((code) => /assembly|screw-tool|detailed|shell/.test(code))
}

const beam = { name: 'Beam', x: -2, y: 15, z: 18, width: 64, depth: 4, height: 2 }

test.each<[string, string, Partial<EnclosureDesign>, string[]]>([
  ['nothing in the way', boardWith(part('L1', 30, 20, 4)), {}, ['assembly-sampled']],
  ['a beam across the case', boardWith(part('L1', 30, 20, 4)), { obstacles: [beam] }, ['assembly-obstruction']],
  ['a tall part beside a screw', boardWith(part('L1', 10, 5, 8)), {}, ['screw-tool-access']],
  ['a low part beside a screw', boardWith(part('L1', 10, 5, 1)), {}, ['assembly-sampled']],
])('boards, lid and screwdriver go straight down into a case: %s', async (_case, board, wishes, codes) => {
  expect(await codesOf(board, { ...wishes, assemblyCheck: true })).toEqual(codes)
  expect(await codesOf(board, wishes)).toEqual([])
})

const { Manifold: Solid } = await solids()
const modelOf = (size: Vec3, at: Vec3) => bodyOf('L1', Solid.cube(size).translate(at))
const whole = modelOf([6, 6, 4], [27, 17, 1.6])

test.each<[string, Body | undefined, string[]]>([
  ['where its box is', whole, []],
  ['larger than anybody thought', modelOf([6, 40, 4], [27, 17, 1.6]), ['shell-surface']],
  ['with a gap', { ...whole, triangles: whole.triangles.slice(1) }, ['detailed-open']],
  ['that nobody has', undefined, ['detailed-unavailable']],
])('real models are compared with the case: one %s', async (_case, model, codes) => {
  const models = new Map(model && [['L1', model]])
  expect(await codesOf(boardWith(part('L1', 30, 20, 4)), { detailedFit: true }, models)).toEqual(codes)
})
