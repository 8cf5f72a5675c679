import { encloses, pointDistance, type Point } from '@orvenix/common/polygons'
import type { Copper } from '../pcb/copper.ts'
import { itemOf } from './board-items.ts'
import type { Finding } from './findings.ts'

/** Tracks and vias that lead nowhere, by what of their net touches each. */
export function* looseCopper(
  copper: Copper[],
  touching: ReadonlyMap<Copper, Copper[]>,
): Generator<undefined, Finding[]> {
  const findings: Finding[] = []
  const report = (type: string, description: string, piece: Copper, at?: Point) =>
    findings.push({ type, severity: 'warning', description, items: [itemOf(piece, at)] })
  for (const piece of copper) {
    if (piece.net === '') continue
    // Zones have many corners and are seldom needed to tell.
    const others = (touching.get(piece) ?? []).toSorted((a, b) => Number(a.kind === 'zone') - Number(b.kind === 'zone'))
    if (piece.kind === 'via') {
      const layers = others.reduce((all, other) => all | (other.layers & piece.layers), 0)
      const isOnOneLayer = (layers & (layers - 1)) === 0
      if (isOnOneLayer) report('via_dangling', 'Via is not connected or connected on only one layer', piece)
    } else if (piece.kind === 'track') {
      const { points, radius } = piece.outlines[0] ?? { points: [], radius: 0 }
      const loose = [points[0], points.at(-1)].find(
        (end) => end && !others.some((other) => reaches(other, end, radius)),
      )
      if (loose) report('track_dangling', 'Track has unconnected end', piece, loose)
    }
    yield
  }
  return findings
}

const reaches = ({ outlines }: Copper, end: Point, distance: number) =>
  outlines.some(({ points, radius, filled }) => {
    if (filled && encloses(points, end)) return true
    return points.some((from, index) => {
      const to = points[index + 1] ?? (filled ? points[0] : undefined)
      return to !== undefined && pointDistance(end, from, to) <= radius + distance
    })
  })
