import { round } from '@orvenix/common/kicad/tree'
import type { Finding, FindingItem } from './findings.ts'
import type { BoardPart, BoardScene } from '../pcb/scene.ts'
import { schematicNets } from '../schematic/schematic-nets.ts'
import type { Schematic } from '../schematic/schematic.ts'

/** The rules that `checkParity` knows, as KiCad names them. */
export const PARITY_RULES = ['missing_footprint', 'extra_footprint', 'duplicate_footprints', 'net_conflict']

/** Where a board and its schematic disagree about parts and nets. */
export function checkParity({ parts }: BoardScene, schematic: Schematic): Finding[] {
  const findings: Finding[] = []
  const report = (type: string, description: string, items: FindingItem[]) =>
    findings.push({ type, severity: 'warning', description, items })

  const symbols = new Map(
    schematic.sheets.flatMap(({ symbols: all }) =>
      all.flatMap((symbol) => (symbol.power || !symbol.onBoard ? [] : [[symbol.ref, symbol] as const])),
    ),
  )
  const placed = new Map<string, BoardPart>()
  for (const part of parts) {
    const { ref, attributes } = part
    const known = placed.get(ref)
    if (attributes.includes('board_only')) continue
    if (!symbols.has(ref)) report('extra_footprint', `Extra footprint ${ref}`, [partItem(part)])
    else if (known) report('duplicate_footprints', `Duplicate footprints ${ref}`, [partItem(part), partItem(known)])
    placed.set(ref, part)
  }
  for (const [ref, symbol] of symbols) {
    if (placed.has(ref)) continue
    const item = { description: `Symbol ${ref} [${symbol.value}]`, pos: { x: round(symbol.x), y: round(symbol.y) } }
    report('missing_footprint', `Missing footprint ${ref} (${symbol.value})`, [item])
  }
  for (const { name, pins } of schematicNets(schematic)) {
    if (name.startsWith('unconnected-')) continue // boards made by older versions give such pads no net
    for (const { symbol, pin } of pins) {
      const part = placed.get(symbol.ref)
      for (const pad of part?.pads ?? []) {
        if (!part || pad.number !== pin.number || pad.net === name) continue
        const description = `Pad ${pad.number} [${pad.net || '<no net>'}] of ${part.ref}`
        const items = [{ description, pos: { x: round(pad.x), y: round(pad.y) } }]
        report('net_conflict', `Pad net (${pad.net || '<no net>'}) doesn't match the schematic (${name})`, items)
      }
    }
  }
  return findings
}

const partItem = ({ ref, x, y, uuid }: BoardPart): FindingItem => ({
  description: `Footprint ${ref}`,
  pos: { x: round(x), y: round(y) },
  uuid,
})
