import type { BomLine } from '@orvenix/model/bill-of-materials'
import { csvCell } from '../csv.ts'

const COLUMNS: [title: string, cell: (line: BomLine) => string | number | undefined][] = [
  ['References', ({ refs }) => refs.join(', ')],
  ['Quantity', ({ qty }) => qty],
  ['Value', ({ name, value }) => value ?? name],
  ['Footprint', ({ footprint }) => footprint],
  ['Manufacturer', ({ manufacturer }) => manufacturer],
  ['Part number', ({ mpn }) => mpn],
  ['Supplier ID', ({ sku }) => sku],
]

/** Without this mark, some spreadsheets read "10 µF" as "10 ÂµF". */
const UTF_8 = '\uFEFF'

/** The lines as a table that every spreadsheet opens. */
export const partsCsv = (lines: BomLine[]): string =>
  UTF_8 +
  [COLUMNS.map(([title]) => title), ...lines.map((line) => COLUMNS.map(([, cell]) => cell(line)))]
    .map((row) => `${row.map((value) => csvCell(String(value ?? ''))).join(',')}\r\n`)
    .join('')
