import { children } from '@orvenix/common/kicad/tree'
import { remembered } from '@orvenix/common/remembered'
import { plainText } from '../read.ts'
import type { Schematic, SchematicSheet } from './schematic.ts'

/** The pages on which each global label stands. */
const pagesByLabel = remembered(({ sheets }: Schematic) => {
  const pages = new Map<string, Set<SchematicSheet>>()
  for (const sheet of sheets) {
    for (const label of children(sheet.root, 'global_label')) {
      const name = plainText(label[1])
      pages.set(name, (pages.get(name) ?? new Set()).add(sheet))
    }
  }
  return pages
})

/** What stands beside a global label: the pages on which it stands, too, as the project file wants them listed. */
export function otherPages(label: string, { project, identity }: SchematicSheet): string {
  const { intersheets_ref_prefix, intersheets_ref_suffix, intersheets_ref_own_page, intersheets_ref_short } =
    project.drawing
  const pages = [...(pagesByLabel(project.schematic()).get(label) ?? [])]
    .filter((sheet) => intersheets_ref_own_page === true || sheet.identity !== identity)
    .map((sheet) => sheet.page || String(sheet.pageNumber))
  const isShort = intersheets_ref_short === true && pages.length > 2
  const listed = isShort ? `${pages[0]}..${pages.at(-1)}` : pages.join(',')
  const text = (part: unknown) => (typeof part === 'string' ? part : '')
  return text(intersheets_ref_prefix) + listed + text(intersheets_ref_suffix)
}
