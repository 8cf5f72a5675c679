import type { BomLine } from '@orvenix/model/bill-of-materials'
import type { ProjectPartLine, ProjectPartsFile } from '@orvenix/model/offboard-parts'

export const isHardware = (line: BomLine): boolean => line.source === 'offboard'

/**
 * The lines with the hardware as it stands in its file now: reading all boards anew takes a while, and an edit shows at once.
 */
export function withHardware(lines: readonly BomLine[], { parts }: ProjectPartsFile): readonly BomLine[] {
  const listed = new Set(lines.flatMap((line) => (isHardware(line) ? (line.lineId ?? []) : [])))
  const byId = new Map(parts.map((part) => [part.id, part]))
  const current = lines.flatMap((line) => {
    if (!isHardware(line) || line.lineId === undefined) return line
    const part = byId.get(line.lineId)
    if (!part) return []
    return part.qty === line.qty ? line : { ...line, qty: part.qty }
  })
  return [...current, ...parts.flatMap((part) => (listed.has(part.id) ? [] : hardwareLine(part)))]
}

/** Until the list is read anew, which may know more of the part. */
const hardwareLine = ({ id, ref, name, kind, qty, mpn }: ProjectPartLine): BomLine => ({
  lineId: id,
  source: 'offboard',
  kind,
  refs: [ref],
  name,
  qty,
  ...(mpn && { mpn }),
})

export const totalOf = (lines: readonly BomLine[]): number => lines.reduce((sum, { qty }) => sum + qty, 0)

/** A line with what is the same whatever the list is filtered by. */
export interface ListedLine {
  line: BomLine
  /** Of hardware the line's own, which anybody may have written into its file. */
  key: string
  /** Its number in the whole list. */
  number: number
  text: string
}

export const listedLines = (lines: readonly BomLine[]): ListedLine[] =>
  lines.map((line, index) => ({
    line,
    key: (isHardware(line) && line.lineId) || `line-${index}`,
    number: index + 1,
    text: searchText(line),
  }))

/** An edit leaves thousands of other lines as they are. */
const searchTexts = new WeakMap<BomLine, string>()

function searchText(line: BomLine): string {
  const known = searchTexts.get(line)
  if (known !== undefined) return known
  const { name, refs, mpn = '', sku = '', footprint = '' } = line
  const text = [name, refs.join(' '), mpn, sku, footprint].join(' ').toLowerCase()
  searchTexts.set(line, text)
  return text
}

export function filterLines(lines: readonly ListedLine[], query: string, kinds: readonly string[]): ListedLine[] {
  const wanted = query.trim().toLowerCase()
  return lines.filter(({ line, text }) => (kinds.length === 0 || kinds.includes(line.kind)) && text.includes(wanted))
}

/** How many builds are planned, if what is typed says so. */
export function readBatch(typed: string): number | null {
  const batch = Number(typed)
  return Number.isInteger(batch) && batch >= 1 && batch <= 10_000 ? batch : null
}
