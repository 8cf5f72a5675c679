import type { Query, QueryClient, QueryKey } from '@tanstack/react-query'
import { refreshPreviewArtifacts } from './preview-cache.ts'
import { isAffected } from './query-keys.ts'

/** An agent at work writes many files in a row. */
const BURST_MS = 50

/**
 * Each picture of a board has the map of all boards looked at again. When a product is opened, hundreds are made in a row: the
 * longer it is, the more of them are waited for.
 */
const PICTURE_OF_MEMBER = /.\/renders\//
const MORE_EACH_TIME_MS = 250
const MOST_MS = 2000

/** Refreshes what the page shows of a project when its files have changed, once for a whole burst of changes. */
export class ProjectChanges {
  readonly #cache: QueryClient
  readonly #paths = new Map<string, string[]>()
  /** The fetches under way when a change was reported: they may have read the state before it. */
  readonly #overtaken = new Set<Promise<unknown>>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #due = 0
  #refreshedAt = 0
  /** How many times only pictures have come since anything else has. */
  #row = 0

  constructor(cache: QueryClient) {
    this.#cache = cache
  }

  add(projectId: string, paths: readonly string[]): void {
    // Without any path the project itself has come or gone.
    this.#paths.set(projectId, [...(this.#paths.get(projectId) ?? []), ...(paths.length > 0 ? paths : [''])])
    for (const { promise } of this.#fetching()) if (promise) this.#overtaken.add(promise)
    const isPicture = paths.length > 0 && paths.every((path) => PICTURE_OF_MEMBER.test(path))
    const soon = performance.now() + BURST_MS
    const pause = Math.min(this.#row * MORE_EACH_TIME_MS, MOST_MS)
    const due = isPicture ? Math.max(soon, this.#refreshedAt + pause) : soon
    if (!isPicture) this.#row = -1
    if (this.#timer && this.#due <= due) return
    clearTimeout(this.#timer)
    this.#due = due
    this.#timer = setTimeout(() => this.#refresh(), due - performance.now())
  }

  close(): void {
    clearTimeout(this.#timer)
  }

  #refresh(): void {
    this.#timer = undefined
    this.#refreshedAt = performance.now()
    this.#row++
    for (const [projectId, paths] of this.#paths) {
      refreshPreviewArtifacts(this.#cache, projectId, paths)
      this.#invalidate(({ queryKey }) => isAffected(queryKey, projectId, paths) && !isElsewhere(queryKey, paths))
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
function isElsewhere([data, , place]: QueryKey, paths: readonly string[]): boolean {
  if (typeof place !== 'string' || paths.includes('')) return false
  if (data === 'file') return !paths.includes(place)
  if (data !== 'pcb-preview-revision' || place === '.' || !paths.every((path) => OUTPUT.test(path))) return false
  return !paths.some((path) => path.startsWith(`${place}/`))
}
