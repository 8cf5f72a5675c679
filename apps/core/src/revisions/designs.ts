import { messageOf } from '@orvenix/common/message-of'
import type { RevisionEntry } from '@orvenix/model/board-diff'
import { KICAD_PROJECT_PATH, KICAD_RULES_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { Refusal } from '../base/refusal.ts'
import { inWorker } from '../heavy/in-worker.ts'
import type { Board } from '../projects/boards.ts'
import { schematicBeside } from '../projects/imported-board.ts'
import type { ReadableProject } from '../projects/project.ts'
import { readManifest } from '../projects/projects.ts'
import { type CommittedFiles, committedFiles, designCommits } from './commits.ts'
import { readBlob } from './git.ts'
import { type KnownPoint, savedFile, savedPoint, savedPoints } from './saved-points.ts'

/** A board with its schematic as they are, or as they were. */
export interface DesignRevision extends RevisionEntry {
  pcb: string
  schematic: string
  settings: string
  /** Whether what isn't here wasn't there: a saved point may hold the board alone. */
  isWhole: boolean
  /** A file by its path in the board's folder, if it is there. */
  read: (path: string) => Promise<Buffer | undefined>
}

const OWN = { pcb: PCB_PATH, schematic: SCHEMATIC_PATH, settings: KICAD_PROJECT_PATH }

const CURRENT: RevisionEntry = { ref: 'worktree', title: 'Current files' }

/** What a board can be compared with: its current files first, then saved points and commits, the newest first. */
export async function designRevisions(
  { project, prefix }: Board<ReadableProject>,
  limit: number,
): Promise<{ revisions: RevisionEntry[]; problems: string[] }> {
  const { points: allPoints, problems } = await savedPoints(project)
  const commits = await designCommits(project.folder, prefix, limit).catch((error: unknown) => {
    problems.push(messageOf(error))
    return []
  })
  const points = allPoints.filter(({ files }) => [PCB_PATH, SCHEMATIC_PATH].some((path) => prefix + path in files))
  const older = [
    ...points.map((point) => ({ ...pointEntry(point), date: point.savedAt })),
    ...commits.map(({ sha, title, date }) => ({ ref: sha, title, date })),
  ].toSorted((a, b) => Date.parse(b.date) - Date.parse(a.date))
  const shown = older.slice(0, limit - 1).map(({ ref, title }) => ({ ref, title }))
  return { revisions: [CURRENT, ...shown], problems }
}

/** Points are often saved under the same label, and where there is little room only the beginning shows. */
export function pointEntry({ id, label, savedAt }: Pick<KnownPoint, 'id' | 'label' | 'savedAt'>): RevisionEntry {
  const time = new Date(savedAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
  return { ref: `saved:${id}`, title: `${time} · ${label}` }
}

/** The revision that a caller names. */
export async function designRevision(board: Board<ReadableProject>, ref: string): Promise<DesignRevision> {
  const { project, prefix } = board
  if (ref === CURRENT.ref) {
    return { ...CURRENT, ...OWN, isWhole: true, read: async (path) => (await board.find(path))?.data }
  }
  const id = /^saved:(.+)$/s.exec(ref)?.[1]
  const point = id && (await savedPoint(project, id))
  if (point) {
    const read = async (path: string) =>
      Object.hasOwn(point.files, prefix + path) ? savedFile(project, point, prefix + path) : undefined
    return { ...pointEntry(point), ...OWN, isWhole: false, read }
  }
  const commit = /^(?:HEAD|[a-fA-F\d]{7,40})$/.test(ref) && (await committedFiles(project.folder, ref))
  if (commit) return committedDesign(board, commit)
  const reason = ref === 'HEAD' ? 'has no commits yet' : `has no revision "${ref}"`
  throw new Refusal(404, 'revision_not_found', `This board ${reason}. Choose another one.`)
}

const filesOf = (pcb: string) => ({
  pcb,
  schematic: schematicBeside(pcb),
  settings: pcb.replace(/\.kicad_pcb$/i, '.kicad_pro'),
})

/** Until the project's own board is committed, that is the board of which it is a copy. */
async function committedDesign(
  { project, prefix }: Board<ReadableProject>,
  { sha, title, blobs }: CommittedFiles,
): Promise<DesignRevision> {
  const manifest = prefix === '' ? await readManifest(project.folder) : undefined
  const designs = [OWN, ...(manifest?.importedBoard ? [filesOf(manifest.importedBoard.path)] : [])]
  const files = designs.find(({ pcb, schematic }) => [pcb, schematic].some((path) => blobs.has(prefix + path)))
  if (!files) throw new Refusal(404, 'revision_not_found', `Commit ${sha.slice(0, 8)} doesn't have this board.`)
  const read = async (path: string) => {
    const blob = blobs.get(prefix + path)
    if (!blob) return undefined
    const data = await readBlob(project.folder, blob)
    if (data) return data
    throw new Refusal(422, 'damaged_commit', `Git can't read ${path} of commit ${sha.slice(0, 8)}, "${title}".`)
  }
  return { ref: sha, title, ...files, isWhole: true, read }
}

/** The files of a board's design as they are now: what a saved point has to hold for all of it to be compared. */
export async function designFiles(board: Board<ReadableProject>, signal: AbortSignal): Promise<string[]> {
  const read = async (path: string) => (await board.find(path))?.data.toString()
  // Of a schematic that can't be read, what there is of it is kept all the same.
  const sheets = await inWorker('listSheets', {}, signal, { read }).catch(() => [SCHEMATIC_PATH])
  signal.throwIfAborted()
  const settings = [KICAD_PROJECT_PATH, KICAD_RULES_PATH]
  const paths = [PCB_PATH, ...sheets, ...settings].map((path) => board.prefix + path)
  const found = await Promise.all(paths.map((path) => board.project.find(path)))
  const files = paths.filter((_path, index) => found[index])
  const hasDesign = files.some((path) => /\.kicad_(?:pcb|sch)$/.test(path)) // settings alone are none
  return hasDesign ? files : []
}
