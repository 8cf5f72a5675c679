import type { Schematic } from '../schematic/schematic.ts'
import { schematicNets } from '../schematic/schematic-nets.ts'
import type { ComparedPart } from './compared-parts.ts'

/** The parts of a schematic as those of boards are compared. Where their symbols stand says nothing. */
export function comparedSymbols(schematic: Schematic): ComparedPart[] {
  const parts = new Map<string, ComparedPart>()
  for (const sheet of schematic.sheets) {
    for (const { ref, value, footprint, uuid, power, dnp, inBom } of sheet.symbols) {
      // Several symbols can be units of one part.
      if (power || ref === '' || parts.has(ref)) continue
      const use = { fitted: !dnp && !sheet.dnp, listed: inBom && sheet.inBom }
      const about = { value: written(value), footprint: written(footprint) }
      parts.set(ref, { ref, ...about, uuid, ...NOWHERE, pads: '', pins: [], ...use })
    }
  }
  for (const { name, pins } of schematicNets(schematic)) {
    for (const { symbol, pin } of pins) parts.get(symbol.ref)?.pins.push([pin.number, name])
  }
  return [...parts.values()]
}

/** Parts are only known again by their places where they have any. */
const NOWHERE = { x: NaN, y: NaN, angle: 0, flipped: false }

/** Older versions write "~" for no text. */
const written = (text: string) => (text === '~' ? '' : text)
