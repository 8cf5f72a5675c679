import { segmentMeetsBox } from '@orvenix/common/segment-box'

// Where labels stand beside what they point to. Pixels, from the top left corner of the view.

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rect extends Point, Size {}

interface CalloutItem {
  id: string
  target: Point
  /** What is marked around the target: the label stands beside it, where there is room. */
  marked?: Rect | undefined
  label: Size
}

export interface CalloutPlacement {
  id: string
  label: Rect
  target: Point
  /** Where the line from the target meets the label. */
  anchor: Point
}

/** Around labels. */
const MARGIN = 12
/** From a label to its target, at least. */
const GAP = 24
/** Around each target, to all sides. */
const TARGET = 5
const INSET = 8

/** Places one label after the other. Those for which there is no room are left out. */
export function placeReviewCallouts({
  items,
  viewport,
  obstacles = [],
}: {
  items: readonly CalloutItem[]
  viewport: Size
  obstacles?: readonly Rect[]
}): CalloutPlacement[] {
  const visible = items.filter(({ target }) => holds({ x: 0, y: 0, ...viewport }, target))
  const targets = visible.map(({ target: { x, y } }) => ({
    x: x - TARGET,
    y: y - TARGET,
    width: 2 * TARGET,
    height: 2 * TARGET,
  }))
  const taken = obstacles.filter(isArea)
  return visible.flatMap(({ id, target, marked, label }) => {
    const request = { target, label, viewport }
    const placed =
      (marked && placeCallout(request, taken, [...targets, marked])) ?? placeCallout(request, taken, targets)
    if (!placed) return []
    taken.push(placed.label)
    return { id, ...placed }
  })
}

/** The place with the shortest line that covers nothing and crosses nothing; null when there is none. */
export function placeCallout(
  { target, label, viewport }: { target: Point; label: Size; viewport: Size },
  obstacles: readonly Rect[],
  targets: readonly Rect[] = [],
): Omit<CalloutPlacement, 'id'> | null {
  const { width, height } = label
  const [maxX, maxY] = [viewport.width - MARGIN - width, viewport.height - MARGIN - height]
  const isPossible = isArea({ ...target, ...label }) && maxX >= MARGIN && maxY >= MARGIN
  if (!isPossible || !holds({ x: 0, y: 0, ...viewport }, target)) return null
  if (obstacles.some((rect) => holds(rect, target))) return null

  const avoided = [...obstacles, ...targets]
  const xs = [target.x + GAP, target.x - GAP - width, target.x - width / 2, MARGIN, maxX]
  const ys = [target.y - height / 2, target.y - GAP - height, target.y + GAP, MARGIN, maxY]
  for (const rect of avoided) {
    xs.push(rect.x - MARGIN - width, rect.x + rect.width + MARGIN)
    ys.push(rect.y - MARGIN - height, rect.y + rect.height + MARGIN)
  }
  let best: Omit<CalloutPlacement, 'id'> | null = null
  let shortest = Infinity
  for (const x of within(xs, maxX)) {
    for (const y of within(ys, maxY)) {
      const place = { x, y, width, height }
      if (distance(target, nearest(place, target)) < GAP || avoided.some((rect) => comesNear(place, rect))) continue
      const anchor = edgeAnchor(target, place)
      const length = distance(target, anchor)
      if (length >= shortest || obstacles.some((rect) => crosses(target, anchor, rect))) continue
      best = { label: place, target: { ...target }, anchor }
      shortest = length
      if (length <= GAP) return best
    }
  }
  return best
}

const within = (places: readonly number[], max: number): Set<number> =>
  new Set(places.map((place) => Math.min(Math.max(place, MARGIN), max)))

/** Where a line from the target ends: on the nearest side, but not at its very corner. */
function edgeAnchor(target: Point, { x: left, y: top, width, height }: Rect): Point {
  const inset = Math.min(INSET, width / 2, height / 2)
  const x = Math.min(Math.max(target.x, left + inset), left + width - inset)
  const y = Math.min(Math.max(target.y, top + inset), top + height - inset)
  const sides = [
    { x: left, y },
    { x: left + width, y },
    { x, y: top },
    { x, y: top + height },
  ]
  return sides.reduce((best, side) => (distance(target, side) < distance(target, best) ? side : best))
}

const crosses = (from: Point, to: Point, { x, y, width, height }: Rect): boolean =>
  segmentMeetsBox([from.x, from.y], [to.x, to.y], [x, y], [x + width, y + height])

const comesNear = (one: Rect, other: Rect): boolean =>
  one.x < other.x + other.width + MARGIN &&
  one.x + one.width > other.x - MARGIN &&
  one.y < other.y + other.height + MARGIN &&
  one.y + one.height > other.y - MARGIN

const nearest = ({ x, y, width, height }: Rect, to: Point): Point => ({
  x: Math.min(Math.max(to.x, x), x + width),
  y: Math.min(Math.max(to.y, y), y + height),
})

const distance = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y)

const holds = ({ x, y, width, height }: Rect, point: Point): boolean =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height

const isArea = ({ x, y, width, height }: Rect): boolean =>
  [x, y, width, height].every(Number.isFinite) && width > 0 && height > 0
