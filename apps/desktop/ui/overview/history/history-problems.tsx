import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'

interface Props {
  problems: readonly string[] | undefined
  /** Whether the board as it is now is among them. */
  withCurrent: boolean
}

/** What of the history is damaged. The rest can be compared as ever. */
export function HistoryProblems({ problems = [], withCurrent }: Props) {
  if (problems.length === 0) return null
  const count = problems.length === 1 ? 'One revision' : `${problems.length} revisions`
  const label = withCurrent ? 'The board can’t be read as it is now' : `${count} can’t be read and will be left as is`
  return (
    <details className="flex-none" open={withCurrent}>
      <DisclosureSummary variant="compact" icon="warning" label={label} />
      <ul className="mt-1 list-disc pl-8 text-sm text-muted select-text">
        {problems.map((problem) => (
          <li key={problem}>{problem}</li>
        ))}
      </ul>
    </details>
  )
}
