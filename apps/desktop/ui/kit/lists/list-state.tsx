import type { ReactNode } from 'react'
import { LoadError } from '../feedback/load-error.tsx'
import { Spinner } from '../marks.tsx'

export interface ListState {
  /** What is said while the first rows load, such as "Reading parts…". */
  loading?: string | false | undefined
  /** Why there are no rows. */
  failed?: { title: string; onRetry: () => void } | false | undefined
  /** What will be here, usually an `EmptyState`. */
  empty?: ReactNode
}

/** What stands in a list, tree or table that has no rows. */
export function NoRows({ loading, failed, empty }: ListState) {
  if (failed) return <LoadError {...failed} />
  if (!loading) return empty
  return (
    <p role="status" className="zq-late flex items-center justify-center gap-2 p-6 text-muted">
      <Spinner aria-hidden />
      {loading}
    </p>
  )
}
