import { namesOnSheet } from '../schematic/schematic-nets.ts'
import type { Schematic, SchematicSheet } from '../schematic/schematic.ts'
import type { AskedPart } from './asked.ts'

interface Wanted {
  /** Its name, path or file, where somebody has said so. */
  sheet?: string | undefined
  parts: AskedPart[]
  remove: string[]
}

/**
 * The sheet on which a change is drawn: the one that is named, the one with the parts that change, or else the one that knows
 * most of the nets that new parts join.
 */
export function chosenSheet(schematic: Schematic, { sheet: named, parts, remove }: Wanted): SchematicSheet {
  const { sheets } = schematic
  if (named !== undefined) {
    const wanted = named.toLowerCase()
    const found = sheets.find(({ name, hierarchyPath, file }) =>
      [name, hierarchyPath, hierarchyPath.replaceAll(/^\/|\/$/g, ''), file].some((one) => one.toLowerCase() === wanted),
    )
    if (!found) throw new Error(`There is no sheet "${named}", only ${sheets.map(({ name }) => name).join(', ')}.`)
    return drawnOnce(schematic, found)
  }
  const changed = new Set([...parts.map(({ ref }) => ref), ...remove])
  const own = sheets.filter(({ symbols }) => symbols.some(({ ref, power }) => !power && changed.has(ref)))
  if (own.length > 1) {
    const places = own.map(({ hierarchyPath, symbols }) => {
      const refs = symbols.filter(({ ref, power }) => !power && changed.has(ref)).map(({ ref }) => ref)
      return `${[...new Set(refs)].join(', ')} on ${hierarchyPath}`
    })
    throw new Error(
      `These parts are there already: ${places.join('; ')}. Change one sheet after another. New parts need references that are free.`,
    )
  }
  if (own[0]) return drawnOnce(schematic, own[0])
  const nets = parts.flatMap(({ pins = [] }) => Object.values(pins)).filter((net) => net !== null)
  const known = (sheet: SchematicSheet) => {
    const names = namesOnSheet(schematic, sheet)
    const all = new Set([...names.keys(), ...names.values()])
    return nets.filter((net) => all.has(net)).length
  }
  const usable = sheets.filter((sheet) => isDrawnOnce(schematic, sheet))
  const [first = sheets[0]!, ...others] = usable
  return others.reduce((best, sheet) => (known(sheet) > known(best) ? sheet : best), first)
}

export const isDrawnOnce = ({ sheets }: Schematic, { file }: SchematicSheet) =>
  sheets.filter((sheet) => sheet.file === file).length === 1

/** Refuses a sheet that shares its file with others. */
export function drawnOnce(schematic: Schematic, sheet: SchematicSheet): SchematicSheet {
  if (isDrawnOnce(schematic, sheet)) return sheet
  throw new Error(
    `${sheet.file} stands for several sheets: a change there would change all of them. Ask the user to do it in KiCad, then name the parts in schematic_edit: the board follows.`,
  )
}
