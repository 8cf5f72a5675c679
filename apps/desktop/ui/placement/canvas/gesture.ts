import { inside, type Point } from '@orvenix/common/polygons'
import { copySession, type PlacementPart, type PlacementSession } from '../geometry/board/session.ts'
import { polygons, worldBounds } from '../geometry/collisions/parts.ts'
import { moveParts } from '../geometry/moves/arrange.ts'
import { shove } from '../geometry/moves/relax.ts'
import { expanded } from '../geometry/moves/units.ts'
import type { CanvasCallbacks, CanvasInputs, SelectingPointer } from './inputs.ts'
import { shownParts } from './shown.ts'

/** What is done with the pointer between a press and its end. */
export interface Gesture {
  mode: 'pan' | 'resize' | 'area' | 'move' | 'box'
  /** On the board, as `last`. */
  start: Point
  last: Point
  ids: readonly string[]
  /** For a move, the copy in which it happens. */
  session: PlacementSession
  moved: boolean
  /** Shift was held: what is boxed comes to what was selected. */
  additive: boolean
  lastPush: number
}

/** Larger boards would stutter. */
export const MOST_PUSHED = 200
const PUSH_EVERY_MS = 60
const [LEAST_SIZE, LARGEST_SIZE] = [5, 2000]
const LEAST_AREA = 0.5

export const partAt = ({ session, side }: CanvasInputs, point: Point): PlacementPart | undefined =>
  shownParts(session, side).findLast((part) => polygons(part).some((polygon) => inside(point, polygon)))

/** What is selected after a press on a part. One that is selected already keeps the others, to move with them. */
export function pressedSelection(inputs: CanvasInputs, { id }: PlacementPart, isOneMore: boolean): readonly string[] {
  const { session, selection } = inputs
  if (isOneMore) return toggledSelection(session, selection, id)
  return selection.includes(id) ? selection : expanded(session, [id])
}

/** The selection with one part more or less, each with its whole group. */
export function toggledSelection(session: PlacementSession, selection: readonly string[], id: string): string[] {
  if (!selection.includes(id)) return expanded(session, [...selection, id])
  const leaving = new Set(expanded(session, [id]))
  return selection.filter((other) => !leaving.has(other))
}

export function beginGesture(
  mode: Gesture['mode'],
  session: PlacementSession,
  ids: readonly string[],
  at: Point,
  additive: boolean,
): Gesture {
  return {
    mode,
    start: at,
    last: at,
    ids,
    session: mode === 'move' ? copySession(session) : session,
    moved: false,
    additive,
    lastPush: 0,
  }
}

/** Takes a gesture along to another place of the board. */
export function continueGesture(gesture: Gesture, inputs: CanvasInputs, to: Point, now: number): void {
  const snap = (value: number) => (inputs.grid > 0 ? Math.round(value / inputs.grid) * inputs.grid : value)
  if (gesture.mode !== 'move') {
    gesture.last = [snap(to[0]), snap(to[1])]
    return
  }
  const { session, ids, start, last } = gesture
  // The way since the press is snapped, not the place: parts keep what they are off the grid.
  const step = (axis: 0 | 1) => snap(to[axis] - start[axis]) - snap(last[axis] - start[axis])
  moveParts(session, ids, step(0), step(1))
  if (pushes(inputs) && now - gesture.lastPush >= PUSH_EVERY_MS) {
    shove(session, ids)
    gesture.lastPush = now
  }
  gesture.last = to
  gesture.moved = hasMoved(inputs.session, session)
}

const pushes = ({ push, session }: CanvasInputs) => push && session.parts.length <= MOST_PUSHED

const hasMoved = (before: PlacementSession, after: PlacementSession) =>
  after.parts.some(({ x, y }, index) => x !== before.parts[index]?.x || y !== before.parts[index]?.y)

/** Hands over what a gesture has led to. */
export function finishGesture(
  gesture: Gesture,
  inputs: CanvasInputs & CanvasCallbacks,
  pointer?: SelectingPointer,
): void {
  const { mode, start, last, ids, session } = gesture
  const [x, y] = [Math.min(start[0], last[0]), Math.min(start[1], last[1])]
  const [w, h] = [Math.abs(last[0] - start[0]), Math.abs(last[1] - start[1])]
  if (mode === 'move') {
    if (gesture.moved && pushes(inputs)) shove(session, ids)
    if (gesture.moved) inputs.onCommit(session)
    inputs.onSelection(ids, pointer)
  }
  if (mode === 'resize') {
    const { board } = session
    inputs.onResize(boardLength(last[0] - board.x), boardLength(last[1] - board.y))
  }
  if (mode === 'area') {
    if (w < LEAST_AREA || h < LEAST_AREA) throw new Error('Draw an area at least 0.5 mm wide and tall.')
    inputs.onArea(x, y, w, h)
  }
  if (mode === 'box') {
    const boxed = shownParts(session, inputs.side).filter((part) => {
      const box = worldBounds(part)
      return box.minX >= x && box.minY >= y && box.maxX <= x + w && box.maxY <= y + h
    })
    const kept = gesture.additive ? expanded(session, ids) : []
    inputs.onSelection([...new Set([...kept, ...boxed.map(({ id }) => id)])], pointer)
  }
}

const boardLength = (length: number) => Math.min(LARGEST_SIZE, Math.max(LEAST_SIZE, length))

/** The layout after an arrow key; null when nothing can go that way. */
export function nudged(inputs: CanvasInputs, key: string, coarse: boolean): PlacementSession | null {
  const step = (inputs.grid || FINE_STEP) * (coarse ? 5 : 1)
  const [dx, dy] = ARROWS[key] ?? [0, 0]
  const session = copySession(inputs.session)
  moveParts(session, inputs.selection, dx * step, dy * step)
  if (!hasMoved(inputs.session, session)) return null
  if (pushes(inputs)) shove(session, inputs.selection)
  return session
}

const FINE_STEP = 0.1
export const ARROWS: Record<string, Point> = {
  arrowleft: [-1, 0],
  arrowright: [1, 0],
  arrowup: [0, -1],
  arrowdown: [0, 1],
}
