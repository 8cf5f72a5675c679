import { circleThrough, type Point, sweep } from '@orvenix/common/polygons'
import { isPlace, type PathPoint, type Shape } from '../shapes.ts'

/** One layer of a drawing. Its number names a colour of the format. */
export interface DxfLayer {
  name: string
  colour: number
  ways: Pick<Shape, 'points' | 'closed'>[]
}

/** A drawing in millimetres with y upwards, in the oldest form that all programs read. */
export function dxfFile(layers: DxfLayer[]): string {
  const tables = layers.flatMap(({ name, colour }) => [0, 'LAYER', 2, name, 70, 0, 62, colour, 6, 'CONTINUOUS'])
  return [
    [
      0,
      'SECTION',
      2,
      'HEADER',
      9,
      '$ACADVER',
      1,
      'AC1009',
      9,
      '$INSUNITS',
      70,
      4,
      9,
      '$MEASUREMENT',
      70,
      1,
      0,
      'ENDSEC',
    ],
    [0, 'SECTION', 2, 'TABLES', 0, 'TABLE', 2, 'LTYPE', 70, 1],
    [0, 'LTYPE', 2, 'CONTINUOUS', 70, 0, 3, 'Solid line', 72, 65, 73, 0, 40, 0, 0, 'ENDTAB'],
    [0, 'TABLE', 2, 'LAYER', 70, layers.length, ...tables, 0, 'ENDTAB', 0, 'ENDSEC'],
    [0, 'SECTION', 2, 'ENTITIES'],
    layers.flatMap(({ name, ways }) =>
      ways.filter(({ points }) => points.every((point) => isPlace(...point))).flatMap((way) => entity(name, way)),
    ),
    [0, 'ENDSEC', 0, 'EOF', ''],
  ]
    .flat()
    .join('\n')
}

function entity(layer: string, { points, closed }: DxfLayer['ways'][number]): (string | number)[] {
  const circle = closed ? circleOf(points) : undefined
  if (circle) return [0, 'CIRCLE', 8, layer, ...place(circle.centre), 40, short(circle.radius)]
  // A vertex says how the way bends that leads on from it.
  const corners = points.map(([x, y], index) => ({ at: [x, y] as Point, bend: bend([x, y], points[index + 1]) }))
  const [first, last] = [corners[0], corners.at(-1)]
  const returns = closed && first && last && corners.length > 2 && same(first.at, last.at)
  const vertices = (returns ? corners.slice(0, -1) : corners).flatMap((corner) => {
    const vertex = [0, 'VERTEX', 8, layer, ...place(corner.at)]
    return corner.bend ? [...vertex, 42, short(corner.bend)] : vertex
  })
  const head = [0, 'POLYLINE', 8, layer, 66, 1, 10, 0, 20, 0, 30, 0, 70, closed ? 1 : 0]
  return [...head, ...vertices, 0, 'SEQEND', 8, layer]
}

/** Two half circles, as circles are kept. */
function circleOf([start, half, end, ...more]: PathPoint[]): { centre: Point; radius: number } | undefined {
  if (!start || half?.length !== 4 || end?.length !== 4 || more.length > 0) return undefined
  if (!same([start[0], start[1]], [end[0], end[1]])) return undefined
  return {
    centre: [(start[0] + half[0]) / 2, (start[1] + half[1]) / 2],
    radius: Math.hypot(half[0] - start[0], half[1] - start[1]) / 2,
  }
}

/** The tangent of a quarter of the angle that an arc turns; 0 for a straight way. */
function bend(from: Point, to: PathPoint | undefined): number {
  if (to?.length !== 4) return 0
  const [x, y, midX, midY] = to
  const centre = circleThrough(from, [midX, midY], [x, y])
  return centre ? Math.tan(-sweep(centre, from, [midX, midY], [x, y]) / 4) : 0
}

const same = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1]) < 1e-6
const short = (value: number) => Math.round(value * 1e6) / 1e6 || 0
const place = ([x, y]: Point) => [10, short(x), 20, short(-y), 30, 0]
