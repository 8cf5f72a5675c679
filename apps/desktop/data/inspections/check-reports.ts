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

const RANKS: Record<string, number> = { error: 0, warning: 1 }
const rank = ({ severity }: CheckFinding) => RANKS[severity.toLowerCase()] ?? 2

/** The findings that hold every word of the query, the gravest first, each with its place in the given list. */
export function filterCheckFindings(
  list: readonly CheckFinding[],
  { query = '', source, severity }: CheckFindingFilter = {},
): { finding: CheckFinding; index: number }[] {
  const terms = query.toLowerCase().split(/\s+/).filter(Boolean)
  const holdsTerms = ({ items, ...finding }: CheckFinding) => {
    const texts = [finding.source, finding.type, finding.severity, finding.description]
    const text = [...texts, ...items.map((item) => item.description)].join(' ').toLowerCase()
    return terms.every((term) => text.includes(term))
  }
  return list
    .map((finding, index) => ({ finding, index }))
    .filter(
      ({ finding }) =>
        (!source || source === 'all' || finding.source === source) &&
        (!severity || severity === 'all' || finding.severity.toLowerCase() === severity.toLowerCase()) &&
        (terms.length === 0 || holdsTerms(finding)),
    )
    .toSorted((a, b) => rank(a.finding) - rank(b.finding))
}
