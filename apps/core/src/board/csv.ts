/** A text as a cell of a table. */
export const csvCell = (text: string): string => `"${asText(text).replaceAll('"', '""')}"`

/** A table of KiCad's, with its texts as `csvCell` gives them: KiCad lets formulas stand, and quotes within a text. */
export const harmlessCsv = (table: string): string =>
  table.replaceAll(/(?<=^|,)"(.*?)"(?=,)/gm, (_cell, text: string) => csvCell(text.replaceAll('""', '"')))

/** A cell that begins so runs as a formula, unless it is a number. Others may have written what stands in a design. */
const asText = (text: string) =>
  /^\s*[=+\-@]|^[\t\r\n]/.test(text) && !/^\s*[-+]?\d+(?:[.,]\d+)*\s*%?$/.test(text) ? `'${text}` : text
