import { record } from '@orvenix/common/record'
import type { NetPin } from '../schematic/sheet-joints.ts'

/** What pins do, in the order of the table below. */
const KINDS = [
  'input',
  'output',
  'bidirectional',
  'tri_state',
  'passive',
  'free',
  'unspecified',
  'power_in',
  'power_out',
  'open_collector',
  'open_emitter',
  'no_connect',
]
/** Whether two kinds of pins may meet: 0 is right, 1 doubtful, 2 wrong. A project can have a table of its own. */
const USUAL = [
  '000000100002',
  '020100102222',
  '000000101012',
  '010000112112',
  '000000100002',
  '000000000002',
  '111110111112',
  '000100100002',
  '021200102222',
  '020100102002',
  '021100102002',
  '222222222222',
]

export interface PinConflict {
  pin: NetPin
  other: NetPin
  severity: 'error' | 'warning'
}

/** Whose fault it most likely is that two pins don't go together. All others come after these. */
const SUSPECTS = ['unspecified', 'bidirectional', 'tri_state', 'open_collector', 'open_emitter', 'output', 'power_out']

/**
 * Pins of a net that don't go together, such as two outputs. Each is named once, together with the nearest that it disagrees
 * with.
 */
export function pinConflicts(pins: NetPin[], projectFile: unknown): PinConflict[] {
  const table = record(record(projectFile)?.erc)?.pin_map
  const verdict = (a: NetPin, b: NetPin): number => {
    const [one, other] = [KINDS.indexOf(a.pin.type), KINDS.indexOf(b.pin.type)]
    const own: unknown = Array.isArray(table) && Array.isArray(table[one]) ? table[one][other] : undefined
    return typeof own === 'number' ? own : Number(USUAL[one]?.[other] ?? 0)
  }
  const opposed = new Map<NetPin, Set<NetPin>>(pins.map((pin) => [pin, new Set()]))
  const kinds = KINDS.map((kind) => pins.filter(({ pin }) => pin.type === kind))
  for (const some of kinds) {
    for (const others of kinds) {
      if (!some[0] || !others[0] || verdict(some[0], others[0]) === 0) continue
      for (const a of some) for (const b of others) if (a !== b && !areStacked(a, b)) opposed.get(a)?.add(b)
    }
  }
  const rank = ({ pin }: NetPin) => (SUSPECTS.includes(pin.type) ? SUSPECTS.indexOf(pin.type) : SUSPECTS.length)
  const ordered = [...opposed].filter(([, others]) => others.size > 0).toSorted(([a], [b]) => rank(a) - rank(b))
  return ordered.flatMap(([pin, others]) => {
    let nearest: { other: NetPin; distance: number } | undefined
    for (const other of others) {
      const distance =
        pin.sheet === other.sheet ? Math.hypot(pin.pin.x - other.pin.x, pin.pin.y - other.pin.y) : Infinity
      if (!nearest || distance < nearest.distance) nearest = { other, distance }
      opposed.get(other)?.delete(pin)
    }
    if (!nearest) return []
    const { other } = nearest
    return [{ pin, other, severity: verdict(pin, other) > 1 ? 'error' : 'warning' }]
  })
}

/** Several pins of a symbol may lie on each other, and are one then. */
const areStacked = (a: NetPin, b: NetPin) =>
  a.symbol === b.symbol &&
  a.pin.x === b.pin.x &&
  a.pin.y === b.pin.y &&
  a.pin.name === b.pin.name &&
  a.pin.type === b.pin.type
