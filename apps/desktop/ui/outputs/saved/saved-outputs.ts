import { compareTexts } from '@orvenix/common/collate'
import { directoryPrefix, ownerOfPath } from '@orvenix/common/project-paths'
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import { basename } from '../../kit/file-kinds.ts'

// What the board tools and exports have left in a project, as its screens list it.

const EXTENSIONS = {
  images: ['png', 'jpg', 'jpeg', 'webp', 'svg'],
  videos: ['mp4', 'webm', 'gif'],
  models: ['glb', 'stl', 'obj', 'step', 'stp'],
  manufacturing: 'zip csv gbr gbl gtl gba gta gbo gto gbs gts gbp gtp gm1 gko drl pdf dxf lbrn2 net pos'.split(' '),
}

export type SavedOutputKind = keyof typeof EXTENSIONS

const KIND_OF = new Map(
  Object.entries(EXTENSIONS).flatMap(([kind, extensions]) =>
    extensions.map((extension) => [extension, kind as SavedOutputKind] as const),
  ),
)

export const FILTERS = [
  { id: 'all', label: 'All' },
  { id: 'images', label: 'Images' },
  { id: 'videos', label: 'Videos' },
  { id: 'models', label: 'Models' },
  { id: 'manufacturing', label: 'Manufacturing' },
] as const satisfies { id: 'all' | SavedOutputKind; label: string }[]

export type OutputFilter = (typeof FILTERS)[number]['id']

export interface SavedOutput extends FileEntry {
  kind: SavedOutputKind
  /** The member board of an assembly that owns it. */
  sourceId?: string
  sourceName?: string
}

export interface OutputTime {
  value: string
  /** 0 when nobody knows. */
  ms: number
  /** An export has noted when it made exactly these bytes; otherwise it is the file's own time. */
  basis: 'exported' | 'file-saved'
}

/** One output with its formats, pages or layers. */
export interface OutputCard {
  key: string
  files: SavedOutput[]
  /** What it shows first. */
  primary: SavedOutput
  time: OutputTime
  label: string
}

/** What screens have made for themselves: compared drawings, models to place in a case, frames of a video. */
const WORKING_FOLDERS = ['renders/diff/', 'renders/display/', 'exports/.product-video-frames/']

