import { compareReferences, compareTexts } from './collate.ts'

export type BoardOrder = 'version' | 'path'

/** By version with the newest first, boards at the repository's root before all others; or by path. */
export function sortImportedBoards(paths: readonly string[], order: BoardOrder = 'version'): string[] {
  const byPath = (a: string, b: string) => compareReferences(a, b) || compareTexts(a, b)
  if (order === 'path') return paths.toSorted(byPath)
  return paths.toSorted(
    (a, b) =>
      Number(a.includes('/')) - Number(b.includes('/')) || compareVersions(version(a), version(b)) || byPath(a, b),
  )
}

/** The numbers of the first folder that is named after a version, such as "V1.2" or "2024_rev". */
function version(path: string): number[] | undefined {
  for (const segment of path.split('/')) {
    const numbers = /^v?(\d+(?:\.\d+)*)(?:$|[-_])/i.exec(segment)?.[1]
    if (numbers) return numbers.split('.').map(Number)
  }
  return undefined
}

function compareVersions(a: number[] | undefined, b: number[] | undefined): number {
  if (!a || !b) return Number(!a) - Number(!b)
  for (let index = 0; index < Math.max(a.length, b.length); index++) {
    const difference = (b[index] ?? 0) - (a[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

/** Whether a part of the path says that the board is kept from earlier, as in "old_archive/" or "backup-2/". */
export const isBackupBoard = (path: string): boolean =>
  path.split('/').some((segment) => /^(?:backup|archive)s?(?:$|[-_.])|[-_.](?:backup|archive)s?$/i.test(segment))

/** The name of a board among others: that of its folder, or of its file where it lies at the root. */
export function importedBoardLabel(path: string): string {
  const segments = path.split('/')
  const folder = segments.at(-2)
  return folder === undefined ? path.replace(/\.kicad_pcb$/i, '') : folder.replaceAll(/[-_]/g, ' ')
}
