import { compareTexts } from '@orvenix/common/collate'
import { directoryPrefix, isPortablePath, ownerOfPath } from '@orvenix/common/project-paths'
import type { ZipEntry } from '@orvenix/common/zip'
import { ASSEMBLY_MANIFEST_PATH, type ProjectBoardSources } from '@orvenix/model/assembly'
import { BOARD_COMMENTS_PATH } from '@orvenix/model/comments'
import { PROJECT_PARTS_FILE } from '@orvenix/model/offboard-parts'
import { NOTES_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import type { CoreClient } from '../../../data/connection/client.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { savedOutputs } from './saved-outputs.ts'

/** In bytes. All of a download is in memory at once. */
export const OUTPUT_DOWNLOAD_LIMIT = 200 * 1024 * 1024
const FILE_LIMIT = 500

/** The bytes of the chosen files as they are at one moment, for one download. Where it refuses, its message says why. */
export async function readOutputSelection(
  client: Pick<CoreClient, 'readFileBlob' | 'outputReceipts'>,
  projectId: string,
  selection: readonly Pick<FileEntry, 'path' | 'size'>[],
): Promise<ZipEntry[]> {
  const sizes = new Map(selection.map(({ path, size }) => [path, size]))
  if (sizes.size === 0) throw new Error('Select at least one output to download.')
  const listed = [...sizes.values()].reduce((sum, size) => sum + size, 0)
  if (sizes.size > FILE_LIMIT || listed > OUTPUT_DOWNLOAD_LIMIT) {
    throw new Error(
      'This selection is too large for one download. Choose fewer files (up to 200 MB). The saved files are unchanged.',
    )
  }
  if (![...sizes.keys()].every(isPortablePath)) {
    throw new Error('One selected output has an invalid project path. Refresh the library before downloading.')
  }

  const files: [name: string, file: Blob][] = []
  let received = 0
  for (const name of sizes.keys()) {
    const file = await client.readFileBlob(projectId, name)
    received += file.size
    if (received > OUTPUT_DOWNLOAD_LIMIT) {
      throw new Error('These files grew beyond 200 MB. Choose fewer outputs to download.')
    }
    files.push([name, file])
  }
  const { digests } = await client.outputReceipts(projectId, [...sizes.keys()])
  const entries: ZipEntry[] = []
  for (const [name, file] of files) {
    // Somebody who exports meanwhile would have the layers of two boards in one package.
    if ((await sha256Blob(file)) !== digests[name]) {
      throw new Error(`${name} was saved anew while these files were read. Download them again.`)
    }
    entries.push({ name, data: new Uint8Array(await file.arrayBuffer()) })
  }
  return entries
}

export interface ReviewPackageOptions {
  /** Saved images, videos, models and exports. */
  outputs: boolean
  /** Native design files and the board's own libraries. */
  sources: boolean
  /** Project notes and comments. */
  notes: boolean
  /** Saved checks and comparisons of revisions. */
  checks: boolean
}

/** They say what the project is, so they are in every package. */
const DEFINITION = ['orvenix.json', ASSEMBLY_MANIFEST_PATH]
const NOTES = [NOTES_PATH, BOARD_COMMENTS_PATH]
const SOURCES = ['circuit.netlist.json', PROJECT_PARTS_FILE, 'fp-lib-table', 'sym-lib-table']

/** Which files of a project a review package holds. */
export function reviewPackageFiles(
  files: readonly FileEntry[],
  { mode, sources }: Pick<ProjectBoardSources, 'mode' | 'sources'>,
  options: ReviewPackageOptions,
): FileEntry[] {
  const isAssembly = mode === 'assembly'
  const outputs = new Set(
    options.outputs ? savedOutputs(files, isAssembly ? sources : []).map((output) => output.path) : [],
  )
  const boards = isAssembly
    ? sources.flatMap(({ source, status }) =>
        source.location === 'project'
          ? [{ directory: source.directory, isAvailable: status === 'available' || status === 'missing' }]
          : [],
      )
    : [{ directory: '.', isAvailable: true }]

  const isIncluded = (path: string): boolean => {
    if (!isPortablePath(path)) return false
    if (outputs.has(path) || DEFINITION.includes(path)) return true
    if (options.notes && NOTES.includes(path)) return true
    const board = ownerOfPath(path, boards)
    return Boolean(board?.isAvailable) && isOfBoard(path.slice(directoryPrefix(board!.directory).length), options)
  }
  return files.filter(({ path }) => isIncluded(path)).toSorted((a, b) => compareTexts(a.path, b.path))
}

/** Whether the package takes a file of a board's directory. */
function isOfBoard(path: string, { notes, sources, checks }: ReviewPackageOptions): boolean {
  if (notes && NOTES.includes(path)) return true
  if (sources && SOURCES.includes(path)) return true
  if (sources && !/(^|\/)\./.test(path) && /\.kicad_(pcb|sch|pro|dru|sym|mod)$/i.test(path)) return true
  return (
    checks &&
    (/^reports\/(drc|erc|board-diff|schematic-sync|checks)\.(json|md)$/.test(path) ||
      /^renders\/diff\/.+\.svg$/s.test(path))
  )
}
