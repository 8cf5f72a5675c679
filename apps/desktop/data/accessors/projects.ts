import { messageOf } from '@orvenix/common/message-of'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { ProjectDetail } from '@orvenix/model/projects'
import { hashKey, skipToken, useMutation, useQuery, useQueryClient, type UseQueryResult } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useMemo } from 'react'
import { existing } from '../connection/http-error.ts'
import { useCoreClient } from '../connection/provider.tsx'
import {
  boardSourcesKey,
  type Id,
  projectDataKey,
  projectKey,
  projectsKey,
  projectTextKey,
  threadsKey,
  refresh,
} from '../connection/query-keys.ts'

export function useProjects() {
  const client = useCoreClient()
  return useQuery({ queryKey: projectsKey, queryFn: () => client.listProjects() })
}

/** The project with its files, or what `select` takes of it: then whoever shows that isn't drawn again for other changes. */
export function useProject<T>(projectId: Id, select: (project: ProjectDetail) => T): UseQueryResult<T>
export function useProject(projectId: Id): UseQueryResult<ProjectDetail>
export function useProject(projectId: Id, select?: (project: ProjectDetail) => unknown) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectKey(projectId),
    queryFn: projectId ? () => client.getProject(projectId) : skipToken,
    ...(select && { select }),
  })
}

/** What a share of the project would show now. */
export function useProjectStatus(projectId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('project-status', projectId, client.baseUrl),
    queryFn: projectId ? () => client.getProjectStatus(projectId) : skipToken,
    retry: false,
    refetchOnWindowFocus: true,
  })
}

export function useBoardChecks(projectId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('board-checks', projectId, client.baseUrl),
    queryFn: projectId ? () => client.getBoardChecks(projectId) : skipToken,
    retry: false,
    refetchOnWindowFocus: true,
  })
}

/** The boards of the project, and where their files lie, or what `select` takes of that. */
export function useBoardSources<T>(projectId: Id, select: (boards: ProjectBoardSources) => T): UseQueryResult<T>
export function useBoardSources(projectId: Id): UseQueryResult<ProjectBoardSources>
export function useBoardSources(projectId: Id, select?: (boards: ProjectBoardSources) => unknown) {
  const client = useCoreClient()
  return useQuery({
    queryKey: boardSourcesKey(projectId),
    queryFn: projectId ? () => client.inspectBoardSources(projectId) : skipToken,
    ...(select && { select }),
  })
}

/** Hears of each change of the boards before any screen shows it. */
export function useBoardSourcesChange(
  projectId: Id,
  listener: (now: ProjectBoardSources, before: ProjectBoardSources) => void,
): void {
  const cache = useQueryClient()
  const onChange = useEffectEvent(listener)
  useEffect(() => {
    const key = boardSourcesKey(projectId)
    const wanted = hashKey(key)
    let known = cache.getQueryData<ProjectBoardSources>(key)
    return cache.getQueryCache().subscribe(({ query }) => {
      const now = query.state.data as ProjectBoardSources | undefined
      if (query.queryHash !== wanted || now === known) return
      const before = known
      known = now
      if (now && before) onChange(now, before)
    })
  }, [cache, projectId])
}

/** The text of a project's file; null when there is no such file. */
export function useProjectText(projectId: Id, path: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectTextKey(projectId, path),
    queryFn: projectId && path ? () => existing(client.readFile(projectId, path, { expected: false })) : skipToken,
  })
}

/** The same for a JSON file. `parseError` says why a file that is there can't be read. */
export function useProjectJson(projectId: Id, path: Id) {
  const { data: text, ...query } = useProjectText(projectId, path)
  const parsed = useMemo(() => parseJson(text), [text])
  return { ...query, ...parsed }
}

function parseJson(text: string | null | undefined): { data: unknown; parseError: string | null } {
  if (typeof text !== 'string') return { data: text, parseError: null }
  try {
    return { data: JSON.parse(text), parseError: null }
  } catch (error) {
    return { data: null, parseError: messageOf(error) }
  }
}

/** Reads all files of a project that are on show again. It resolves once they are there. */
export function useRefreshProjectFiles() {
  const cache = useQueryClient()
  return (projectId: string) => cache.invalidateQueries({ queryKey: projectDataKey('file', projectId) })
}

/** For actions: reads how a project is at this moment, whatever the screens still show of it. */
export function useProjectReader() {
  const client = useCoreClient()
  return useMemo(() => {
    const { getProject, inspectBoardSources, outputReceipts } = client
    return {
      getProject,
      inspectBoardSources,
      outputReceipts,
      readFile: client.readFile.bind(client),
      readFileBlob: client.readFileBlob.bind(client),
    }
  }, [client])
}

/** Makes the project for an idea. */
export function useCreateIdea() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: () => client.createIdeaDraft(),
    onSuccess: () => refresh(cache, projectsKey),
  })
}

export function useRenameProject() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ projectId, name }: { projectId: string; name: string }) => client.updateProject(projectId, { name }),
    onSuccess: (_, { projectId }) => {
      refresh(cache, projectsKey, projectKey(projectId))
    },
  })
}

export function useDeleteProject() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ projectId, purge }: { projectId: string; purge?: boolean }) =>
      client.deleteProject(projectId, purge),
    onSuccess: (_, { projectId }) => {
      cache.removeQueries({ queryKey: projectKey(projectId) })
      refresh(cache, projectsKey, threadsKey)
    },
  })
}
