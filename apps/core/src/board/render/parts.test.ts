import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { Mesh } from './mesh.ts'
import { addPart } from './parts.ts'

/** How far a part reaches to the right that is 6 mm wide and has two rows of pins. */
function reachOf(rowsApart: number): number {
  const pads = [-1, 1].flatMap((side) =>
    [-1.27, 1.27].map(
      (y) =>
        `(pad "1" thru_hole circle (at ${(side * rowsApart) / 2} ${y}) (size 1.6 1.6) (drill 0.8) (layers "*.Cu"))`,
    ),
  )
  const body = '(fp_rect (start -3 -3) (end 3 3) (stroke (width 0.1) (type solid)) (layer "F.Fab"))'
  const footprint = `(footprint "Own:Part" (layer "F.Cu") (at 0 0) (property "Reference" "J1") ${body} ${pads.join(' ')})`
  const board = readBoard(`(kicad_pcb (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (35 "F.Fab" user)) ${footprint})`)
  const mesh = new Mesh([0, 0])
  expect(addPart(mesh, board.parts[0]!, 1.6)).toBe(true)
  return Math.max(...mesh.positions.filter((_, index) => index % 3 === 0))
}

test('legs stand beside a chip, and below a plug', () => {
  expect(reachOf(7.62)).toBeGreaterThan(3.5)
  expect(reachOf(2.54)).toBeLessThan(3.1)
})

/** How far to the sides the body of a module reaches that has the same model at both of them. */
function moduleWith(pads: string): number[] {
  const model = (x: number) => `(model "PinSocket_1x03.wrl" (offset (xyz ${x} 0 0)))`
  const body = '(fp_rect (start -12 -2) (end 12 7) (stroke (width 0.1) (type solid)) (layer "F.Fab"))'
  const footprint = `(footprint "Own:Module" (layer "F.Cu") (at 0 0) ${body} ${pads} ${model(-10)} ${model(10)})`
  const board = readBoard(`(kicad_pcb (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (35 "F.Fab" user)) ${footprint})`)
  const mesh = new Mesh([0, 0])
  addPart(mesh, board.parts[0]!, 1.6)
  return mesh.positions.filter((_, index) => index % 3 === 0).map(Math.abs)
}

test('sockets for a module leave the room between them to other parts', () => {
  const row = (x: number) =>
    [0, 2.54, 5.08].map((y) => `(pad "1" thru_hole circle (at ${x} ${y}) (size 1.7 1.7) (drill 1) (layers "*.Cu"))`)
  const across = moduleWith([...row(-10), ...row(10)].join(''))
  expect(Math.min(...across)).toBeGreaterThan(8)
  expect(Math.max(...across)).toBeLessThan(12)
})

test('without pads nothing tells where one of them ends: they stay in one piece', () => {
  expect(Math.max(...moduleWith(''))).toBeCloseTo(12)
})

test('the collar of a D-sub plug stands beyond the edge of which the name of its footprint tells', () => {
  const pads = [-4, 4].map((x) => `(pad "1" thru_hole circle (at ${x} 2) (size 1.6 1.6) (drill 1) (layers "*.Cu"))`)
  const body = '(fp_rect (start -15 -2) (end 15 10) (stroke (width 0.1) (type solid)) (layer "F.Fab"))'
  const name = 'Connector_Dsub:DSUB-9_Pins_Horizontal_EdgePinOffset8.00mm'
  const footprint = `(footprint "${name}" (layer "F.Cu") (at 0 0) ${body} ${pads.join(' ')})`
  const board = readBoard(`(kicad_pcb (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (35 "F.Fab" user)) ${footprint})`)
  const mesh = new Mesh([0, 0])
  addPart(mesh, board.parts[0]!, 1.6)
  const depth = mesh.positions.filter((_, index) => index % 3 === 1).map(Math.abs)
  expect(Math.max(...depth)).toBeCloseTo(16.4)
})
