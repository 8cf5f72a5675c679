import { round } from '@orvenix/common/kicad/tree'
import { record } from '@orvenix/common/record'

/** What a check has found, in the form of KiCad's own reports. These know other rules than ours. */
export interface Finding<Rule extends string = string> {
  type: Rule
  severity: 'error' | 'warning'
  description: string
  items: FindingItem[]
  /** The designer has looked at it and accepts it. */
  excluded?: boolean
}

export interface FindingItem {
  description: string
  /** In millimetres. */
  pos: { x: number; y: number }
  uuid?: string
}

/** What a check measured against what it asks for, in millimetres. */
export const inWords = (required: number, gap: number): string =>
  `required ${round(required)} mm; actual ${round(gap, 3)} mm`

/** Those that the designer hasn't accepted. */
export const openFindings = (findings: Finding[]): Finding[] => findings.filter(({ excluded }) => !excluded)

export function countFindings(findings: Finding[]): { errors: number; warnings: number } {
  const open = openFindings(findings)
  const errors = open.filter(({ severity }) => severity === 'error').length
  return { errors, warnings: open.length - errors }
}

/** What KiCad leaves out unless the project file wants to have it. */
const ASKED_FOR = ['footprint_type_mismatch']

/**
 * The findings as the project file wants to have them: it can raise, lower or silence each type, and names those that the
 * designer accepts.
 */
export function chosenSeverities(projectFile: unknown, check: 'drc' | 'erc'): (findings: Finding[]) => Finding[] {
  const project = record(projectFile)
  const settings = check === 'erc' ? record(project?.erc) : record(record(project?.board)?.design_settings)
  const severities = record(settings?.rule_severities)
  const isExcluded = exclusions(settings?.[`${check}_exclusions`])
  return (findings) =>
    findings.flatMap((finding) => {
      const chosen = severities?.[finding.type] ?? (ASKED_FOR.includes(finding.type) ? 'ignore' : undefined)
      if (chosen === 'ignore') return []
      return [
        {
          ...finding,
          // Which pins go together has errors and warnings of its own.
          ...((chosen === 'error' || chosen === 'warning') && finding.type !== 'pin_to_pin' && { severity: chosen }),
          ...(isExcluded(finding) && { excluded: true }),
        },
      ]
    })
}

/** KiCad writes down type, place and the ids of what is concerned, and since version 8 a comment beside them. */
function exclusions(listed: unknown): (finding: Finding) => boolean {
  const known = new Map<string, string[][]>()
  for (const entry of Array.isArray(listed) ? listed : []) {
    const [type = '', , , ...ids] = String([entry].flat()[0]).split('|')
    known.set(type, [...(known.get(type) ?? []), ids])
  }
  return ({ type, items }) => {
    const concerned = items.flatMap(({ uuid }) => uuid ?? [])
    return concerned.length > 0 && (known.get(type) ?? []).some((ids) => concerned.every((id) => ids.includes(id)))
  }
}
