import { circle, type Polygon, rect, turning } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { asArea, loadAreas } from './areas.ts'
import { inStrips } from './strips.ts'

const size = (polygons: Polygon[]) => polygons.reduce((sum, polygon) => sum + turning(polygon) / 2, 0)
const corners = (polygons: Polygon[]) => polygons.reduce((sum, polygon) => sum + polygon.length, 0)

test('strips of areas make up the whole, and are cut alike', async () => {
  const areas = await loadAreas()
  // A comb with a hole in each of its slanting teeth.
  const teeth = Array.from({ length: 1000 }, (_, index) => index * 2)
  const tooth = (x: number): Polygon => [
    [x, 5],
    [x + 3, 30],
    [x + 4, 30],
    [x + 1, 5],
  ]
  const comb = asArea([...teeth.flatMap(tooth), [2000, 0], [0, 0]])
  const whole = areas.combine(
    [comb],
    teeth.map((x) => circle([x + 1.5, 13], 0.3)),
  )
  const cover = [rect([-10, 10], [3000, 20])]
  const strips = inStrips(whole, cover)
  expect(strips.length).toBeGreaterThan(2)
  for (const [part] of strips) expect(corners(part)).toBeLessThan(corners(whole) / 2)

  const triangles = strips.flatMap(([part]) => {
    const points = part.flat()
    return areas.triangulate(part).map((triangle) => triangle.map((corner) => points[corner]!))
  })
  expect(size(triangles)).toBeCloseTo(size(whole))
  expect(Math.min(...triangles.map(turning))).toBeGreaterThan(-1e-6)
  const covered = strips.flatMap(([part, above]) => areas.combine(part, [], above))
  expect(size(covered) / size(areas.combine(whole, [], cover))).toBeCloseTo(1, 3)
})
