import { child, children, val } from '@orvenix/common/kicad/tree'
import { bounds, type Point, rect } from '@orvenix/common/polygons'
import type { BoardPart } from '../pcb/scene.ts'
import type { Footprint, Pad } from './footprint.ts'

/** In millimetres: models that stand closer belong to one part, such as a chip in its socket. */
const APART = 2.5

/**
 * What a footprint stands for that names the same model at several places: a part at each, such as the sockets that take a
 * module. In one piece they would cover all that lies between them.
 */
export function equalParts(footprint: Footprint, { node }: BoardPart): Footprint[] {
  const models = children(node, 'model')
  const [file = '', ...others] = models.map((model) => val(model[1]))
  const places = models.map(placeOf)
  const isRepeated = others.length > 0 && others.every((other) => other === file)
  const areApart = places.every((place, index) =>
    places.slice(index + 1).every((next) => distance(place, next) > APART),
  )
  if (!isRepeated || !areApart || footprint.pads.length === 0) return [footprint]

  const pads = places.map((): Pad[] => [])
  for (const pad of footprint.pads) {
    const far = places.map((place) => distance(place, [pad.x, pad.y]))
    pads[far.indexOf(Math.min(...far))]!.push(pad)
  }
  if (new Set(pads.map((own) => own.length)).size > 1) return [footprint]
  return pads.map((own) => {
    const { minX: x1, minY: y1, maxX: x2, maxY: y2 } = bounds([own.flatMap(cornersOf)])
    return { ...footprint, name: file, pads: own, outline: rect([x1, y1], [x2, y2]), x1, y1, x2, y2 }
  })
}

/** Models count upwards, footprints downwards. */
function placeOf(model: Parameters<typeof child>[0]): Point {
  const offset = child(child(model, 'offset') ?? [], 'xyz')
  return offset ? [Number(offset[1]), -Number(offset[2])] : [0, 0]
}

const distance = ([x1, y1]: Point, [x2, y2]: Point): number => Math.hypot(x2 - x1, y2 - y1)

const cornersOf = ({ x, y, width, height }: Pad): Point[] => [
  [x - width / 2, y - height / 2],
  [x + width / 2, y + height / 2],
]
