/**
 * Whether the path names something inside a project on every system: "/" between its segments, none of them empty, "."
 * or "..", and no character that another system reads as a drive or a separator.
 */
export function isPortablePath(path: string): boolean {
  return (
    !/[\\:\0]/.test(path) && path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
  )
}

/** A name for files of this board or project, in letters that every system and website takes. */
export function plainFileName(name: string): string {
  const plain = name
    .normalize('NFKD')
    .replace(/[^a-z0-9._-]+/gi, '-')
    .replace(/^[^a-z0-9]+/i, '')
    .replace(/[-.]+$/, '')
    .slice(0, 160)
  return plain || 'board'
}

/** The folders above a file: "a" and "a/b" for "a/b/c.txt". */
export const foldersAbove = (path: string): string[] =>
  path.split('/').flatMap((_, index, names) => (index > 0 ? [names.slice(0, index).join('/')] : []))

/** What the paths of a board directory's files begin with; "." is the project's root. */
export const directoryPrefix = (directory: string): string => (directory === '.' ? '' : `${directory}/`)

/** The entry whose directory holds the path. Where directories lie in one another, the innermost owns it. */
export function ownerOfPath<T extends { directory: string }>(path: string, owners: readonly T[]): T | undefined {
  let owner: T | undefined
  let length = -1
  for (const candidate of owners) {
    const prefix = directoryPrefix(candidate.directory)
    if (prefix.length <= length || !path.startsWith(prefix)) continue
    owner = candidate
    length = prefix.length
  }
  return owner
}

/**
 * The project file that the target of a link or an image means: a "file:" address or an absolute path inside the
 * project's folder, or a path relative to it. Null for everything else.
 */
export function projectRelativePath(target: string, projectFolder: string | null): string | null {
  const path = decoded(target.replace(/[?#].*$/s, ''))
  if (path === null) return null
  const absolute = absolutePath(path)
  if (absolute === null) {
    const relative = path.replaceAll('\\', '/').replace(/^\.\//, '')
    return isPortablePath(relative) ? relative : null
  }
  const prefix = projectFolder && `${projectFolder.replaceAll('\\', '/').replace(/\/+$/, '')}/`
  if (!prefix || !startsWithFolder(absolute, prefix)) return null
  const relative = absolute.slice(prefix.length)
  return isPortablePath(relative) ? relative : null
}

/** Windows doesn't tell letter cases apart, and agents write its drives either way. */
const startsWithFolder = (path: string, folder: string): boolean =>
  /^[a-z]:/i.test(folder) ? path.toLowerCase().startsWith(folder.toLowerCase()) : path.startsWith(folder)

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

function absolutePath(path: string): string | null {
  const local = path.replace(/^file:\/\/(localhost(?=\/))?/i, '').replaceAll('\\', '/')
  if (/^\/[a-z]:\//i.test(local)) return local.slice(1) // "file:///C:/…"
  return /^(\/|[a-z]:\/)/i.test(local) ? local : null
}