/** By a path within the board's directory; null for what is no output. */
export function savedOutputKind(path: string): SavedOutputKind | null {
  if (!/^(renders|exports)\//.test(path)) return null
  if (WORKING_FOLDERS.some((folder) => path.startsWith(folder))) return null
  return KIND_OF.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? null
}

export function outputTime({ generatedAt, mtime }: Pick<FileEntry, 'generatedAt' | 'mtime'>): OutputTime {
  const exported = generatedAt ? Date.parse(generatedAt) : NaN
  if (generatedAt && !Number.isNaN(exported)) return { value: generatedAt, ms: exported, basis: 'exported' }
  return { value: mtime, ms: Date.parse(mtime) || 0, basis: 'file-saved' }
}

export const isProductVideo = (path: string): boolean => /(^|\/)exports\/product-video\.(mp4|webm|gif)$/i.test(path)
const VIDEO_POSTER = /((?:^|\/)exports\/product-video)-poster\.png$/i

/** The pages that the previews draw by themselves. */
const AUTOMATIC_PAGE =
  /^renders\/schematic\/auto-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\/sheet-[1-9][0-9]*\.(svg|png)$/

const withoutExtension = (path: string) => path.slice(0, path.lastIndexOf('.'))

/** The outputs among a project's files, newest first. `boards` are the member boards of an assembly. */
export function savedOutputs(files: readonly FileEntry[], boards: readonly InspectedBoardSource[] = []): SavedOutput[] {
  const members = boards.flatMap(({ source, status }) =>
    source.location === 'project' ? [{ ...source, isBrowsable: status === 'available' || status === 'missing' }] : [],
  )
  const outputs = files.flatMap((file): SavedOutput[] => {
    const member = ownerOfPath(file.path, members)
    if (member && !member.isBrowsable) return []
    const path = member ? file.path.slice(directoryPrefix(member.directory).length) : file.path
    const kind = savedOutputKind(path)
    if (!kind || AUTOMATIC_PAGE.test(path) || (kind === 'videos' && file.size === 0)) return []
    return [{ ...file, kind, ...(member && { sourceId: member.id, sourceName: member.name }) }]
  })

  const finishedVideos = new Set(
    outputs.flatMap(({ kind, path }) => (kind === 'videos' && isProductVideo(path) ? withoutExtension(path) : [])),
  )
  const isSpentPoster = ({ path }: SavedOutput) =>
    VIDEO_POSTER.test(path) && finishedVideos.has(path.replace(/-poster\.png$/i, ''))
  return newestFirst(
    outputs.filter((output) => !isSpentPoster(output)),
    outputTime,
    ({ path }) => path,
  )
}

function newestFirst<T>(items: readonly T[], timeOf: (item: T) => OutputTime, nameOf: (item: T) => string): T[] {
  return items
    .map((item) => ({ item, ms: timeOf(item).ms, name: nameOf(item) }))
    .toSorted((a, b) => b.ms - a.ms || compareTexts(a.name, b.name))
    .map(({ item }) => item)
}

/** What its formats, pages or layers have in common. */
function groupOf({ kind, path }: SavedOutput, groupLayers: boolean): string {
  if (kind === 'videos' && isProductVideo(path)) return withoutExtension(path)
  if (kind === 'images') {
    const schematic = /^(?:.*?\/)??renders\/schematic(?=\.png|\.svg|\/)/s.exec(path)
    return schematic?.[0] ?? path.replace(/\.(png|svg|jpe?g|webp)$/i, '')
  }
  if (groupLayers && kind === 'manufacturing' && /(^|\/)exports\/(gerbers|dxf)\//.test(path)) {
    return path.replace(/\/(gerbers|dxf)\/.*/s, '/manufacturing-layers')
  }
  return path
}

const LABELS: [RegExp, string][] = [
  [/\/product-video$/, 'Product video'],
  [/(^|\/)renders\/schematic$/, 'Schematic'],
  [/\/manufacturing-layers$/, 'Manufacturing layers'],
  [/(^|\/)renders\/pcb$/, 'PCB drawing'],
  [/(^|\/)renders\/board\.glb$/, 'Board model'],
  [/(^|\/)renders\/top$/, 'Top view image'],
  [/(^|\/)renders\/bottom$/, 'Bottom view image'],
]

/** The most useful format stands first. */
function rank({ path }: SavedOutput): number {
  if (path.endsWith('.mp4') || path.endsWith('renders/schematic.svg')) return 0
  return path.endsWith('.svg') || path.endsWith('.webm') ? 1 : 2
}

/** The outputs with their formats, pages and, if asked for, manufacturing layers together, newest first. */
export function outputCards(outputs: readonly SavedOutput[], groupLayers = true): OutputCard[] {
  const groups = new Map<string, SavedOutput[]>()
  for (const output of outputs) {
    const key = groupOf(output, groupLayers)
    const group = groups.get(key)
    if (group) group.push(output)
    else groups.set(key, [output])
  }
  const cards = [...groups].flatMap(([key, group]): OutputCard[] => {
    if (key.endsWith('/product-video-poster') && groups.has(key.slice(0, -'-poster'.length))) return []
    const files = group.toSorted((a, b) => rank(a) - rank(b) || compareTexts(a.path, b.path))
    const primary = files[0]!
    const label = LABELS.find(([pattern]) => pattern.test(key))?.[1] ?? basename(primary.path)
    return [{ key, files, primary, time: files.map(outputTime).reduce(later), label }]
  })
  return newestFirst(
    cards,
    ({ time }) => time,
    ({ key }) => key,
  )
}

function later(a: OutputTime, b: OutputTime): OutputTime {
  if (a.ms !== b.ms) return a.ms > b.ms ? a : b
  return a.basis === 'exported' ? a : b
}

interface OutputQuery {
  kind?: OutputFilter
  /** Every word of it has to occur in the path, the board or the kind. */
  query?: string
  /** Null for the outputs of no particular board. */
  sourceId?: string | null
}

export function filterSavedOutputs(
  outputs: readonly SavedOutput[],
  { kind = 'all', query = '', sourceId }: OutputQuery,
): SavedOutput[] {
  const words = query.trim().toLocaleLowerCase().split(/\s+/)
  return outputs.filter((output) => {
    if (kind !== 'all' && output.kind !== kind) return false
    if (sourceId !== undefined && (output.sourceId ?? null) !== sourceId) return false
    const text = [output.path, output.sourceId, output.sourceName, output.kind].join(' ').toLocaleLowerCase()
    return words.every((word) => text.includes(word))
  })
}
