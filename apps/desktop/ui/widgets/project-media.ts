import { useEffect, useRef, useState } from 'react'
import { useProjectBlobUrl } from '../../data/accessors/project-blobs.ts'
import type { Id } from '../../data/connection/query-keys.ts'
import { focusIfLost } from '../kit/focus/focus.ts'

/** A file of a project on its way to the screen: whether it could be read, whether it could be shown, and trying again. */
export function useProjectMedia(projectId: Id, path: string) {
  const { data, url, scope, isLoading, isFetching, isError, refetch } = useProjectBlobUrl(projectId, path)
  const [retriedScope, setRetriedScope] = useState<string | null>(null)
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  const retryButton = useRef<HTMLButtonElement>(null)
  const userRetried = useRef(false)

  const retrying = retriedScope === scope
  const missing = data === null
  const undisplayable = url !== undefined && failedUrl === url
  const failedAgain = !retrying && (isError || missing || undisplayable)
  useEffect(() => {
    // The button was away while the file was tried again, and its focus with it.
    if (!failedAgain || !userRetried.current) return undefined
    userRetried.current = false
    return focusIfLost(() => retryButton.current)
  }, [failedAgain])

  return {
    url,
    text: async () => (data ? data.text() : null),
    /** The bytes are on their way, or are there but can't be shown yet. */
    loading: isLoading || (data !== undefined && !missing && !url),
    fetching: isFetching,
    unreadable: isError,
    missing,
    undisplayable,
    retrying,
    /** For the button that retries. */
    retryButton,
    retry: async () => {
      userRetried.current = true
      setRetriedScope(scope)
      await refetch()
      // Unchanged bytes come back under the same address: they are worth another try.
      setFailedUrl((failed) => (failed === url ? null : failed))
      setRetriedScope((retried) => (retried === scope ? null : retried))
    },
    onDisplayed: () => {
      userRetried.current = false
    },
    onUndisplayable: () => setFailedUrl(url ?? null),
  }
}
