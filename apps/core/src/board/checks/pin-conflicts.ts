import { record } from '@orvenix/common/record'
import { USUAL_PIN_MAP } from '@orvenix/model/kicad-settings'
import type { NetPin } from '../schematic/sheet-joints.ts'

/** What pins do, in the order of the usual pin map. */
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
  const verdict = (kind: string, otherKind: string): number => {
    const [one, other] = [KINDS.indexOf(kind), KINDS.indexOf(otherKind)]
    const own: unknown = Array.isArray(table) && Array.isArray(table[one]) ? table[one][other] : undefined
    return typeof own === 'number' ? own : Number(USUAL_PIN_MAP[one]?.[other] ?? 0)
  }
  const byKind = KINDS.map((kind) => ({ kind, others: pins.filter(({ pin }) => pin.type === kind) }))
  const held = byKind.filter(({ others }) => others.length > 0)
  const rank = ({ pin }: NetPin) => (SUSPECTS.includes(pin.type) ? SUSPECTS.indexOf(pin.type) : SUSPECTS.length)
  const named = new Set<NetPin>()
  return pins
    .toSorted((a, b) => rank(a) - rank(b))
    .flatMap((pin) => {
      named.add(pin)
      let nearest: { other: NetPin; distance: number } | undefined
      for (const { kind, others } of held) {
        if (verdict(pin.pin.type, kind) === 0) continue
        for (const other of others) {
          if (named.has(other) || areStacked(pin, other)) continue
          const distance =
            pin.sheet === other.sheet ? Math.hypot(pin.pin.x - other.pin.x, pin.pin.y - other.pin.y) : Infinity
          if (!nearest || distance < nearest.distance) nearest = { other, distance }
        }
      }
      if (!nearest) return []
      const { other } = nearest
      return [{ pin, other, severity: verdict(pin.pin.type, other.pin.type) > 1 ? 'error' : 'warning' }]
    })
}

/** Several pins of a symbol may lie on each other, and are one then. */
const areStacked = (a: NetPin, b: NetPin) =>
  a.symbol === b.symbol &&
  a.pin.x === b.pin.x &&
  a.pin.y === b.pin.y &&
  a.pin.name === b.pin.name &&
  a.pin.type === b.pin.type
