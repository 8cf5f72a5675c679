import { compareNames } from '@orvenix/common/collate'
import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import { type AssemblySelection, captureAssemblySelection } from '../../../data/inspections/assembly.ts'
import { basename } from '../../kit/file-kinds.ts'

// What the project's files are by their names, and how they hang in folders.

/** The largest text file that is shown, in bytes. */
export const MAX_TEXT_BYTES = 1_000_000

/** Chooses the icon, nothing else. */
export type FileKind =
  | 'board'
  | 'schematic'
  | 'image'
  | 'video'
  | 'model'
  | 'text'
  | 'drawing'
  | 'archive'
  | 'code'
  | 'data'
  | 'file'

export interface FileAppearance {
  kind: FileKind
  /** The tag beside its name. */
  label: string
  /** How it can be shown; of models the explorer itself knows which. */
  preview: 'text' | 'image' | 'video' | 'pdf' | 'none'
}

type Row = [extensions: string, kind: FileKind, preview: FileAppearance['preview'], label?: string]

const KINDS: Row[] = [
  ['kicad_pcb', 'board', 'text', 'PCB'],
  ['kicad_sch', 'schematic', 'text', 'SCH'],
  ['png jpg jpeg webp gif bmp svg ico avif', 'image', 'image'],
  ['mp4 webm', 'video', 'video'],
  ['stl step stp 3mf glb gltf obj fcstd', 'model', 'none'],
  ['pdf', 'text', 'pdf'],
  ['dxf dwg', 'drawing', 'none'],
  ['zip gz 7z rar tar', 'archive', 'none'],
  ['ts tsx js jsx py c h cpp rs go sh ps1 html css scad', 'code', 'text', 'CODE'],
  [
    'json yaml yml toml xml csv tsv lbrn lbrn2 kicad_pro kicad_prl kicad_sym kicad_mod gbr gbrjob gbl gtl gtp gbp gts ' +
      'gbs gto gbo gm1 drl net d356 ipc2581',
    'data',
    'text',
  ],
  ['txt md log ini cfg gitignore', 'text', 'text'],
]

const BY_EXTENSION = new Map(
  KINDS.flatMap(([extensions, kind, preview, label]) =>
    extensions.split(' ').map((extension) => [extension, { kind, preview, label }] as const),
  ),
)
const TEXTS = ['readme', 'license', 'dockerfile', 'makefile', 'fp-lib-table', 'sym-lib-table']

export function fileAppearance(path: string): FileAppearance {
  const name = basename(path).toLowerCase()
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : ''
  const known = BY_EXTENSION.get(extension)
  const tag = extension.toUpperCase()
  if (known) return { kind: known.kind, label: known.label ?? tag, preview: known.preview }
  if (TEXTS.includes(name)) return { kind: 'text', label: 'TXT', preview: 'text' }
  return { kind: 'file', label: tag || 'FILE', preview: 'none' }
}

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
