import { messageOf } from '@orvenix/common/message-of'
import { sha256 } from '@orvenix/common/node/sha256'
import { changeAfter, changedAt, earlierFolder, PCB_PATH } from '@orvenix/model/project-files'
import type { ReadableProject } from '../projects/project.ts'
import { readManifest } from '../projects/projects.ts'
import { Refusal } from '../base/refusal.ts'
import { commitsOf, type FileCommit } from './commits.ts'
import { blobName, readBlob } from './git.ts'
import { type KnownPoint, savedFile, savedPoint, savedPoints } from './saved-points.ts'

/** A board as it is, or as it was. */
export interface Revision {
  /** What callers name it by. */
  ref: string
  kind: 'worktree' | 'saved' | 'git' | 'export' | 'file'
  title: string
  date?: string
  /** Revisions with the same one hold the same board. */
  content: string
  read(): Promise<Buffer>
}

/** The revisions of a board that can be listed, the oldest first and the current one last. */
export interface BoardHistory {
  revisions: Revision[]
  /** Whether older ones are left out. */
  truncated: boolean
  /** Why saved points or commits can't be read. */
  problems: string[]
}

/** `all`: also the states that tools have kept before they changed the board, which nobody has chosen. */
export async function boardHistory(
  project: ReadableProject,
  pcbPath: string,
  limit: number,
  all = false,
): Promise<BoardHistory> {
  const problems: string[] = []
  const [saved, commits, exported, kept] = await Promise.all([
    savedPoints(project),
    committed(project, pcbPath, limit).catch((error: unknown) => {
      problems.push(messageOf(error))
      return []
    }),
    exportedBoards(project, pcbPath),
    all ? keptBoards(project, pcbPath) : [],
  ])
  const points = saved.points.flatMap((point) => savedRevision(project, point, pcbPath) ?? [])
  const chosen = [...commits, ...exported, ...points]
  const known = new Set(chosen.map(({ content }) => content))
  const older = [...chosen, ...kept.filter(({ content }) => !known.has(content))].toSorted(
    (a, b) => Date.parse(a.date ?? '') - Date.parse(b.date ?? ''),
  )
  const shown = older.slice(Math.max(0, older.length - limit + 1))
  return {
    revisions: [...shown, await currentRevision(project, pcbPath)],
    truncated: shown.length < older.length,
    problems: [...saved.problems, ...problems],
  }
}

/** The revision that a caller names. */
export async function revisionNamed(project: ReadableProject, pcbPath: string, ref: string): Promise<Revision> {
  const [, kind, name = ''] = /^(saved|file|export):(.+)$/s.exec(ref) ?? []
  if (ref === 'worktree') return currentRevision(project, pcbPath)
  if (kind === 'file') return fileRevision(project, 'file', name)
  if (kind === 'export') return fileRevision(project, 'export', name)
  if (kind === 'saved') {
    const point = await savedPoint(project, name)
    const revision = point && savedRevision(project, point, pcbPath)
    if (revision) return revision
  } else if (/^[a-f\d]{7,40}$/i.test(ref)) {
    const [commit] = await committed(project, pcbPath, 1, ref)
    if (commit) return commit
  }
  throw new Refusal(404, 'revision_not_found', `${pcbPath} has no revision "${ref}".`)
}

async function currentRevision(project: ReadableProject, pcbPath: string): Promise<Revision> {
  return {
    ...(await fileRevision(project, 'file', pcbPath)),
    ref: 'worktree',
    kind: 'worktree',
    title: 'Current files',
  }
}

async function fileRevision(project: ReadableProject, kind: 'file' | 'export', path: string): Promise<Revision> {
  const content = await project.sha256(path)
  if (!content) throw new Refusal(404, 'file_not_found', `"${path}" does not exist.`)
  return { ref: `${kind}:${path}`, kind, title: path, content, read: () => project.read(path) }
}

function savedRevision(project: ReadableProject, point: KnownPoint, path: string): Revision | undefined {
  const content = point.files[path]
  if (!content) return undefined
  const { id, label, savedAt } = point
  const read = () => savedFile(project, point, path)
  return { ref: `saved:${id}`, kind: 'saved', title: label, date: savedAt, content, read }
}

/** The commits of a board, the oldest first. Until it is committed itself, those of the board of which it is a copy. */
async function committed(project: ReadableProject, path: string, most: number, last?: string): Promise<Revision[]> {
  const { folder } = project
  const nameOf = (sha: string) => [folder, path, sha].join('\0')
  const listed = last && listedCommits.get(nameOf(last))
  let commits = listed ? [listed] : await commitsOf(folder, path, most, last)
  const original = path === PCB_PATH && commits.length === 0 && (await readManifest(folder))?.importedBoard?.path
  if (original) commits = await commitsOf(folder, original, most, last)
  for (const commit of commits) listedCommits.set(nameOf(commit.sha), commit)
  const current = await currentBlob(project, path, commits[0]?.blob)
  return commits.toReversed().map(({ sha, title, date, blob, isTooLarge }) => {
    const content = blob === current?.blob ? current.content : blob
    const read = async () => {
      const data = isTooLarge ? undefined : await readBlob(folder, blob)
      if (data) return data
      throw new Refusal(422, 'damaged_commit', `Git can't read the board of commit ${sha.slice(0, 8)}, "${title}".`)
    }
    return { ref: sha, kind: 'git', title, date, content, read }
  })
}

/** By folder, board and name. A commit never changes, and to ask Git again holds up whoever compares two of them. */
const listedCommits = new Map<string, FileCommit>()

/** What Git calls a board as it is: most often that is the last commit's, and need not be read twice. */
async function currentBlob(project: ReadableProject, path: string, like: string | undefined) {
  const content = like && (await project.sha256(path))
  if (!content) return undefined
  const known = blobNames.get(content)
  if (known) return { content, blob: known }
  const data = await project.read(path)
  const [hash, blob] = [sha256(data), blobName(data, like)]
  blobNames.set(hash, blob)
  return { content: hash, blob }
}

/** By the hashes of the same files. */
const blobNames = new Map<string, string>()

/** Boards that were exported from the folder of this one. */
async function exportedBoards(project: ReadableProject, path: string): Promise<Revision[]> {
  const folder = `${path.slice(0, path.lastIndexOf('/') + 1)}exports/`
  const found = (await project.files()).filter(
    (file) => file.path.startsWith(folder) && /\.kicad_pcb$/i.test(file.path),
  )
  return Promise.all(
    found.map(async (file) => ({ ...(await fileRevision(project, 'export', file.path)), date: file.mtime })),
  )
}

/** The board as it was before tools have replaced it. */
async function keptBoards(project: ReadableProject, path: string): Promise<Revision[]> {
  const found = (await project.files()).flatMap((file) => {
    const folder = earlierFolder(file.path)
    return folder !== undefined && file.path === `${folder}/${path}` ? [{ path: file.path, folder }] : []
  })
  return Promise.all(
    found.map(async ({ path: kept, folder }) => ({
      ...(await fileRevision(project, 'file', kept)),
      title: `Before ${changeAfter(folder)}`,
      date: changedAt(folder),
    })),
  )
}
