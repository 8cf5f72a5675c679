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
