import type { Query, QueryClient, QueryKey } from '@tanstack/react-query'

// The keys under which the page caches the core service's answers. Invalidating a key reaches every key that begins with it:
// events and mutations use these functions as they are, accessors append whatever else their answer depends on.

export type Id = string | null | undefined

const ANY = /(?:)/
const NONE = /(?!)/
/** Pictures are made after each change of a board, and tell nothing new of the design. */
const NO_PICTURE = /^(?!(?:.*\/)?renders\/)/
const NO_PICTURE_BUT_MODELS = /^(?!(?:.*\/)?renders\/(?!board\.glb))/
const BOARDS =
  /\.kicad_(?:pcb|sch|pro)$|(?:^|\/)(?:tallvine\.assembly\.json|orvenix\.json|renders\/pcb\.svg(?:\.revision\.json)?)$/

/** What follows from the files of a project, and from which of them: a change makes it stale. */
const PROJECT_DATA = {
  project: ANY,
  file: ANY,
  notes: NO_PICTURE,
  comments: NO_PICTURE,
  // Nobody can work on a board while these are fetched, and an agent may write notes and reports all the time.
  'board-sources': new RegExp(`${BOARDS.source}|(?:^|/)tallvine\\.connections\\.json$`),
  'pcb-parts': BOARDS,
  'pcb-outline': BOARDS,
  'pcb-preview-revision': BOARDS,
  'project-status': NO_PICTURE_BUT_MODELS,
  'board-checks': NO_PICTURE,
  'project-order': NO_PICTURE,
  'finish-it-needs-work': NO_PICTURE,
  'part-selection-index': /\.kicad_(?:pcb|sch|pro)$|(?:^|\/)tallvine\.assembly\.json$|\.revision\.json$/,
  'placement-baseline': NO_PICTURE,
  'pcb-check-revision': NO_PICTURE,
  'root-schematic-preview': ANY,
  'board-model-revision': ANY,
  'video-input-revision': ANY,
  'enclosure-source-revision': NO_PICTURE,
  'output-revision': ANY,
  'kept-output-identity': ANY,
  'assembly-board-inspection': NO_PICTURE,
  'assembly-board-model': ANY,
  'assembly-schematic-preview': ANY,
  'assembly-pcb-check': NO_PICTURE,
  'assembly-check-summaries': NO_PICTURE,
  'assembly-model-summaries': NO_PICTURE_BUT_MODELS,
  'board-workspace': /\.kicad_pcb$|(?:^|\/)(?:tallvine\.(?:connections|assembly)\.json|enclosure-design\.json)$/,
  'project-bom':
    /\.kicad_(?:sch|pro|pcb)$|(?:^|\/)(?:circuit\.netlist\.json|project\.parts\.json|tallvine\.assembly\.json)$/,
  // Their key tells the state of all files that matter to them.
  'preview-inputs': NONE,
}

export type ProjectData = keyof typeof PROJECT_DATA

/** Whether the changed files make what lies under the key stale. An empty path stands for all files. */
export function isAffected([data, id]: QueryKey, projectId: string, paths: readonly string[]): boolean {
  if (data !== projectsKey[0] && (id !== projectId || !Object.hasOwn(PROJECT_DATA, String(data)))) return false
  const files = data === projectsKey[0] ? NO_PICTURE : PROJECT_DATA[data as ProjectData]
  return paths.some((path) => path === '' || files.test(path))
}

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

/** Resolves when all that is shown has been read again, but for previews: they take long to make, and those under way go on. */
export function refreshEverything(cache: QueryClient): Promise<void> {
  const isPreview = ({ queryKey }: Query) => queryKey[0] === livePreviewKey('')[0]
  void cache.invalidateQueries({ predicate: isPreview }, { cancelRefetch: false })
  return cache.invalidateQueries({ predicate: (query) => !isPreview(query) })
}

/** Makes a thread stale wherever it is shown: in the lists, by itself, and its messages. */
export const refreshThread = (cache: QueryClient, threadId: string): void =>
  refresh(cache, threadsKey, threadKey(threadId), messagesKey(threadId))

/** Caches what is newer than any answer under way: that one would bring back the state before it, so it is dropped. */
export function writeAnswer<Data>(cache: QueryClient, queryKey: QueryKey, data: Data): void {
  void cache.cancelQueries({ queryKey, exact: true })
  cache.setQueryData(queryKey, data)
}
