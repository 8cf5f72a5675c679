import { round } from '@orvenix/common/kicad/tree'
import { anchorAxis } from '../board/anchors.ts'
import type { PlacementPart, PlacementSession } from '../board/session.ts'

/** What moves as one: a free part, or all parts of a group. */
export interface Unit {
  id: string
  /** In the order of the session. */
  parts: PlacementPart[]
}

/** All units, in the order of their first parts. */
export function units(session: PlacementSession): Unit[] {
  const found: Unit[] = []
  const groups = new Map<string, Unit>()
  for (const part of session.parts) {
    const group = part.group ? groups.get(part.group) : undefined
    if (group) {
      group.parts.push(part)
      continue
    }
    const unit = { id: part.group ? `group:${part.group}` : part.id, parts: [part] }
    if (part.group) groups.set(part.group, unit)
    found.push(unit)
  }
  return found
}

/** The units that hold at least one of these parts. */
export function unitsOf(session: PlacementSession, ids: Iterable<string>): Unit[] {
  const named = new Set(ids)
  return units(session).filter(({ parts }) => parts.some(({ id }) => named.has(id)))
}

/** The parts that move along when these do, themselves included. */
export function expanded(session: PlacementSession, ids: Iterable<string>): string[] {
  return unitsOf(session, ids).flatMap(({ parts }) => parts.map(({ id }) => id))
}

/** The mean of the parts' origins. */
export function center({ parts }: { parts: { x: number; y: number }[] }): { x: number; y: number } {
  let [x, y] = [0, 0]
  for (const part of parts) {
    x += part.x
    y += part.y
  }
  return { x: x / parts.length, y: y / parts.length }
}

export function shift({ parts }: Pick<Unit, 'parts'>, dx: number, dy: number): void {
  for (const part of parts) {
    part.x = round(part.x + dx)
    part.y = round(part.y + dy)
  }
}

const NONE: ReadonlySet<string> = new Set()

/** Along which axes a unit may move. One locked part holds all of it. */
export function axes({ parts }: Pick<Unit, 'parts'>, fixed = NONE): { x: boolean; y: boolean } {
  const free = { x: true, y: true }
  for (const { id, locked, anchor } of parts) {
    if (locked || fixed.has(id)) return { x: false, y: false }
    if (anchor) free[anchorAxis(anchor)] = false
  }
  return free
}
