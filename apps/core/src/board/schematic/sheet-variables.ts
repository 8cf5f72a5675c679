import { child, children, type KicadList } from '@orvenix/common/kicad/tree'
import { remembered } from '@orvenix/common/remembered'
import { flag, inLibrary, plainText, textOf } from '../read.ts'
import { firstOf, quotedFields, titleVariables, today, valuesOf, type Variables } from '../text-variables.ts'
import type { SchematicSheet, SchematicSymbol } from './schematic.ts'

/** What `${TITLE}` and its like stand for in texts on a sheet. */
export const sheetVariables = remembered((sheet: SchematicSheet): Variables => {
  const { variables, symbols, schematic } = sheet.project
  const [rootFile = ''] = schematic().files
  const values = valuesOf({
    ...placeOf(sheet),
    SHEETFILE: () => lastName(sheet.file),
    FILENAME: () => lastName(rootFile),
    PROJECTNAME: () => lastName(rootFile).replace(/\.\w+$/, ''),
    CURRENT_DATE: today,
  })
  const own = firstOf(values, (name) => sheet.fields.get(name))
  const quoted = quotedFields((part, field) => {
    const symbol = symbols.get(part)
    return symbol && symbolVariables(symbol)(field)
  })
  return firstOf(own, titleVariables(sheet.root, firstOf(variables, own)), variables, quoted)
})

/** The same for the frame around a sheet, which names that sheet's own file and the program that has written it. */
export function frameVariables(sheet: SchematicSheet): Variables {
  const values = valuesOf({
    ...placeOf(sheet),
    FILENAME: () => lastName(sheet.file),
    KICAD_VERSION: () => `KiCad E.D.A. ${textOf(sheet.root, 'generator_version')}`.trim(),
    PAPER: () => plainText(child(sheet.root, 'paper')?.[1]),
  })
  return firstOf(values, sheetVariables(sheet))
}

const placeOf = (sheet: SchematicSheet) => ({
  '#': () => sheet.page || String(sheet.pageNumber),
  '##': () => String(sheet.project.schematic().sheets.length),
  SHEETNAME: () => (sheet.hierarchyPath === '/' ? '' : sheet.name), // KiCad names no root
  SHEETPATH: () => sheet.hierarchyPath,
})

const lastName = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** What texts can quote of a symbol: its fields, however their names are written, and what else is known of it. */
export const symbolVariables =
  (symbol: SchematicSymbol): Variables =>
  (name) => {
    const wanted = name.toUpperCase()
    const ref = symbol.ref + (symbol.units > 1 ? unitLetters(symbol.unit) : '')
    const main: Record<string, string> = { REFERENCE: ref, VALUE: symbol.value, FOOTPRINT: symbol.footprint }
    if (wanted in main) return main[wanted]
    const field = [...symbol.fields].find(([title]) => title.toUpperCase() === wanted)
    return field ? field[1] : OF_SYMBOL.get(name)?.(symbol)
  }

const OF_SYMBOL = new Map(
  Object.entries<(symbol: SchematicSymbol) => string>({
    UNIT: ({ unit }) => unitLetters(unit),
    SHORT_REFERENCE: ({ ref }) => ref,
    FOOTPRINT_LIBRARY: ({ footprint }) => inLibrary(footprint).library,
    FOOTPRINT_NAME: ({ footprint }) => inLibrary(footprint).name,
    SYMBOL_LIBRARY: ({ node }) => inLibrary(textOf(node, 'lib_id')).library,
    SYMBOL_NAME: ({ node }) => inLibrary(textOf(node, 'lib_id')).name,
    SYMBOL_DESCRIPTION: ({ library }) =>
      libraryField(library, 'Description') || libraryField(library, 'ki_description'),
    SYMBOL_KEYWORDS: ({ library }) => libraryField(library, 'ki_keywords'),
    EXCLUDE_FROM_BOM: ({ inBom }) => (inBom ? '' : 'Excluded from BOM'),
    EXCLUDE_FROM_BOARD: ({ onBoard }) => (onBoard ? '' : 'Excluded from board'),
    EXCLUDE_FROM_SIM: ({ node }) => (flag(node, 'exclude_from_sim') ? 'Excluded from simulation' : ''),
    DNP: ({ dnp }) => (dnp ? 'DNP' : ''),
  }),
)

const libraryField = (library: KicadList, name: string) =>
  plainText(children(library, 'property').find((field) => plainText(field[1]) === name)?.[2])

/** A to Z, then AA. */
export const unitLetters = (unit: number): string =>
  unit > 26
    ? unitLetters(Math.floor((unit - 1) / 26)) + unitLetters(((unit - 1) % 26) + 1)
    : String.fromCharCode(64 + unit)
