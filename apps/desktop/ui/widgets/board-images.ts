import { directoryPrefix, isPortablePath, ownerOfPath } from '@orvenix/common/project-paths'
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import { PCB_SVG_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'

/** A saved picture that can stand for a board. Whether it shows the board as it is now isn't known. */
export interface OverviewImage {
  path: string
  mtime: string
  kind: 'top' | 'render' | 'pcb' | 'schematic'
}

interface Options {
  /** The boards of an assembly: pictures in their folders are theirs alone. */
  sources?: readonly InspectedBoardSource[]
  /** The one whose pictures are wanted. */
  sourceId?: string
  schematicOnly?: boolean
}

const RANKS: Record<OverviewImage['kind'], number> = { top: 0, render: 1, pcb: 2, schematic: 3 }

const TOP = /^renders\/(?:(?:pcb|board|populated|release)[-_])?top\.(?:png|jpe?g|webp|svg)$/
const RENDER =
  /^renders\/(?:bottom|perspective|side|front|isometric|board|pcb|(?:populated|release)[-_](?:bottom|perspective))\.(?:png|jpe?g|webp)$/

/** The saved pictures of the project's board or of one of its boards, best first. */
export function overviewBoardImages(
  files: readonly Pick<FileEntry, 'path' | 'mtime'>[],
  { sources = [], sourceId, schematicOnly = false }: Options = {},
): OverviewImage[] {
  const row = sources.find(({ source }) => source.id === sourceId)
  if (sourceId !== undefined && !mayHaveImages(row)) return []
  const prefix = row?.source.location === 'project' ? directoryPrefix(row.source.directory) : ''
  const members = sources.flatMap(({ source }) => (source.location === 'project' ? [source] : []))

  const kindOf = (path: string): OverviewImage['kind'] | null => {
    const name = path.slice(prefix.length).toLowerCase()
    if (name === SCHEMATIC_SVG_PATH) return 'schematic'
    if (schematicOnly) return null
    if (TOP.test(name)) return 'top'
    if (RENDER.test(name)) return 'render'
    return name === PCB_SVG_PATH || path === row?.previewPath ? 'pcb' : null
  }
  return files
    .flatMap(({ path, mtime }) => {
      const kind = path.startsWith(prefix) && kindOf(path)
      if (!kind || !isPortablePath(path)) return []
      const owner = ownerOfPath(path, members)
      return !owner || owner.id === sourceId ? [{ path, mtime, kind }] : []
    })
    .toSorted((a, b) => RANKS[a.kind] - RANKS[b.kind] || inOrder(b.mtime, a.mtime) || inOrder(a.path, b.path))
}

/** A board without its PCB may still have pictures. */
const mayHaveImages = (row: InspectedBoardSource | undefined): boolean =>
  row?.source.location === 'project' && (row.status === 'available' || row.status === 'missing')

const inOrder = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0)
