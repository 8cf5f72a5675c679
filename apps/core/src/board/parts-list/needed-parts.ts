import type { BoardScene } from '../pcb/scene.ts'
import { namedParts } from '../pcb/drawn-parts.ts'
import { partVariables } from '../pcb/board-texts.ts'
import { fieldsOf } from '../read.ts'
import type { Schematic, SchematicSymbol } from '../schematic/schematic.ts'
import { sheetVariables, symbolVariables } from '../schematic/sheet-variables.ts'
import { expanded, firstOf } from '../text-variables.ts'
import { type Orderable, orderable } from './order-fields.ts'

/** A part that somebody has to get to build a board. */
export interface NeededPart extends Orderable {
  ref: string
  value: string
  /** Library and name. */
  footprint: string
}

/**
 * The parts of a schematic that are fitted and belong into lists, each once: one of several units is one part, and a sheet
 * that is used twice brings its parts twice.
 */
export function partsOfSchematic({ sheets }: Schematic): NeededPart[] {
  const parts = new Map<string, { part: NeededPart; unit: number }>()
  for (const sheet of sheets) {
    if (sheet.dnp || !sheet.inBom) continue
    for (const symbol of sheet.symbols) {
      if (symbol.power || symbol.dnp || !symbol.inBom) continue
      const before = parts.get(keyOf(symbol))
      if (before && before.unit <= symbol.unit) continue // what is said of the first unit holds
      const shown = (text: string) => expanded(text, firstOf(symbolVariables(symbol), sheetVariables(sheet))).trim()
      const part = {
        ref: symbol.ref,
        value: shown(symbol.value),
        footprint: shown(symbol.footprint),
        ...orderable(symbol.fields, shown),
      }
      parts.set(keyOf(symbol), { part, unit: symbol.unit })
    }
  }
  return [...parts.values()].map(({ part }) => part)
}

/** Parts that have no numbers yet are all called "R?". */
const keyOf = ({ ref, uuid }: SchematicSymbol) => (/\d/.test(ref) ? ref : `${ref} ${uuid}`)

/** The same by the board alone. */
export function partsOfBoard({ parts }: BoardScene): NeededPart[] {
  return namedParts(parts).flatMap(({ ref, value, footprint, attributes, node }) => {
    if (LEFT_OUT.some((attribute) => attributes.includes(attribute))) return []
    const shown = (text: string) => expanded(text, partVariables(node)).trim()
    return [{ ref, value: shown(value), footprint, ...orderable(fieldsOf(node), shown) }]
  })
}

const LEFT_OUT = ['dnp', 'exclude_from_bom', 'virtual']
