/*
 * Tells from a file's name alone how to present it: a kind, a short tag and a way to preview it.
 * The table of extensions is spread into a map once, when the module loads. A lookup tries that
 * map first, then a list of whole names, and ends with a plain file that has no preview.
 */
import { basename } from '../kit/file-kinds.ts'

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

/**
 * The extensions are in lower case with single spaces between them. Without a label, the extension
 * in capitals is the tag.
 */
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

/**
 * Were an extension in two rows, the later row would win.
 */
const BY_EXTENSION = new Map(
  KINDS.flatMap(([extensions, kind, preview, label]) =>
    extensions.split(' ').map((extension) => [extension, { kind, preview, label }] as const),
  ),
)
/**
 * Compared with the name in lower case, so entries must be in lower case too.
 */
const TEXTS = ['readme', 'license', 'dockerfile', 'makefile', 'fp-lib-table', 'sym-lib-table']

/** What a file is by its name. */
export function fileAppearance(path: string): FileAppearance {
  const name = basename(path).toLowerCase()
  // `boards.tar.gz` gives `gz`, `.gitignore` gives `gitignore`, and `Makefile` gives an empty
  // text.
  const extension = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : ''
  const known = BY_EXTENSION.get(extension)
  const tag = extension.toUpperCase()
  if (known) return { kind: known.kind, label: known.label ?? tag, preview: known.preview }
  if (TEXTS.includes(name)) return { kind: 'text', label: 'TXT', preview: 'text' }
  // An unknown extension still serves as the tag.
  return { kind: 'file', label: tag || 'FILE', preview: 'none' }
}
