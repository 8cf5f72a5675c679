import { keepPreviousData, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { projectKey, projectsKey, refresh, writeAnswer } from '../connection/query-keys.ts'

/** What makes a project, or more of one. A project that was made is on the list by then. */
export function useProjectMaker() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(() => {
    async function listed<Made>(making: Promise<Made>): Promise<Made> {
      const made = await making
      await cache.invalidateQueries({ queryKey: projectsKey }) // never fails: the user would make the project once more
      return made
    }
    return {
      create: (name: string, folder?: string | null) => listed(client.createProject(name, folder)),
      importRepository: (...repository: Parameters<CoreClient['importGitHub']>) =>
        listed(client.importGitHub(...repository)),
      openFolder: (path: string) => listed(client.openFolder(path)),
      adoptBoard: (projectId: string, path: string) => listed(client.adoptImportedBoard(projectId, path)),
      promoteIdea: async (projectId: string, name: string, folder: string | null) => {
        writeAnswer(cache, projectKey(projectId), await client.promoteIdeaDraft(projectId, name, folder))
        refresh(cache, projectsKey)
      },
    }
  }, [client, cache])
}

/** Has the project work on another of its boards. */
export function useAdoptBoard() {
  const { adoptBoard } = useProjectMaker()
  return useMutation({
    mutationFn: ({ projectId, path }: { projectId: string; path: string }) => adoptBoard(projectId, path),
  })
}

/** The folder that an import would create, looked up anew whenever it is asked for. */
export function useImportDestination(name: string, folder: string | null) {
  const client = useCoreClient()
  return useQuery({
    queryKey: ['github-import-destination', client.baseUrl, name, folder],
    queryFn: name ? () => client.importGitHubDestination(name, folder) : skipToken,
    networkMode: 'always', // without a network the user learns so, and doesn't wait
    retry: false,
    placeholderData: keepPreviousData, // a path that comes and goes with every letter can't be read
    staleTime: 0,
    gcTime: 0,
  })
}
