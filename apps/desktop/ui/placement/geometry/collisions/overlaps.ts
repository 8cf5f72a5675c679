import type { PlacementPart } from '../board/session.ts'
import { worldGeometry, worldsCollide } from './parts.ts'

/** Parts are sorted by where they begin, in steps this small. */
const STEP = 1e-3

/** For each part the places, in the list, of those behind it that overlap it. */
export function overlaps(parts: PlacementPart[]): number[][] {
  const found = parts.map((): number[] => [])
  const worlds = parts.map(worldGeometry)
  const left = worlds.reduce((least, { bounds }) => Math.min(least, bounds.minX), Infinity)
  // Numbers sort many times faster than anything that needs a comparison of its own: the place stands behind the coordinate.
  const order = Float64Array.from(
    worlds,
    ({ bounds }, place) => Math.floor((bounds.minX - left) / STEP) * parts.length + place,
  ).sort()
  const sorted = Array.from(order, (key) => key % parts.length)
  for (let first = 0; first < sorted.length; first++) {
    const one = sorted[first]!
    const { bounds } = worlds[one]!
    for (let next = first + 1; next < sorted.length; next++) {
      const other = sorted[next]!
      const box = worlds[other]!.bounds
      if (box.minX > bounds.maxX + STEP) break
      if (box.minY > bounds.maxY || box.maxY < bounds.minY || parts[one]!.side !== parts[other]!.side) continue
      if (worldsCollide(worlds[one]!, worlds[other]!)) found[Math.min(one, other)]!.push(Math.max(one, other))
    }
  }
  for (const behind of found) if (behind.length > 1) behind.sort((a, b) => a - b)
  return found
}
