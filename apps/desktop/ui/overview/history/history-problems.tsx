import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'

/** What of the history is damaged. The rest can be compared as ever. */
export function HistoryProblems({ problems = [] }: { problems?: string[] | undefined }) {
  if (problems.length === 0) return null
  const count = problems.length === 1 ? 'One revision' : `${problems.length} revisions`
  return (
    <details className="flex-none">
      <DisclosureSummary variant="compact" icon="warning" label={`${count} can’t be read and will be left as is`} />
      <ul className="mt-1 list-disc pl-8 text-sm text-muted select-text">
        {problems.map((problem) => (
          <li key={problem}>{problem}</li>
        ))}
      </ul>
    </details>
  )
}
