import { counted } from '@orvenix/common/counted'
import type { CheckSummary } from '@orvenix/model/check-reports'
import * as z from 'zod'
import type { ReadableProject } from '../../projects/project.ts'

/** An agent mends some, and then checks again. */
const MOST_ERRORS = 20
const MOST_KINDS = 12

const Finding = z.object({
  type: z.string(),
  severity: z.string(),
  description: z.string(),
  excluded: z.boolean().optional(),
  items: z.array(z.object({ description: z.string(), pos: z.object({ x: z.number(), y: z.number() }) })).default([]),
})
type Finding = z.infer<typeof Finding>
const Findings = z.array(Finding).default([])
const Report = z.object({
  violations: Findings,
  unconnected_items: Findings,
  schematic_parity: Findings,
  sheets: z.array(z.object({ path: z.string(), violations: Findings })).default([]),
})

function findingsOf(written: unknown) {
  const report = Report.parse(written)
  const ofBoard = [...report.violations, ...report.unconnected_items, ...report.schematic_parity]
  const ofSheets = report.sheets.flatMap((sheet) =>
    sheet.violations.map((finding) => ({ ...finding, sheet: report.sheets.length > 1 ? sheet.path : '' })),
  )
  return [...ofBoard.map((finding) => ({ ...finding, sheet: undefined })), ...ofSheets].filter(
    ({ excluded }) => !excluded,
  )
}

/** An error as the next check tells it again: by what it is about, not by lengths and places. */
const keyOf = ({ type, items }: Finding): string =>
  [type, ...items.map(({ description }) => description.replace(/, length .*/, '')).toSorted()].join(' | ')

const errorsIn = (report: unknown) =>
  findingsOf(report).flatMap((one) => (one.severity === 'error' ? [keyOf(one)] : []))

/** The errors of a report that one before it didn't have, or not so often. That one may be of another program. */
export function newErrors(before: unknown, now: unknown): string[] | undefined {
  if (!Report.safeParse(before).success) return undefined
  const known = errorsIn(before)
  return errorsIn(now).filter((key) => {
    const at = known.indexOf(key)
    if (at >= 0) known.splice(at, 1)
    return at < 0
  })
}

/** What a check has found: a line for each error, and for each kind of warnings their number and the first of them. */
export async function checkLines(
  { counts: { errors, warnings }, path, engine, note, newErrors: fresh }: CheckSummary,
  project: ReadableProject,
): Promise<string> {
  const all = findingsOf(JSON.parse((await project.read(path)).toString()))
  const wrong = all.filter(({ severity }) => severity === 'error')
  const isNew = (finding: Finding) => fresh?.includes(keyOf(finding)) ?? false
  // A finished board may have had a hundred errors before.
  const shown = [...ofAllKinds(wrong.filter(isNew), MOST_ERRORS), ...ofAllKinds(wrong, MOST_ERRORS)]
    .filter((finding, index, some) => some.indexOf(finding) === index)
    .slice(0, MOST_ERRORS)
  const rest = byKind(wrong.filter((finding) => !shown.includes(finding)))
  const kinds = [...byKind(all.filter(({ severity }) => severity !== 'error'))]
  return [
    `${counted(errors, 'error')}, ${counted(warnings, 'warning')}, found by ${engine === 'built-in' ? 'the built-in check' : engine}.`,
    note,
    fresh && errors > 0 && `New since the last check: ${fresh.length || 'none'}.`,
    ...shown.map((finding) => `${isNew(finding) ? 'NEW ' : ''}${finding.type}: ${wordsOf(finding)}`),
    rest.size > 0 && `And more errors: ${[...rest].map(([kind, found]) => `${found.length} ${kind}`).join(', ')}.`,
    kinds.length > 0 && 'Warnings:',
    ...kinds
      .slice(0, MOST_KINDS)
      .map(([kind, found]) => `${found.length} ${kind}${found.length > 1 ? ', such as' : ':'} ${wordsOf(found[0]!)}`),
    kinds.length > MOST_KINDS && `${kinds.length - MOST_KINDS} more kinds`,
    (rest.size > 0 || kinds.some(([, found]) => found.length > 1)) && `All of them: ${path}`,
  ]
    .filter((line) => typeof line === 'string')
    .join('\n')
}

/** On a sheet, its name says more than the place. */
function wordsOf({ description, items, sheet }: Finding & { sheet: string | undefined }): string {
  const things = items.map(({ description: thing, pos: { x, y } }) =>
    sheet === undefined ? `${thing} (${x.toFixed(2)}, ${y.toFixed(2)})` : thing,
  )
  const about = description.replace(/\s*\(rule .*?\)$/, '')
  return [sheet && `on ${sheet}`, about, things.join(' ↔ ')].filter(Boolean).join(' · ')
}

/** Some of many findings: each kind has its turn, so that a single short isn't lost among a hundred narrow gaps. */
function ofAllKinds<Of extends Finding>(findings: Of[], most: number): Of[] {
  const turns = [...byKind(findings).values()].flatMap((found) => found.map((finding, turn) => ({ finding, turn })))
  const chosen = new Set(
    turns
      .toSorted((a, b) => a.turn - b.turn)
      .slice(0, most)
      .map(({ finding }) => finding),
  )
  return findings.filter((finding) => chosen.has(finding))
}

function byKind<Of extends Finding>(findings: Of[]): Map<string, Of[]> {
  const kinds = new Map<string, Of[]>()
  for (const finding of findings) kinds.set(finding.type, [...(kinds.get(finding.type) ?? []), finding])
  return new Map([...kinds].toSorted(([, a], [, b]) => b.length - a.length))
}
