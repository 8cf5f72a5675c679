import type { RouteRunRecord } from '@orvenix/model/core-answers'
import type { RouterCatalogId } from '@orvenix/model/routers'
import { skipToken, useIsMutating, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useCoreClient } from '../connection/provider.tsx'
import {
  type Id,
  routeRunKey,
  routeRunsKey,
  routersKey,
  settingsKey,
  refresh,
  refreshProjectData,
} from '../connection/query-keys.ts'

export const ROUTER_INSTALL_MUTATION_KEY = ['router-install']

/** The routers. While one is being installed, its progress is read twice a second, also behind another window. */
export function useRouters() {
  const client = useCoreClient()
  // The first answer after the request may not know of the installation yet.
  const isRequested = useIsMutating({ mutationKey: ROUTER_INSTALL_MUTATION_KEY }) > 0
  return useQuery({
    queryKey: routersKey,
    queryFn: () => client.listRouters(),
    refetchInterval: ({ state }) =>
      isRequested || state.data?.routers.some((router) => router.state === 'installing') ? 500 : false,
    refetchIntervalInBackground: true,
  })
}

export function useInstallRouter() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationKey: ROUTER_INSTALL_MUTATION_KEY,
    mutationFn: (id: RouterCatalogId) => client.installRouter(id),
    onSuccess: () => refresh(cache, routersKey),
  })
}

export function useCancelRouterInstall() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (id: RouterCatalogId) => client.cancelRouterInstall(id),
    onSuccess: () => refresh(cache, routersKey),
  })
}

export function useUninstallRouter() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (id: RouterCatalogId) => client.uninstallRouter(id),
    onSuccess: () => {
      refresh(cache, routersKey, settingsKey)
    },
  })
}

const ACTIVE_RUNS = ['queued', 'running', 'cancel_requested', 'cancelling']

export const routeRunIsActive = (run: Pick<RouteRunRecord, 'status'>): boolean => ACTIVE_RUNS.includes(run.status)

/** The project's routing runs, newest first. `expectsRun` says that one is about to begin. */
export function useRouteRuns(projectId: Id, expectsRun = false) {
  const client = useCoreClient()
  return useQuery({
    queryKey: routeRunsKey(projectId),
    queryFn: projectId ? () => client.listRouteRuns(projectId) : skipToken,
    refetchInterval: ({ state }) => (expectsRun || state.data?.some(routeRunIsActive) ? 3000 : false),
  })
}

export function useRouteRun(runId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: routeRunKey(runId),
    queryFn: runId ? () => client.getRouteRun(runId) : skipToken,
    refetchInterval: ({ state }) => (state.data && routeRunIsActive(state.data) ? 2000 : false),
  })
}

/** Reads the recording of a run from one of its frames on. It is another function for another connection. */
export function useRouteRecording() {
  const client = useCoreClient()
  return useCallback((runId: string, from: number) => client.routeFrames(runId, from), [client])
}

/** Makes everything stale that a routed board has changed. */
export function useRefreshRoutedBoard() {
  const cache = useQueryClient()
  return (projectId: string) =>
    refreshProjectData(
      cache,
      projectId,
      'project',
      'file',
      'board-sources',
      'pcb-preview-revision',
      'board-model-revision',
      'pcb-check-revision',
    )
}
