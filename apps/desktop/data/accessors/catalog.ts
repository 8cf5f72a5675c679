import type { ProjectSummary } from '@orvenix/model/projects'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectKey, projectsKey, refresh, refreshProjectData, writeAnswer } from '../connection/query-keys.ts'

const catalogKey = ['opensource'] as const

/** The projects of the open-hardware catalog that match. */
export function useOpenCatalog(q = '') {
  const client = useCoreClient()
  return useQuery({
    queryKey: [...catalogKey, q],
    queryFn: () => client.listOpenSource(q),
    staleTime: 60_000,
  })
}

/** One of them. Its id is "owner/slug". */
export function useOpenSourceProject(id: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: [...catalogKey, 'project', id],
    queryFn: id ? () => client.getOpenSource(id) : skipToken,
  })
}

/** Gives the function that tells the address of an entry's picture, which is empty for none. */
export const useOpenSourcePreview = () => useCoreClient().openSourcePreviewUrl

/** Copies a project of the catalog into one of the user's own, which can be opened at once. */
export function useRemixOpenSource() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (id: string) => client.remixOpenSource(id),
    onSuccess: ({ project }) => {
      const listed = cache.getQueryData<ProjectSummary[]>(projectsKey) ?? []
      if (!listed.some(({ id }) => id === project.id)) writeAnswer(cache, projectsKey, [project, ...listed])
      writeAnswer(cache, projectKey(project.id), project)
      refresh(cache, projectsKey)
      refreshProjectData(cache, project.id, 'project', 'file')
    },
  })
}
