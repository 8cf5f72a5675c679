import { posix } from 'node:path'
import { child, children, parse, patch, q, serialize, val, type KicadList } from '@orvenix/common/kicad/tree'

/** Where KiCad looks up a project's own libraries: always beside the board, whatever that is called. */
export const LIBRARY_TABLES = ['fp-lib-table', 'sym-lib-table']

const nameOf = (library: KicadList) => val(child(library, 'name')?.[1])

/**
 * The table for the project's root with the libraries of a board in a folder below it, which stay where they are. Others that
 * are `present` there are kept, since the root may have come with a table of its own. Nothing when one can't be read.
 */
export function withLibrariesOf(folder: string, table: string, present = '()'): string | undefined {
  try {
    const [imported, before] = [parse(table), parse(present)]
    const added = children(imported, 'lib').map((library) => movedLibrary(library, folder))
    const names = new Set(added.map(nameOf))
    const others = children(before, 'lib').filter((library) => !names.has(nameOf(library)))
    const frame = imported.filter((item) => item[0] !== 'lib')
    return patch(table, imported, [...frame, ...added, ...others])
  } catch {
    return undefined
  }
}

function movedLibrary(library: KicadList, folder: string): KicadList {
  const place = val(child(library, 'uri')?.[1])
  const [, below] = /^\$[{(]KIPRJMOD[})]\/(.*)$/.exec(place) ?? []
  if (below === undefined) return library // on the designer's computer, or one of KiCad's own
  const uri = ['uri', q(`\${KIPRJMOD}/${posix.join(folder, below)}`)]
  return library.map((item) => (item[0] === 'uri' ? uri : item))
}

/** Libraries that are plain files. The others name drivers to load, or addresses to ask. */
const PLAIN_KINDS = ['KiCad', 'Legacy']
/** A place on another computer: an address, or a shared folder of Windows, which would be told who the user is. */
const ELSEWHERE = /^([\\/]{2}|[a-z][a-z\d+.-]+:)/i

/** A table in which only libraries are left that can't run a program or ask another computer. Nothing when it can't be read. */
export function harmlessTable(table: string): string | undefined {
  try {
    const lists = parse(table)
    const rows = children(lists, 'lib').flatMap((library) => {
      const [name, type, uri] = ['name', 'type', 'uri'].map((head) => val(child(library, head)?.[1]))
      if (!type || !PLAIN_KINDS.includes(type) || !uri || ELSEWHERE.test(uri)) return []
      return [['lib', ['name', q(name)], ['type', q(type)], ['uri', q(uri)]]]
    })
    // Written anew, so that KiCad reads the very entries that were looked at.
    return serialize([val(lists[0]), ['version', '7'], ...rows])
  } catch {
    return undefined
  }
}
