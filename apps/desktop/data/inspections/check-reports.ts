import { record } from '@orvenix/common/record'

/** One finding of a design-rule or electrical check, whatever the report calls its parts. */
export interface CheckFinding {
  /** The report: "drc" or "erc". */
  source: string
  type: string
  severity: string
  description: string
  items: CheckFindingItem[]
  /** The user has excluded it. */
  excluded?: true
}

export interface CheckFindingItem {
  description: string
  /** In millimetres. */
  pos?: { x: number; y: number }
}

export interface CheckFindingFilter {
  query?: string
  /** A report, or "all". */
  source?: string
  /** A severity, or "all". */
  severity?: string
}

/** All findings of a report in KiCad's form, in its order. What can't be read is shown as it stands there. */
export function normalizeReport(report: unknown, source: string): CheckFinding[] {
  if (Array.isArray(report)) return findings(report, source)
  const { violations, unconnected, unconnected_items, schematicParity, schematic_parity, sheets } = record(report) ?? {}
  return [
    ...findings(firstList(violations), source),
    ...findings(firstList(unconnected, unconnected_items), source).map((finding) =>
      finding.type === 'unknown' ? { ...finding, type: 'unconnected' } : finding,
    ),
    ...findings(firstList(schematicParity, schematic_parity), source),
    ...firstList(sheets).flatMap((sheet) => normalizeReport(sheet, source)),
  ]
}

/** Several screens read the same report, which can hold thousands of findings: each question is answered once. */
function oncePerReport<Answer>(answer: (report: unknown) => Answer): (report: unknown) => Answer {
  const answers = new WeakMap<object, Answer>()
  return (report) => {
    if (typeof report !== 'object' || report === null) return answer(report)
    const known = answers.get(report) ?? answer(report)
    answers.set(report, known)
    return known
  }
}

export const drcFindings = oncePerReport((report) => normalizeReport(report, 'drc'))
export const ercFindings = oncePerReport((report) => normalizeReport(report, 'erc'))

/** Tells reports apart by all they hold, but for the white space between it. */
export const reportFingerprint = oncePerReport((report) => JSON.stringify(report) ?? '')

const firstList = (...values: unknown[]): unknown[] => values.find(Array.isArray) ?? []

const findings = (entries: unknown[], source: string): CheckFinding[] =>
  entries.flatMap((entry) => normalizeViolation(entry, source) ?? [])

export function normalizeViolation(entry: unknown, source: string): CheckFinding | null {
  const violation = record(entry)
  if (!violation) return null
  const { rule, type, severity, description, items, excluded } = violation
  return {
    source,
    type: firstText(rule, type) ?? 'unknown',
    severity: firstText(severity) ?? 'error',
    description: firstText(description) ?? JSON.stringify(violation),
    items: firstList(items).map(normalizeItem),
    ...(excluded === true && { excluded }),
  }
}

export function normalizeItem(value: unknown): CheckFindingItem {
  const item = record(value)
  if (!item) return { description: String(value) }
  const { x, y } = record(item.pos) ?? {}
  return {
    description: firstText(item.description) ?? JSON.stringify(item),
    ...(typeof x === 'number' && typeof y === 'number' && { pos: { x, y } }),
  }
}

const firstText = (...values: unknown[]) => values.find((value) => typeof value === 'string')

/** The gravest first; any other comes after them. */
const GRAVE = ['error', 'warning']

/** What is searched in: put together once, for the search runs through thousands of findings at each key. */
const searchTexts = new WeakMap<CheckFinding, string>()

function searchText(finding: CheckFinding): string {
  let text = searchTexts.get(finding)
  if (text === undefined) {
    const { source, type, severity, description, items } = finding
    text = [source, type, severity, description, ...items.map((item) => item.description)].join(' ').toLowerCase()
    searchTexts.set(finding, text)
  }
  return text
}

/** The findings that hold every word of the query, the gravest first, each with its place in the given list. */
export function filterCheckFindings(
  list: readonly CheckFinding[],
  { query = '', source, severity }: CheckFindingFilter = {},
): { finding: CheckFinding; index: number }[] {
  const terms = query.toLowerCase().split(/\s+/).filter(Boolean)
  const isMeant = (wanted: string | undefined, own: string) => !wanted || wanted === 'all' || wanted === own
  const wantedSeverity = severity?.toLowerCase()
  const others: { finding: CheckFinding; index: number }[] = []
  const grave = GRAVE.map((): typeof others => [])
  for (const [index, finding] of list.entries()) {
    const ownSeverity = finding.severity.toLowerCase()
    if (!isMeant(source, finding.source) || !isMeant(wantedSeverity, ownSeverity)) continue
    if (terms.length > 0 && !terms.every((term) => searchText(finding).includes(term))) continue
    const rank = grave[GRAVE.indexOf(ownSeverity)] ?? others
    rank.push({ finding, index })
  }
  return [...grave.flat(), ...others]
}
