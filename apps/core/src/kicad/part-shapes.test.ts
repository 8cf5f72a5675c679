/*
 * Builds the model of a board with one part and takes that part out of it twice: as a body of
 * points and triangles, and as the room it fills. The two must agree along all three axes, and the
 * body's signed volume must be positive.
 */
import { expect, test } from 'vitest'
import { boardModel } from '../board/draw/board-glb.ts'
import { readBoard } from '../board/pcb/scene.ts'
import { shapeBodies, shapeRooms } from './part-shapes.ts'

type Point = [x: number, y: number, z: number]

/**
 * The outline of 10 by 6 is turned by 90 degrees, so it takes 6 along x and 10 along y. Swapped
 * axes would therefore show.
 */
const BOARD = `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
  (gr_rect (start 0 0) (end 60 40) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  (footprint "Maker:L_H4mm" (layer "F.Cu") (at 20 10 90) (property "Reference" "L1" (at 0 0) (layer "F.SilkS"))
    (fp_rect (start -5 -3) (end 5 3) (stroke (width 0.1) (type solid)) (fill no) (layer "F.Fab"))
    (pad "1" smd rect (at -2 0) (size 1 1) (layers "F.Cu")) (pad "2" smd rect (at 2 0) (size 1 1) (layers "F.Cu"))))`

test('a part of a model has its surface right side out, in the place of the part on its board', async () => {
  const { glb } = await boardModel(readBoard(BOARD))
  const shapes = { glb, refs: ['L1'] }
  const [body, room] = [(await shapeBodies(shapes)).get('L1')!, (await shapeRooms(shapes)).get('L1')!]
  const ends = (axis: number) => {
    const places = body.points.map((point) => point[axis]!)
    return [Math.min(...places), Math.max(...places)].map((mm) => Number(mm.toFixed(2)))
  }
  const { minX, maxX, minY, maxY, minZ, maxZ } = room
  expect([ends(0), ends(1), ends(2)].flat()).toEqual(
    [minX, maxX, minY, maxY, minZ, maxZ].map((mm) => Number(mm.toFixed(2))),
  )
  // Each triangle adds its signed area seen from above, half the cross product, times its mean
  // height, a third of the sum: hence the 6.
  const volume = body.triangles.reduce((sum, corners) => {
    const [a, b, c] = corners.map((corner) => body.points[corner]!) as [Point, Point, Point]
    const [ab, ac] = [b, c].map(([x, y]) => [x - a[0], y - a[1]]) as [[number, number], [number, number]]
    // Above the plane of the board: what looks up adds, what looks down takes away.
    return sum + ((ab[0] * ac[1] - ab[1] * ac[0]) * (a[2] + b[2] + c[2])) / 6
  }, 0)
  // A surface that is inside out would give the same size with a minus.
  expect(volume).toBeGreaterThan(50)
})
