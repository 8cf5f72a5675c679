import { isPairPath } from './pair-link.ts'
import type { SavedHost } from './saved-hosts.ts'

/** What the page shows in a plain browser. */
export type BrowserTarget =
  | { kind: 'pair' }
  /** The core service that the address names. */
  | { kind: 'query'; url: string; token: string }
  | { kind: 'saved'; host: SavedHost }
  /** The list of computers. */
  | { kind: 'none' }

export function browserTarget(
  { pathname, search, hash }: Pick<Location, 'pathname' | 'search' | 'hash'>,
  active: SavedHost | undefined,
): BrowserTarget {
  if (isPairPath(pathname)) return { kind: search || hash ? 'pair' : 'none' }
  const query = new URLSearchParams(search)
  const [url, token] = [query.get('core'), query.get('token')]
  if (url && token) return { kind: 'query', url, token }
  return active ? { kind: 'saved', host: active } : { kind: 'none' }
}
