import { compareNames } from '@orvenix/common/collate'
import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import { type AssemblySelection, captureAssemblySelection } from '../../../data/inspections/assembly.ts'

// How the project's files hang in folders, and what can show them.

/** The largest text file that is shown, in bytes. */
export const MAX_TEXT_BYTES = 1_000_000

export interface FileTreeNode {
  name: string
  path: string
  /** Folders first; none of a file. */
  children: FileTreeNode[]
  /** Only of a file. */
  file?: FileEntry
}

const isFoundBy = (wanted: string, path: string) => path.toLowerCase().includes(wanted)

export const isFound = (path: string, query: string): boolean =>
  isFoundBy(query.trim().toLowerCase(), path.replaceAll('\\', '/'))

/** The files whose paths hold the query, in their folders. */
export function buildFileTree(files: readonly FileEntry[], query = ''): FileTreeNode[] {
  const wanted = query.trim().toLowerCase()
  const root: FileTreeNode = { name: '', path: '', children: [] }
  const folders = new Map([['', root]])
  for (const file of files) {
    const path = file.path.replaceAll('\\', '/')
    if (!isFoundBy(wanted, path)) continue
    const segments = path.split('/').filter(Boolean)
    const name = segments.pop()
    if (name === undefined) continue
    let parent = root
    for (const segment of segments) {
      const folderPath = parent === root ? segment : `${parent.path}/${segment}`
      let folder = folders.get(folderPath)
      if (!folder) {
        folder = { name: segment, path: folderPath, children: [] }
        folders.set(folderPath, folder)
        parent.children.push(folder)
      }
      parent = folder
    }
    parent.children.push({ name, path, children: [], file })
  }
  for (const folder of folders.values()) {
    folder.children.sort((a, b) => Number(Boolean(a.file)) - Number(Boolean(b.file)) || compareNames(a.name, b.name))
  }
  return root.children
}

/** The paths of all folders in a tree. */
export function foldersOf(nodes: readonly FileTreeNode[], paths = new Set<string>()): ReadonlySet<string> {
  for (const { path, file, children } of nodes) {
    if (file) continue
    paths.add(path)
    foldersOf(children, paths)
  }
  return paths
}

export interface BoardFileDestination {
  tab: 'pcb' | 'schematic'
  /** The member board of an assembly. */
  selection: AssemblySelection | null
}

/** The view that shows a KiCad file; null for a file that no view of a board shows. */
export function boardFileDestination(boards: ProjectBoardSources, path: string): BoardFileDestination | null {
  const tab = path.endsWith('.kicad_pcb') ? 'pcb' : path.endsWith('.kicad_sch') ? 'schematic' : null
  if (!tab) return null
  if (boards.mode === 'single') return path === PCB_PATH || path === SCHEMATIC_PATH ? { tab, selection: null } : null
  const shows = ({ source, status, pcbPath, schematicPath }: InspectedBoardSource) =>
    status === 'available' && source.location === 'project' && (tab === 'pcb' ? pcbPath : schematicPath) === path
  const owner = boards.sources.find(shows)
  const instance = boards.assembly?.instances.find(({ sourceId }) => sourceId === owner?.source.id)
  const selection = instance && captureAssemblySelection(boards, instance.id)
  return selection ? { tab, selection } : null
}

/** Whether the application can show the model; others need the program that made them. */
export const isViewableModel = (path: string): boolean => /\.(glb|stl|obj)$/i.test(path)
