import { apart, type Box } from '@orvenix/common/polygons'
import type { PlacementPart } from '../geometry/board/session.ts'
import { worldBounds, worldGeometry } from '../geometry/collisions/parts.ts'

/** Between a part and its reference, in pixels. */
const GAP = 4
/** How wide a letter is for its height. */
const LETTER = 0.62

export const referenceOf = ({ ref, locked }: PlacementPart): string => (locked ? `${ref} · locked` : ref)

/** In pixels: never higher than a millimetre of the board, or those of a dense one would cover it. */
export const referenceSize = (px: number): number => Math.min(12, 1.1 / px)

/** What a reference covers that stands there. `px` is the length of a pixel on the board. */
export function referenceBox(part: PlacementPart, foot: number, px: number): Box {
  const size = referenceSize(px) * px
  const half = (referenceOf(part).length * size * LETTER) / 2
  return { minX: part.x - half, maxX: part.x + half, minY: foot - 0.8 * size, maxY: foot + 0.2 * size }
}

/** How far below their parts' places the feet of all references are that have room, by the ids of the parts. */
export type References = ReadonlyMap<string, number>

/**
 * References cover neither each other nor other parts, unless those lie behind the board. Only those of selected parts always
 * show. `parts` begins with those that lie below.
 */
export function placeReferences(
  parts: readonly PlacementPart[],
  selected: ReadonlySet<string>,
  px: number,
): References {
  const [references, front, back] = [new Places(), new Places(), new Places()]
  for (const part of parts) {
    const bodies = part.side === 'F' ? front : back
    for (const box of worldGeometry(part).boxes) bodies.add(box, part.id)
  }
  const hasRoom = (part: PlacementPart, foot: number) =>
    [references, front, ...(part.side === 'F' ? [] : [back])].every(
      (places) => !places.isTaken(referenceBox(part, foot, px), part.id),
    )
  const feet = new Map<string, number>()
  const place = (part: PlacementPart, foot: number) => {
    references.add(referenceBox(part, foot, px), part.id)
    feet.set(part.id, foot - part.y)
  }
  const above = (part: PlacementPart) => worldBounds(part).minY - GAP * px
  for (const part of parts) if (selected.has(part.id)) place(part, above(part))
  for (const part of parts.toReversed()) {
    if (feet.has(part.id)) continue
    const body = worldBounds(part)
    const middle = (body.minY + body.maxY) / 2 + 0.3 * referenceSize(px) * px
    const isLarge = contains(body, referenceBox(part, middle, px))
    const foot = [above(part), ...(isLarge ? [middle] : [])].find((candidate) => hasRoom(part, candidate))
    if (foot !== undefined) place(part, foot)
  }
  return feet
}

const contains = (outer: Box, inner: Box) =>
  inner.minX >= outer.minX && inner.maxX <= outer.maxX && inner.minY >= outer.minY && inner.maxY <= outer.maxY

/** Boxes on the board, found by where they lie: comparing each with all others would take longer than painting them. */
class Places {
  readonly #cells = new Map<number, { box: Box; id: string }[]>()

  add(box: Box, id: string): void {
    for (const key of cellsOf(box)) {
      const cell = this.#cells.get(key)
      if (cell) cell.push({ box, id })
      else this.#cells.set(key, [{ box, id }])
    }
  }

  /** Whether something else reaches into the box. */
  isTaken(box: Box, id: string): boolean {
    for (const key of cellsOf(box)) {
      if (this.#cells.get(key)?.some((other) => other.id !== id && !apart(other.box, box))) return true
    }
    return false
  }
}

/** In millimetres. */
const CELL = 5
const ROW = 100_000

function* cellsOf({ minX, minY, maxX, maxY }: Box): Generator<number> {
  for (let y = Math.floor(minY / CELL); y <= Math.floor(maxY / CELL); y++) {
    for (let x = Math.floor(minX / CELL); x <= Math.floor(maxX / CELL); x++) yield y * ROW + x
  }
}
