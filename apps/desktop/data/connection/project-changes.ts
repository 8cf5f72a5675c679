import type { Query, QueryClient, QueryKey } from '@tanstack/react-query'
import { refreshPreviewArtifacts } from './preview-cache.ts'
import { PROJECT_DATA, type ProjectData, projectsKey } from './query-keys.ts'

/** An agent at work writes many files in a row. */
const BURST_MS = 50

/** Refreshes what the page shows of a project when its files have changed, once for a whole burst of changes. */
export class ProjectChanges {
  readonly #cache: QueryClient
  readonly #paths = new Map<string, string[]>()
  /** The fetches under way when a change was reported: they may have read the state before it. */
  readonly #overtaken = new Set<Promise<unknown>>()
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(cache: QueryClient) {
    this.#cache = cache
  }

  add(projectId: string, paths: readonly string[]): void {
    this.#paths.set(projectId, [...(this.#paths.get(projectId) ?? []), ...paths])
    for (const { promise } of this.#fetching()) if (promise) this.#overtaken.add(promise)
    this.#timer ??= setTimeout(() => this.#refresh(), BURST_MS)
  }

  close(): void {
    clearTimeout(this.#timer)
  }

  #refresh(): void {
    this.#timer = undefined
    for (const [projectId, paths] of this.#paths) {
      refreshPreviewArtifacts(this.#cache, projectId, paths)
      const changed = new Set<unknown>(changedData(paths))
      const isStale = ([data, id, place]: QueryKey) =>
        id === projectId && changed.has(data) && !isElsewhere(data, place, paths)
      this.#invalidate(({ queryKey }) => queryKey[0] === projectsKey[0] || isStale(queryKey))
    }
    this.#paths.clear()
    this.#overtaken.clear()
  }

  /**
   * A fetch under way is left to end, and repeated if a change has overtaken it. Started again with every change, a large
   * file would never arrive while an agent works.
   */
  #invalidate(predicate: (query: Query) => boolean): void {
    for (const query of this.#fetching().filter(predicate)) {
      if (!query.promise || !this.#overtaken.has(query.promise)) continue
      const repeat = () => this.#invalidate((candidate) => candidate === query)
      query.promise.then(repeat, repeat)
    }
    void this.#cache.invalidateQueries({ predicate }, { cancelRefetch: false })
  }

  #fetching(): Query[] {
    return this.#cache.getQueryCache().findAll({ fetchStatus: 'fetching' })
  }
}

const OUTPUT = /(?:^|\/)(?:renders|exports|reports)\//

/**
 * Whether files have changed that a file or a board's drawing has nothing to do with. A map of a hundred boards would
 * otherwise fetch all their pictures again whenever one of them has been drawn.
 */
function isElsewhere(data: unknown, place: unknown, paths: readonly string[]): boolean {
  if (typeof place !== 'string' || paths.length === 0) return false
  if (data === 'file') return !paths.includes(place)
  if (data !== 'pcb-preview-revision' || place === '.' || !isOnly(OUTPUT, paths)) return false
  return !paths.some((path) => path.startsWith(`${place}/`))
}

const isOnly = (kind: RegExp, paths: readonly string[]) => paths.length > 0 && paths.every((path) => kind.test(path))

/** What the changed files make stale. */
export function changedData(paths: readonly string[]): ProjectData[] {
  const isDrawing = isOnly(PCB_DRAWING, paths)
  const isOfNoBoard = paths.length > 0 && !paths.some((path) => BOARD_PATHS.test(path))
  const data: ProjectData[] = PROJECT_DATA.filter(
    (name) => !(isDrawing && OF_OTHER_OUTPUTS.has(name)) && !(isOfNoBoard && OF_BOARDS.has(name)),
  )
  if (paths.some((path) => !OUTPUT.test(path))) data.push('preview-inputs')
  if (paths.some((path) => BOARD_WORKSPACE_PATHS.test(path))) data.push('board-workspace')
  if (paths.some((path) => BOM_PATHS.test(path))) data.push('project-bom')
  return data
}

const PCB_DRAWING = /(?:^|\/)renders\/pcb\.svg(?:\.revision\.json)?$/
/** They read the reports or models of all boards. */
const OF_OTHER_OUTPUTS = new Set<ProjectData>(['assembly-check-summaries', 'assembly-model-summaries'])
const BOARD_PATHS =
  /\.kicad_(?:pcb|sch|pro)$|(?:^|\/)(?:tallvine\.assembly\.json|orvenix\.json|renders\/pcb\.svg(?:\.revision\.json)?)$/
/** Nobody can work on a board while these are fetched, and an agent may write notes and reports all the time. */
const OF_BOARDS = new Set<ProjectData>(['board-sources', 'pcb-parts', 'pcb-outline', 'pcb-preview-revision'])
const BOARD_WORKSPACE_PATHS =
  /\.kicad_pcb$|(?:^|\/)(?:tallvine\.connections\.json|tallvine\.assembly\.json|enclosure-design\.json)$/
const BOM_PATHS =
  /\.kicad_(?:sch|pro|pcb)$|(?:^|\/)(?:circuit\.netlist\.json|project\.parts\.json|tallvine\.assembly\.json)$/
