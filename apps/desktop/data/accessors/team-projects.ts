import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { refreshEverything } from '../connection/query-keys.ts'
import { useAccountKey, useCloudAccount } from './account-scope.ts'

const POLL_MS = 5000 // others publish and invite meanwhile

/** The projects that are shared with the signed-in account. */
export function useTeamProjects() {
  const client = useCoreClient()
  const account = useCloudAccount()
  return useQuery({
    queryKey: useAccountKey('team-projects', client.baseUrl),
    queryFn: account ? async () => (await client.listTeamProjects()).projects : skipToken,
    refetchInterval: POLL_MS,
    retry: false,
  })
}

export function useTeamBoards(projectId: string | undefined) {
  const client = useCoreClient()
  const account = useCloudAccount()
  return useQuery({
    queryKey: useAccountKey('team-boards', client.baseUrl, projectId),
    queryFn: account && projectId ? async () => (await client.listTeamBoards(projectId)).boards : skipToken,
    refetchInterval: POLL_MS,
  })
}

/** Takes a shared board as a project of its own, which every list shows by then. */
export function useImportTeamBoard() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return async (projectId: string, boardId: string) => {
    const copy = await client.importTeamBoard(projectId, boardId)
    await refreshEverything(cache)
    return copy
  }
}
