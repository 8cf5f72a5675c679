import { record } from '@orvenix/common/record'
import type { WorkspaceContext } from '@orvenix/model/workspace-context'

/** Screens know files and revisions by their digests. */
const DIGEST = /^[0-9a-f]{40,}$/

/** Shorter texts may well say the same about different things. */
const REPEATABLE = 40

/**
 * What the user is looking at, as agents read it: in lines, and each text once. The page tells it as records, some of them
 * within texts; their hashes are for screens.
 */
export function contextLines({ label, details }: WorkspaceContext): string {
  const said = new Set<string>()
  const isNew = (text: string) => text.length < REPEATABLE || (!said.has(text) && Boolean(said.add(text)))

  function lines(value: unknown, indent: string): string[] {
    const entries = Array.isArray(value) ? value.map((item) => ['-', item] as const) : Object.entries(value as object)
    return entries.flatMap(([key, written]) => {
      const entry = unfolded(written)
      const name = key === '-' ? '-' : `${key}:`
      const isDigest = typeof entry === 'string' && DIGEST.test(entry)
      if (entry === null || entry === undefined || entry === '' || isDigest) return []
      if (typeof entry !== 'object') {
        const plain = typeof entry === 'number' ? Math.round(entry * 1000) / 1000 : entry
        const text = typeof plain === 'string' ? plain : JSON.stringify(plain)
        return isNew(text) ? [`${indent}${name} ${text}`] : []
      }
      const inner = lines(entry, `${indent}  `)
      return inner.length > 0 ? [`${indent}${name}`, ...inner] : []
    })
  }
  const about = unfolded(details)
  const told = typeof about === 'object' && about ? lines(about, '') : [details]
  return [`The user is looking at: ${label}`, ...told].join('\n')
}

/** A record that stands in a text. */
function unfolded(value: unknown): unknown {
  if (typeof value !== 'string' || !/^[[{]/.test(value)) return value
  try {
    const parsed: unknown = JSON.parse(value)
    return Array.isArray(parsed) ? parsed : (record(parsed) ?? value)
  } catch {
    return value // cut off, or just a text that begins so
  }
}
