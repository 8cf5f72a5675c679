import type { Query, QueryClient } from '@tanstack/react-query'
import type { CoreClient } from './client.ts'
import { NoAnswerError } from './http-error.ts'

const PAUSE_MS = 2000

const hadNoAnswer = ({ state }: Query) => state.status === 'error' && state.error instanceof NoAnswerError

/**
 * Asks again what had no answer, as soon as the core service gives any. The event stream doesn't always tell: after a moment
 * without network it may live on, and the screens would keep their errors. Returns how to end it.
 */
export function askAgainWhenRegained(cache: QueryClient, client: Pick<CoreClient, 'health'>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const look = async () => {
    const answers = await client.health().then(
      () => true,
      () => false,
    )
    if (timer === undefined) return // it has ended meanwhile
    timer = answers ? undefined : lookLater()
    if (answers) void cache.invalidateQueries({ predicate: hadNoAnswer })
  }
  const lookLater = () => setTimeout(() => void look(), PAUSE_MS)
  const unsubscribe = cache.getQueryCache().subscribe((event) => {
    if (event.type === 'updated' && event.action.type === 'error' && hadNoAnswer(event.query)) {
      timer ??= lookLater()
    }
  })
  return () => {
    unsubscribe()
    clearTimeout(timer)
    timer = undefined
  }
}
