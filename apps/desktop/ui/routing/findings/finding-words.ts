import { counted } from '@orvenix/common/counted'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'
import type { BadgeTone } from '../../kit/marks.tsx'

export const ALL = 'all'

/** What to look for among the findings. A severity is in lower case. */
export interface FindingSearch {
  query: string
  severity: string
}

export const NO_SEARCH: FindingSearch = { query: '', severity: ALL }

const SEVERITY_NAMES = new Map([
  ['error', 'Errors'],
  ['warning', 'Warnings'],
])

/** The severities that occur, however they are written, each with its number of findings. */
export function severityOptions(findings: readonly CheckFinding[]): { value: string; label: string }[] {
  const counts = new Map<string, number>()
  for (const { severity } of findings) {
    const value = severity.toLowerCase()
    if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  }
  return [...counts]
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .map(([value, count]) => ({ value, label: `${SEVERITY_NAMES.get(value) ?? value} · ${count}` }))
}

/** How many pass the search, and how grave all of them are. Those that the designer has excluded stay among them. */
export function findingCounts(findings: readonly CheckFinding[], passing: number): string {
  const numberOf = (severity: string) =>
    counted(findings.filter((finding) => finding.severity.toLowerCase() === severity).length, severity)
  const words = [`${passing} of ${findings.length} saved findings`, numberOf('error'), numberOf('warning')]
  return [...words, ...excludedCount(findings)].join(' · ')
}

/** Says nothing where there are none. */
export function excludedCount(findings: readonly CheckFinding[]): string[] {
  const number = findings.filter(({ excluded }) => excluded).length
  return number === 0 ? [] : [`${number} of them excluded`]
}

/** Only severities as KiCad writes them are known to be as grave as they sound. */
export const severityTone = ({ severity }: CheckFinding): BadgeTone =>
  severity === 'error' ? 'danger' : severity === 'warning' ? 'warning' : 'neutral'

/** On the board, in millimetres. */
export const placeText = (pos: { x: number; y: number } | undefined): string =>
  pos ? `X ${pos.x.toFixed(3)} · Y ${pos.y.toFixed(3)} mm` : 'No position recorded'

/** The part that an item belongs to, such as R5 of "Pad 1 [GND] of R5 on F.Cu" or "Symbol R5 pin 1". */
export const partOfItem = (description: string): string | undefined =>
  /(?:^Symbol|^Footprint| of) ([A-Za-z]+\d+)(?= |$)/.exec(description.replaceAll(/\[[^\]]*\]/g, ''))?.[1]
