/*
 * Moves, turns, aligns and spaces the selected parts by changing their poses in place. Ids are
 * first widened to units, so naming one member of a group takes in the rest. Moving drops the axis
 * that a lock or anchor holds, while the other edits throw. They do so before the first part is
 * changed, so a refused edit leaves the session as it was.
 */
import { round } from '@orvenix/common/kicad/tree'
import { bounds } from '@orvenix/common/polygons'
import type { PlacementSession } from '../board/session.ts'
import { polygons } from '../collisions/parts.ts'
import { axes, center, shift, unitsOf, type Unit } from './units.ts'

const TOO_FEW = 'Select at least two independent parts or groups.'

/** Moves units as far as locks and anchors let them, and names all parts that belong to them. */
export function moveParts(session: PlacementSession, ids: Iterable<string>, dx: number, dy: number): string[] {
  const touched = unitsOf(session, ids)
  for (const unit of touched) {
    const free = axes(unit)
    // A unit held on both axes isn't shifted at all, yet its parts are still among the returned
    // ids.
    if (free.x || free.y) shift(unit, free.x ? dx : 0, free.y ? dy : 0)
  }
  return touched.flatMap(({ parts }) => parts.map(({ id }) => id))
}

/** Turns units about the mean of all their parts. */
export function rotateParts(session: PlacementSession, ids: Iterable<string>, degrees = 90): void {
  const parts = unitsOf(session, ids).flatMap((unit) => unit.parts)
  if (parts.some(({ locked, anchor }) => locked || anchor)) {
    throw new Error('Unlock and unanchor selected groups before rotating.')
  }
  turn({ parts }, degrees)
}

export function turn(unit: Pick<Unit, 'parts'>, degrees: number): void {
  // Taken before the loop, because the middle would wander as parts move. Locks are not looked at
  // here; `rotateParts` does that before it calls.
  const middle = center(unit)
  // The sign is turned because y grows downwards: by 90 degrees about (5, 0), a part at (0, 0)
  // goes to (5, 5).
  const angle = (-degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  for (const part of unit.parts) {
    const [x, y] = [part.x - middle.x, part.y - middle.y]
    part.x = round(middle.x + x * cos - y * sin)
    part.y = round(middle.y + x * sin + y * cos)
    // The remainder keeps its sign: 270 + 90 gives 0, but 0 - 90 gives -90.
    part.angle = round((part.angle + degrees) % 360)
  }
}

export type Alignment = 'align-x' | 'align-y' | 'distribute-x' | 'distribute-y'

/** Puts the centres of units onto one line, or at equal distances between the outer two. */
export function alignParts(session: PlacementSession, ids: Iterable<string>, mode: Alignment): void {
  const axis = mode.endsWith('x') ? 'x' : 'y'
  const touched = unitsOf(session, ids)
  if (touched.length < 2) throw new Error(TOO_FEW)
  // The outer two must be free as well, even where distributing wouldn't move them.
  if (!touched.every((unit) => axes(unit)[axis])) throw new Error('A lock or edge anchor prevents this alignment.')
  const placed = touched.map((unit) => ({ unit, at: center(unit)[axis] }))
  if (mode === 'align-x' || mode === 'align-y') {
    // Each unit counts once, however many parts it has.
    const mean = placed.reduce((sum, { at }) => sum + at, 0) / placed.length
    for (const { unit, at } of placed) shiftAlong(unit, axis, mean - at)
    return
  }
  if (touched.length < 3) throw new Error('Select at least three independent parts or groups.')
  placed.sort((a, b) => a.at - b.at)
  const [first, last] = [placed[0]!.at, placed.at(-1)!.at]
  for (const [index, { unit, at }] of placed.entries()) {
    // Centres at 0, 1 and 10: the middle one goes to 0 + 10 * 1 / 2 = 5, a step of 4.
    shiftAlong(unit, axis, first + ((last - first) * index) / (placed.length - 1) - at)
  }
}

/** Lines units up along an axis, in the order in which they stand, with the same gap between all of them. */
export function spaceParts(session: PlacementSession, ids: Iterable<string>, axis: 'x' | 'y', gap: number): void {
  // Written as a negated range so that NaN is refused too.
  if ((axis !== 'x' && axis !== 'y') || !(gap >= 0 && gap <= 100)) {
    throw new Error('Gap must be between 0 and 100 mm.')
  }
  const row = unitsOf(session, ids)
    .map((unit) => {
      const box = bounds(unit.parts.flatMap(polygons))
      return axis === 'x' ? { unit, from: box.minX, to: box.maxX } : { unit, from: box.minY, to: box.maxY }
    })
    .toSorted((a, b) => a.from - b.from)
  if (row.length < 2) throw new Error(TOO_FEW)
  let end = row[0]!.to
  // All steps are worked out before any is taken, so that a held unit far down the row can still
  // refuse the whole edit. The first unit stays put and may be locked.
  const steps = row.slice(1).map(({ unit, from, to }) => {
    // With a gap of 0.5 behind an end of 7, a unit from 5 to 7 steps 2.5 and ends at 9.5, from
    // where the next is measured.
    const step = end + gap - from
    if (Math.abs(step) > 1e-4 && !axes(unit)[axis]) throw new Error('A lock or edge anchor prevents this spacing.')
    end = to + step
    return { unit, step }
  })
  for (const { unit, step } of steps) shiftAlong(unit, axis, step)
}

function shiftAlong(unit: Unit, axis: 'x' | 'y', step: number) {
  shift(unit, axis === 'x' ? step : 0, axis === 'y' ? step : 0)
}
