import type { BomLine } from '@orvenix/model/bill-of-materials'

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
    .map((row) => `${row.map((value) => quoted(String(value ?? ''))).join(',')}\r\n`)
    .join('')

const quoted = (text: string) => `"${asText(text).replaceAll('"', '""')}"`

/** A cell that begins so runs as a formula, unless it is a number. Others may have written what stands in a design. */
const asText = (text: string) =>
  /^\s*[=+\-@]|^[\t\r\n]/.test(text) && !/^\s*[-+]?\d+(?:[.,]\d+)*\s*%?$/.test(text) ? `'${text}` : text
