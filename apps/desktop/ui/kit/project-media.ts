import { useRef, useState } from 'react'
import { type Id } from '../../core/query-keys.ts'
import { useProjectBlobUrl } from '../../core/project-blobs.ts'
import { focusIfLost } from './focus.ts'

/** A file of a project on its way to the screen: whether it could be read, whether it could be shown, and trying again. */
export function useProjectMedia(projectId: Id, path: string) {
  const { data, url, scope, isLoading, isFetching, isError, refetch } = useProjectBlobUrl(projectId, path)
  const [retriedScope, setRetriedScope] = useState<string | null>(null)
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  const retryButton = useRef<HTMLButtonElement>(null)
  const userRetried = useRef(false)

  return {
    url,
    /** The bytes are on their way, or are there but can't be shown yet. */
    loading: isLoading || (data !== undefined && data !== null && !url),
    fetching: isFetching,
    unreadable: isError,
    missing: data === null,
    undisplayable: url !== undefined && failedUrl === url,
    retrying: retriedScope === scope,
    /** For the button that retries: it gets the focus back when the retry has failed. */
    retryButton,
    retry: async () => {
      userRetried.current = true
      setRetriedScope(scope)
      await refetch()
      // Unchanged bytes come back under the same address: they are worth another try.
      setFailedUrl((failed) => (failed === url ? null : failed))
      setRetriedScope((retried) => (retried === scope ? null : retried))
      focusIfLost(() => retryButton.current)
    },
    onDisplayed: () => {
      userRetried.current = false
    },
    onUndisplayable: () => {
      setFailedUrl(url ?? null)
      if (userRetried.current) focusIfLost(() => retryButton.current)
      userRetried.current = false
    },
  }
}
