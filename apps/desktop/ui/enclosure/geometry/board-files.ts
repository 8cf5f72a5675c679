/** Folders whose boards are made from others or belong to somebody else's work. */
const FOREIGN = new Set(['exports', 'node_modules', 'vendor', '.git'])

/** The boards for which an enclosure can be made: all of the project's own, and those that are chosen already. */
export function enclosureSourceBoards(paths: readonly string[], chosen: readonly string[] = []): string[] {
  const own = paths.filter(
    (path) =>
      /\.kicad_pcb$/i.test(path) &&
      !path
        .split('/')
        .slice(0, -1)
        .some((folder) => FOREIGN.has(folder)),
  )
  return [...new Set([...own, ...chosen])].toSorted()
}

export const ENCLOSURE_MAX_BYTES = 50 * 1024 * 1024

/** Refuses what can't be used as a case, by its name and its size. */
export function validateEnclosureFile(name: string, size: number): void {
  if (!/\.(stl|step|stp)$/i.test(name)) throw new Error('Choose an STL or STEP enclosure file.')
  if (!(size >= 1 && size <= ENCLOSURE_MAX_BYTES)) throw new Error('Choose an enclosure between 1 byte and 50 MiB.')
}
