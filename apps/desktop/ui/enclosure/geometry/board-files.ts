import { type BoardPlacement, enclosureBoardPlacement } from '@orvenix/common/board-in-case'
import { compareTexts } from '@orvenix/common/collate'
import type { Box } from '@orvenix/common/polygons'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { BoardFeatures, BoardHole } from '@orvenix/model/enclosure-fit'
import { earlierFolder, PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail } from '@orvenix/model/projects'

/** Folders whose boards are made from others or belong to somebody else's work. */
const FOREIGN = new Set(['exports', 'node_modules', 'vendor', '.git'])
const isForeign = (path: string) =>
  earlierFolder(path) !== undefined || path.split(/[/\\]/).some((segment) => FOREIGN.has(segment.toLowerCase()))

/** A project's files without the original of the board on which it works: that isn't a second board. */
export function designedFiles({ files, manifest }: ProjectDetail): string[] {
  const paths = files.map(({ path }) => path)
  const original = manifest.importedBoard?.path
  return original === PCB_PATH || !paths.includes(PCB_PATH) ? paths : paths.filter((path) => path !== original)
}

/** The boards for which an enclosure can be made: all of the project's own, and those that are chosen already. */
export function enclosureSourceBoards(paths: readonly string[], chosen: readonly string[] = []): string[] {
  const own = paths.filter((path) => /\.kicad_pcb$/i.test(path) && !isForeign(path))
  return [...new Set([...own, ...chosen])].toSorted(compareTexts)
}

/** What a board or a case is called: boards in folders by their path, copies of imported files as they came. */
export function enclosureFileLabel(path: string): string {
  if (/\/.*\.kicad_pcb$/is.test(path)) return path
  const name = path.slice(path.lastIndexOf('/') + 1)
  return name.replace(/^[\da-f]{8}-([\da-f]{4}-){3}[\da-f]{12}-/i, '')
}

export const ENCLOSURE_MAX_BYTES = 50 * 1024 * 1024

/** Refuses what can't be used as a case, by its name and its size. */
export function validateEnclosureFile(name: string, size: number): void {
  if (!/\.(stl|step|stp)$/i.test(name)) throw new Error('Choose an STL or STEP enclosure file.')
  if (!(size >= 1 && size <= ENCLOSURE_MAX_BYTES)) throw new Error('Choose an enclosure between 1 byte and 50 MiB.')
}

/** Holes in which a screw may hold the board. Older records don't tell what a hole is for. */
export function mountingCandidates({ holes, components = [] }: BoardFeatures): BoardHole[] {
  return holes.filter(({ shape, purpose, ref }) => {
    if (shape === 'slot') return false
    if (purpose !== undefined) return purpose === 'mounting' || purpose === 'unclassified'
    return !ref || !components.some((part) => part.ref === ref)
  })
}

/** Puts a board into the middle of the case, as high and turned as it is. */
export function centerEnclosureBoard<T extends BoardPlacement>(
  placement: T,
  outline: Box,
  { x, y, width, depth }: EnclosureDesign['space'],
): T {
  const middle: [number, number, number] = [x + width / 2, y + depth / 2, placement.z]
  return enclosureBoardPlacement(placement, outline, middle, placement.rotation)
}
