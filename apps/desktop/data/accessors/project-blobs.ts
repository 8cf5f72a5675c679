import { type Query, type QueryClient, skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useLayoutEffect, useState } from 'react'
import { sha256Blob } from '../inspections/digests.ts'
import { existing } from '../connection/http-error.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey, projectKey } from '../connection/query-keys.ts'

export const projectBlobQueryKey = (baseUrl: string, projectId: Id, path: Id) =>
  projectDataKey('file', projectId, path, 'blob', baseUrl)

/** The earlier blob when nothing has changed, so that whoever shows it needn't load it again. */
export async function reuseUnchangedProjectBlob(
  previous: Blob | null | undefined,
  fresh: Blob | null,
): Promise<Blob | null> {
  if (!previous || !fresh || previous.type !== fresh.type || previous.size !== fresh.size) return fresh
  const [before, now] = await Promise.all([sha256Blob(previous), sha256Blob(fresh)])
  return before === now ? previous : fresh
}

/** The bytes of a project's file; null when there is no such file. */
export function useProjectBlob(projectId: Id, path: Id) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const queryKey = projectBlobQueryKey(client.baseUrl, projectId, path)
  return useQuery({
    queryKey,
    queryFn:
      projectId && path
        ? async ({ signal }) => {
            const previous = cache.getQueryData<Blob | null>(queryKey)
            const fresh = await existing(client.readFileBlob(projectId, path, { expected: false, signal }))
            return reuseUnchangedProjectBlob(previous, fresh)
          }
        : skipToken,
  })
}

/**
 * The same with an address under which the page can show the bytes. `scope` names the file, its project and its core
 * service.
 */
export function useProjectBlobUrl(projectId: Id, path: Id) {
  const { baseUrl } = useCoreClient()
  const query = useProjectBlob(projectId, path)
  const scope = JSON.stringify(projectBlobQueryKey(baseUrl, projectId, path))
  return { ...query, scope, url: useObjectUrl(query.data, scope) }
}

/** An address for the blob, as long as it is shown; undefined until there is one for exactly this blob and scope. */
export function useObjectUrl(blob: Blob | null | undefined, scope?: string): string | undefined {
  const [made, setMade] = useState<{ blob: Blob; scope: string | undefined; url: string }>()
  useLayoutEffect(() => {
    if (!blob) return undefined
    const url = URL.createObjectURL(blob)
    // oxlint-disable-next-line react/set-state-in-effect -- before the browser paints: a cached picture appears at once
    setMade({ blob, scope, url })
    return () => URL.revokeObjectURL(url)
  }, [blob, scope])
  return made && made.blob === blob && made.scope === scope ? made.url : undefined
}

/** Reads the project's pictures and videos on show again. It fails when one of them does. */
export function refreshProjectPreviews(cache: QueryClient, baseUrl: string, projectId: string): Promise<void> {
  const isOne = ({ queryKey: [, , , form, endpoint] }: Query) => form === 'blob' && endpoint === baseUrl
  const filters = { queryKey: projectDataKey('file', projectId), type: 'active', predicate: isOne } as const
  return cache.refetchQueries(filters, { throwOnError: true })
}

/** The same with the list of the project's files. */
export function useRefreshOutputs() {
  const { baseUrl } = useCoreClient()
  const cache = useQueryClient()
  return async (projectId: string): Promise<void> => {
    await Promise.all([
      cache.refetchQueries({ queryKey: projectKey(projectId), exact: true }, { throwOnError: true }),
      refreshProjectPreviews(cache, baseUrl, projectId),
    ])
  }
}
