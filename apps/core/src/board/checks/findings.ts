import { record } from '@orvenix/common/record'

/** What a check has found, in the form of KiCad's own reports. */
export interface Finding {
  type: string
  severity: 'error' | 'warning'
  description: string
  items: FindingItem[]
}

export interface FindingItem {
  description: string
  /** In millimetres. */
  pos: { x: number; y: number }
  uuid?: string
}

export function countFindings(findings: Finding[]): { errors: number; warnings: number } {
  const errors = findings.filter(({ severity }) => severity === 'error').length
  return { errors, warnings: findings.length - errors }
}

/** How grave the designer takes each type of finding: a project file can raise, lower or silence it. */
export function chosenSeverities(projectFile: unknown, check: 'drc' | 'erc'): (findings: Finding[]) => Finding[] {
  const project = record(projectFile)
  const settings = check === 'erc' ? record(project?.erc) : record(record(project?.board)?.design_settings)
  const severities = record(settings?.rule_severities)
  return (findings) =>
    findings.flatMap((finding) => {
      const chosen = severities?.[finding.type]
      if (chosen === 'ignore') return []
      return [chosen === 'error' || chosen === 'warning' ? { ...finding, severity: chosen } : finding]
    })
}
