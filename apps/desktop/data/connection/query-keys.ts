import type { Query, QueryClient, QueryKey } from '@tanstack/react-query'

// The keys under which the page caches the core service's answers. Invalidating a key reaches every key that begins with it:
// events and mutations use these functions as they are, accessors append whatever else their answer depends on.

export type Id = string | null | undefined

/** What follows from the files of a project. Any change of them makes all of it stale. */
export const PROJECT_DATA = [
  'project',
  'file',
  'notes',
  'comments',
  'board-sources',
  'project-status',
  'project-order',
  'finish-it-needs-work',
  'part-selection-index',
  'placement-baseline',
  'pcb-preview-revision',
  'pcb-check-revision',
  'pcb-outline',
  'pcb-parts',
  'root-schematic-preview',
  'board-model-revision',
  'video-input-revision',
  'enclosure-source-revision',
  'output-revision',
  'kept-output-identity',
  'assembly-board-inspection',
  'assembly-board-model',
  'assembly-schematic-preview',
  'assembly-pcb-check',
  'assembly-check-summaries',
  'assembly-model-summaries',
] as const

/** What follows from some of a project's files only. */
export const SOME_PROJECT_DATA = ['preview-inputs', 'board-workspace', 'project-bom'] as const

export type ProjectData = (typeof PROJECT_DATA)[number] | (typeof SOME_PROJECT_DATA)[number]

/** The key of anything that follows from a project's files. */
export const projectDataKey = <const Narrower extends unknown[]>(
  data: ProjectData,
  projectId: Id,
  ...narrower: Narrower
) => [data, projectId, ...narrower] as const

/** What belongs to the signed-in cloud account. Each of these keys ends with the account, see `useAccountKey`. */
export const ACCOUNT_DATA = ['cloud', 'project-share', 'contributions', 'team-projects', 'team-boards'] as const

export const projectsKey = ['projects'] as const
export const projectKey = (projectId: Id) => projectDataKey('project', projectId)
export const projectTextKey = (projectId: Id, path: Id) => projectDataKey('file', projectId, path, 'text')
export const boardSourcesKey = (projectId: Id) => projectDataKey('board-sources', projectId)
export const livePreviewKey = (projectId: Id) => ['live-preview', projectId] as const

export const threadsKey = ['threads'] as const
export const threadRecordsKey = ['thread'] as const
export const threadKey = (threadId: Id) => [...threadRecordsKey, threadId] as const
export const messagesKey = (threadId: Id) => ['messages', threadId || '__none__'] as const
export const finishItKey = (projectId: Id) => ['finish-it', projectId] as const

export const jobsKey = ['jobs'] as const
export const allRouteRunsKey = ['route-runs'] as const
export const routeRunsKey = (projectId: Id) => [...allRouteRunsKey, projectId] as const
export const routeRunKey = (runId: Id) => ['route-run', runId] as const

export const settingsKey = ['settings'] as const
/** What the signed-in account has in the cloud begins with it. */
export const cloudKey = ['cloud'] as const
export const authKey = ['auth'] as const
export const routersKey = ['routers'] as const
export const speechKey = ['speech'] as const
export const doctorKey = ['doctor'] as const
export const devicesKey = ['devices'] as const
export const remoteKey = ['remote'] as const

/** Makes everything stale whose key begins with one of these; what is shown of it is fetched again. */
export function refresh(cache: QueryClient, ...keys: QueryKey[]): void {
  for (const queryKey of keys) {
    // Invalidating doesn't start a first fetch again, though it may have missed what has changed.
    const isFirst = ({ state }: Query) => state.data === undefined
    void cache.cancelQueries({ queryKey, type: 'active', predicate: isFirst }, { silent: true })
    void cache.invalidateQueries({ queryKey })
  }
}

/** Makes these data of the project stale: `refreshProjectData(cache, id, 'project', 'file')`. */
export const refreshProjectData = (cache: QueryClient, projectId: Id, ...data: ProjectData[]): void =>
  refresh(cache, ...data.map((name) => projectDataKey(name, projectId)))

/** Makes a thread stale wherever it is shown: in the lists, by itself, and its messages. */
export const refreshThread = (cache: QueryClient, threadId: string): void =>
  refresh(cache, threadsKey, threadKey(threadId), messagesKey(threadId))

/** Caches what is newer than any answer under way: that one would bring back the state before it, so it is dropped. */
export function writeAnswer<Data>(cache: QueryClient, queryKey: QueryKey, data: Data): void {
  void cache.cancelQueries({ queryKey, exact: true })
  cache.setQueryData(queryKey, data)
}
