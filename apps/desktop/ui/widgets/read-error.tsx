import type { UseQueryResult } from '@tanstack/react-query'
import { knownReason } from '../../data/connection/http-error.ts'
import { LoadError } from '../kit/feedback/load-error.tsx'

interface Props {
  title: string
  /** What has failed. */
  query: Pick<UseQueryResult, 'error' | 'refetch'>
}

/** Stands in the place of what couldn't be read, says why as far as that is known, and tries again. */
export const ReadError = ({ title, query }: Props) => (
  <LoadError title={title} reason={knownReason(query.error)} onRetry={() => void query.refetch()} />
)
