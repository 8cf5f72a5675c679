import type { EnclosureFitIssue, EnclosureFitReport } from '@orvenix/model/enclosure-fit'

/** What issues are about, in the order in which they are reviewed. */
export const topics = {
  secure: { title: 'Secure the boards', detail: 'Check that screws or holders keep each board in place.' },
  plugs: { title: 'Check plug space', detail: 'Make sure plugs and cables can reach the ports.' },
  models: {
    title: 'Check missing shapes',
    detail: 'Some parts could not be checked in 3D. Add their models or check their size.',
  },
  fit: { title: 'Check room inside', detail: 'Make sure boards and parts have space around them.' },
  other: { title: 'Other checks', detail: 'Review these findings before printing.' },
  method: { title: 'How the checks work', detail: 'What was checked, and what the preview cannot confirm.' },
}
export type ReviewTopic = keyof typeof topics

/** The first that matches counts. */
const TOPICS: [codes: RegExp, topic: ReviewTopic][] = [
  [/^(coverage|import-coverage|shell-coverage|detailed-coverage|detailed-layers|assembly-sampled)$/, 'method'],
  [/^(mount|screw|holder|closure)-/, 'secure'],
  [/^((port|plug|cable|connector|opening)-|hardware-access)/, 'plugs'],
  [/^(detailed-(missing|open|unavailable)|assembly-unavailable)$/, 'models'],
  [/^((board|shell|native|detailed|assembly)-|outside-space|obstacle|dimensions|fit-allowance)/, 'fit'],
]

export const topicFor = (code: string): ReviewTopic => TOPICS.find(([codes]) => codes.test(code))?.[1] ?? 'other'

export interface ReviewGroup {
  id: ReviewTopic
  title: string
  detail: string
  issues: EnclosureFitIssue[]
}

/** All issues but those that block, by what they are about. */
export function enclosureReviewGroups(issues: readonly EnclosureFitIssue[]): ReviewGroup[] {
  const groups = (Object.keys(topics) as ReviewTopic[]).map((id) => ({
    id,
    ...topics[id],
    issues: issues.filter(({ severity, code }) => severity !== 'error' && topicFor(code) === id),
  }))
  return groups.filter((group) => group.issues.length > 0)
}

/** Issues of one kind: a card of the fit review. */
export interface ProblemGroup {
  key: string
  issues: [EnclosureFitIssue, ...EnclosureFitIssue[]]
}

/** Those that block first. Apart from them stand the issues that only tell how the checks work. */
export function fitProblemGroups(issues: readonly EnclosureFitIssue[]): {
  problems: ProblemGroup[]
  methodIssues: EnclosureFitIssue[]
} {
  const methodIssues = enclosureReviewGroups(issues).find(({ id }) => id === 'method')?.issues ?? []
  const groups = new Map<string, ProblemGroup>()
  for (const issue of issues) {
    if (methodIssues.includes(issue)) continue
    const { severity, code } = issue
    const key = `${severity}:${code}`
    const group = groups.get(key)
    if (group) group.issues.push(issue)
    else groups.set(key, { key, issues: [issue] })
  }
  const blocks = ({ issues: [first] }: ProblemGroup) => Number(first.severity === 'error')
  return { problems: [...groups.values()].toSorted((a, b) => blocks(b) - blocks(a)), methodIssues }
}

/** The case can't be built, and no issue says why. */
export const isUnexplained = ({ status, issues }: EnclosureFitReport): boolean =>
  status === 'blocked' && !issues.some(({ severity }) => severity === 'error')

/** How many cards the fit review shows. */
export function fitProblemCount(report: EnclosureFitReport): number {
  const { issues } = report
  if (issues.some(({ code }) => code === 'verification-pending')) return 0
  return fitProblemGroups(issues).problems.length + 1 + Number(isUnexplained(report))
}

/** The board that an issue's message is about. */
export const fitIssueBoardPath = (message: string, paths: readonly string[]): string | null =>
  paths.find((path) => message.startsWith(`${path}: `) || message.startsWith(`${path} and `)) ?? null
