import { existsSync, lstatSync, realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, parse, relative, resolve, sep } from 'node:path'

/**
 * Ways that agents and the system read otherwise than they look: from somebody's home, by an address, or back out of where a
 * link has led. They may end anywhere.
 */
const UNCLEAR = /^~|^[a-z][a-z\d+.-]+:|(^|[\\/])\.\.([\\/]|$)/i
/** A shared folder of Windows. Already to look there tells another computer who the user is. */
const SHARED = /^[\\/]{2}/

export const isWithin = (path: string, folder: string): boolean => wayTo(path, folder) !== undefined

/** Hidden files aren't plain: they name programs that Git, editors and the agents themselves start. */
export const isPlainFile = (path: string, folder: string): boolean =>
  wayTo(path, folder)?.every((name) => !name.startsWith('.')) ?? false

/** The names that lead from the folder to something in it, links followed; undefined for what lies elsewhere. */
function wayTo(path: string, folder: string): string[] | undefined {
  if (UNCLEAR.test(path) || (process.platform === 'win32' && SHARED.test(path))) return undefined
  const target = resolve(folder, path)
  try {
    // Windows knows ".git" as "GIT~1", too. Only its own answer has the full names.
    const way = relative(realpathSync.native(folder), realpathSync.native(target))
    const names = way.split(sep)
    return isAbsolute(way) || names[0] === '..' ? undefined : names
  } catch {
    const isLink = lstatSync(target, { throwIfNoEntry: false }) !== undefined // to where nothing is yet
    const parent = isLink || target === dirname(target) ? undefined : wayTo(dirname(target), folder)
    return parent && [...parent, basename(target)]
  }
}

/** What commands of all kinds need, and everybody may read. */
const OF_THE_SYSTEM =
  /^(\/(usr|bin|sbin|lib\d*|opt)\/|\/dev\/(null|zero|tty|std\w+|u?random)$|[\\/](Windows|Program Files)\b)/i
const HOME = /\$\{?(HOME|OLDPWD)\b|%(USERPROFILE|HOMEPATH|(LOCAL)?APPDATA)%|\$env:(USERPROFILE|HOME|(LOCAL)?APPDATA)\b/i

/** The drive of a path belongs to it on Windows: without it, the path leads elsewhere. */
const BETWEEN_WORDS =
  process.platform === 'win32' ? /(?:[\s'"`=;|&<>(){}[\],]|(?<!\b[a-z]):|:(?![\\/]))+/i : /[\s'"`=:;|&<>(){}[\],]+/

/**
 * Whether a command or a pattern names something outside the folder. It can't be known what a program does by itself: this
 * asks where an honest agent reaches beyond the project, and confines no other.
 */
export function namesPlacesElsewhere(text: string, folder: string): boolean {
  if (HOME.test(text)) return true
  const words = withoutNameOf(folder, text)
    .replaceAll(/\b[a-z][a-z\d+.-]+:\/\/[^\s'"`]*/gi, '')
    .split(BETWEEN_WORDS)
  return [...new Set(words)].some((word) => {
    const path = word.replace(/^-+\w(?=[./~])/, '') // as in "-I../include"
    if (!/^~|[\\/]|^\.\.$/.test(path) || OF_THE_SYSTEM.test(path)) return false
    // Between slashes stand patterns, too.
    if (isAbsolute(path) && !existsSync(resolve(parse(path).root, path.split(/[\\/]+/)[1] ?? ''))) return false
    return !isWithin(path, folder)
  })
}

/** It may have blanks, which stand in quotes or behind a backslash. The name of another folder may begin with it. */
const withoutNameOf = (folder: string, text: string): string =>
  [folder, folder.replaceAll(' ', '\\ ')].reduce(
    (rest, name) =>
      rest.replaceAll(name, (found, at: number) => {
        const after = rest.slice(at + found.length)
        const quote = /["']/.exec(rest.slice(0, at).slice(-1))?.[0]
        const endsHere = quote ? /^[\\/]/.test(after) || after.startsWith(quote) : /^($|[^\w\\.-]|\\\S)/.test(after)
        return endsHere ? '.' : found
      }),
    text,
  )
