import { rect } from '@orvenix/common/polygons'
import {
  copySession,
  type PlacementPart,
  type PlacementSession,
} from '../../apps/desktop/ui/placement/geometry/board/session.ts'
import { overlaps } from '../../apps/desktop/ui/placement/geometry/collisions/overlaps.ts'
import { worldGeometry } from '../../apps/desktop/ui/placement/geometry/collisions/parts.ts'
import { moveParts } from '../../apps/desktop/ui/placement/geometry/moves/arrange.ts'
import { relax, shove } from '../../apps/desktop/ui/placement/geometry/moves/relax.ts'
import { spanningTree } from '../../apps/desktop/ui/placement/geometry/moves/spanning-tree.ts'
import { suggestPlacement } from '../../apps/desktop/ui/placement/geometry/moves/suggest.ts'
import { compare } from '../compare.ts'

/** What the placement editor looks for all the time, on a board with as many parts as it takes. */
export default async function arrange() {
  const session = crowdedBoard(1500)
  const boxes = session.parts.map((part) => worldGeometry(part).bounds)
  const sweepBoxes = { 'sweep over boxes': () => sweep(boxes) }
  await compare(`All ${overlaps(session.parts).flat().length} overlaps among 1500 parts`, {
    floor: sweepBoxes,
    ours: { 'ui/placement/geometry': () => overlaps(session.parts) },
  })

  await compare('1000 trials of the search for a better placement of 1500 parts, connections included', {
    floor: { 'the boxes beside a part, found 1000 times': () => besideAll(boxes.slice(0, 1000), boxes) },
    ours: {
      'ui/placement/geometry': () => {
        const start = performance.now()
        const { evaluated } = suggestPlacement(session)
        return { ms: ((performance.now() - start) / evaluated) * 1000 }
      },
    },
    rounds: 3,
  })

  for (const pads of [300, 3000]) {
    const points = Array.from({ length: pads }, (_, index) => [(index * 7919) % 2003, (index * 104_729) % 1499])
    const [x, y] = [0, 1].map((axis) => Float64Array.from(points, (point) => point[axis]! / 10)) as [
      Float64Array,
      Float64Array,
    ]
    const owner = Int32Array.from(points.keys())
    await compare(`Shortest connections between ${pads} pads`, {
      floor: { 'Prim on typed arrays, the length alone': () => primLength(x, y) },
      ours: { 'ui/placement/geometry': () => spanningTree({ x, y, owner }) },
    })
  }

  await compare('Pushing 1500 parts apart', {
    floor: sweepBoxes,
    ours: { 'ui/placement/geometry': () => relax(copySession(session)) },
  })

  const dragged = copySession(session)
  const part = dragged.parts[700]!
  await compare('One step of dragging a part through them, with others pushed aside', {
    floor: sweepBoxes,
    ours: {
      'ui/placement/geometry': () => {
        moveParts(dragged, [part.id], part.x < 150 ? 0.5 : -130, 0)
        return shove(dragged, [part.id])
      },
    },
  })
}

/** Rows of parts of many sizes, so close that some overlap. A third of all pads is ground. */
function crowdedBoard(count: number): PlacementSession {
  const columns = 50
  const parts = Array.from({ length: count }, (_, index): PlacementPart => {
    const [w, h] = [1.5 + ((index * 37) % 25) / 10, 1.2 + ((index * 53) % 20) / 10]
    const nets = ['GND', `N${index >> 1}`, `M${(index + (index % 7)) >> 1}`]
    return {
      id: String(index),
      ref: `U${index}`,
      value: '',
      footprint: '',
      x: 4 + (index % columns) * 3.2,
      y: 4 + Math.floor(index / columns) * 3,
      angle: 0,
      originalAngle: 0,
      side: 'F',
      locked: false,
      node: [],
      pads: nets.map((net, pad) => ({
        number: String(pad),
        type: 'smd',
        sides: 'F',
        shape: 'rect',
        angle: 0,
        w: 0.3,
        h: 0.3,
        drill: 0,
        clearance: 0,
        node: [],
        net,
        x: (pad - 1) * 0.5,
        y: 0,
      })),
      obstacles: [],
      completesEdge: false,
      shapes: [],
      contours: [rect([-w / 2, -h / 2], [w / 2, h / 2])],
      geometrySource: 'courtyard',
      bounds: { minX: -w / 2, minY: -h / 2, maxX: w / 2, maxY: h / 2 },
    }
  })
  return {
    schema: 'placement-lab/v5',
    name: 'crowded',
    root: [],
    parts,
    board: { x: 0, y: 0, w: columns * 3.2 + 8, h: (count / columns) * 3 + 8 },
    outline: [],
    outlineInferred: true,
    resized: false,
    clearance: 0,
    edgeClearance: 0,
    spacingGuidelines: { enabled: false, courtyard: 0, edge: 0 },
  }
}

interface Box {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

function sweep(boxes: Box[]): number {
  const sorted = boxes.toSorted((a, b) => a.minX - b.minX)
  let found = 0
  for (const [index, box] of sorted.entries()) {
    for (let next = index + 1; next < sorted.length; next++) {
      const other = sorted[next]!
      if (other.minX > box.maxX) break
      if (other.minY < box.maxY && other.maxY > box.minY) found++
    }
  }
  return found
}

function besideAll(some: Box[], boxes: Box[]): number {
  let found = 0
  for (const { minX, minY, maxX, maxY } of some) {
    for (const box of boxes) {
      if (box.minX < maxX && box.maxX > minX && box.minY < maxY && box.maxY > minY) found++
    }
  }
  return found
}

function primLength(x: Float64Array, y: Float64Array): number {
  const [squares, done] = [new Float64Array(x.length).fill(Infinity), new Uint8Array(x.length)]
  squares[0] = 0
  let length = 0
  for (let taken = 0; taken < x.length; taken++) {
    let [next, least] = [-1, Infinity]
    for (let point = 0; point < x.length; point++) {
      if (done[point] || squares[point]! >= least) continue
      least = squares[point]!
      next = point
    }
    done[next] = 1
    length += Math.sqrt(least)
    for (let point = 0; point < x.length; point++) {
      const [dx, dy] = [x[point]! - x[next]!, y[point]! - y[next]!]
      const square = dx * dx + dy * dy
      if (!done[point] && square < squares[point]!) squares[point] = square
    }
  }
  return length
}
