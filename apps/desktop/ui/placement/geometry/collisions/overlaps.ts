import type { PlacementPart } from '../board/session.ts'
import { worldGeometry, worldsCollide } from './parts.ts'

/** Parts are sorted into so many columns by where they begin, which takes a fraction of the time of sorting them exactly. */
const COLUMNS = 512

/** For each part the places, in the list, of those behind it that overlap it. */
export function overlaps(parts: PlacementPart[]): number[][] {
  const worlds = parts.map(worldGeometry)
  let [left, right] = [Infinity, -Infinity]
  for (const { bounds } of worlds) {
    if (bounds.minX < left) left = bounds.minX
    if (bounds.minX > right) right = bounds.minX
  }
  const scale = (COLUMNS - 1) / (right - left || 1)
  const column = (x: number) => Math.min(COLUMNS - 1, Math.floor((x - left) * scale))
  const ends = new Uint32Array(COLUMNS)
  for (const { bounds } of worlds) ends[column(bounds.minX)]!++
  for (let index = 1; index < COLUMNS; index++) ends[index]! += ends[index - 1]!

  // All boxes side by side in one list: the loop below looks at hundreds of thousands.
  const next = ends.slice()
  const sorted = new Uint32Array(parts.length)
  const boxes = new Float64Array(parts.length * 3)
  for (const [place, { bounds }] of worlds.entries()) {
    const at = --next[column(bounds.minX)]!
    sorted[at] = place
    boxes[at * 3] = bounds.minX
    boxes[at * 3 + 1] = bounds.minY
    boxes[at * 3 + 2] = bounds.maxY
  }
  const found = parts.map((): number[] => [])
  for (let first = 0; first < sorted.length; first++) {
    const one = sorted[first]!
    const { minY, maxX, maxY } = worlds[one]!.bounds
    const end = ends[column(maxX)]!
    for (let behind = first + 1; behind < end; behind++) {
      if (boxes[behind * 3 + 1]! > maxY || boxes[behind * 3 + 2]! < minY || boxes[behind * 3]! > maxX) continue
      const other = sorted[behind]!
      if (parts[one]!.side !== parts[other]!.side || !worldsCollide(worlds[one]!, worlds[other]!)) continue
      found[Math.min(one, other)]!.push(Math.max(one, other))
    }
  }
  for (const others of found) if (others.length > 1) others.sort((a, b) => a - b)
  return found
}
