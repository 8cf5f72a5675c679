import { randomUUID } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { gunzip, gzip } from 'node:zlib'
import { sha256 } from '@orvenix/common/node/sha256'
import { SavedPoint, SAVED_POINTS_FOLDER } from '@orvenix/model/saved-points'
import { timestamp } from '../base/clock.ts'
import type { Project, ReadableProject } from '../projects/project.ts'
import { recordAt } from '../projects/record-file.ts'
import { inTime } from '../projects/silent-drives.ts'
import { Refusal } from '../base/refusal.ts'

// Each saved point is a folder of its own, and nothing in it is ever written again: a damaged one stays as it is for whoever
// can repair it.

const ABOUT = 'point.json'
/** Boards are five times as large as packed ones. What somebody else has packed may unfold to a thousand times its size. */
const MOST_TIMES = 30
const ALWAYS_UNFOLDED = 64 * 1024 * 1024
const packed = (id: string, path: string) => `${SAVED_POINTS_FOLDER}/${id}/files/${path}.gz`

export interface KnownPoint extends SavedPoint {
  id: string
}

/** By project and id, what was read once: a long history opens without reading all of it again. */
const read = new WeakMap<ReadableProject, Map<string, KnownPoint>>()

/** All saved points of the project, the oldest first, and why others can't be read. */
export async function savedPoints(project: ReadableProject): Promise<{ points: KnownPoint[]; problems: string[] }> {
  const [points, problems]: [KnownPoint[], string[]] = [[], []]
  const look = () => readdir(join(project.folder, SAVED_POINTS_FOLDER))
  const ids = await inTime(project.folder, () =>
    look().catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') problems.push(`The folder ${SAVED_POINTS_FOLDER} can't be read.`)
      return []
    }),
  )
  const known = read.get(project) ?? new Map<string, KnownPoint>()
  read.set(project, known)
  for (const id of ids) {
    try {
      const point = known.get(id) ?? (await savedPoint(project, id))
      if (!point) continue
      known.set(id, point)
      points.push(point)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      problems.push(error.message)
    }
  }
  return { points: points.toSorted((a, b) => Date.parse(a.savedAt) - Date.parse(b.savedAt)), problems }
}

/** Nothing for one whose saving was cut short: what it is comes last. */
export async function savedPoint(project: ReadableProject, id: string): Promise<KnownPoint | undefined> {
  const point = await recordAt(project, `${SAVED_POINTS_FOLDER}/${id}/${ABOUT}`, SavedPoint)
  return point && { id, ...point.record }
}

/** A file as it was at a saved point. */
export async function savedFile(project: ReadableProject, point: KnownPoint, path: string): Promise<Buffer> {
  const file = await project.read(packed(point.id, path))
  const maxOutputLength = Math.max(ALWAYS_UNFOLDED, MOST_TIMES * file.length)
  const data = await promisify(gunzip)(file, { maxOutputLength }).catch(() => undefined)
  if (data && sha256(data) === point.files[path]) return data
  throw new Refusal(
    422,
    'damaged_point',
    `The saved point "${point.label}" is damaged: ${packed(point.id, path)} is missing or no longer what was saved.`,
  )
}

/** Saves the files of a design as they are now, unless its last point has just the same ones. */
export const savePoint = (
  project: Project,
  label: string,
  paths: string[],
): Promise<{ created: boolean; point: Pick<KnownPoint, 'id' | 'label' | 'savedAt'> }> =>
  project.change(async (writer) => {
    const files = await Promise.all(paths.map(async (path) => ({ path, data: await project.read(path) })))
    const { points } = await savedPoints(project)
    const last = points.findLast((point) => paths[0]! in point.files)
    const hasSameFiles = last && Object.keys(last.files).length === files.length // one may be gone since
    if (hasSameFiles && (await holds(project, last, files))) return { created: false, point: last }
    const point = { id: randomUUID(), label, savedAt: timestamp() }
    const contents = await pointFiles(point.id, { ...point, files })
    try {
      for (const [path, content] of contents) await writer.write(path, content)
    } catch (error) {
      const begun = join(project.folder, SAVED_POINTS_FOLDER, point.id)
      await rm(begun, { recursive: true, force: true }).catch(() => {}) // what went wrong first says more
      throw error
    }
    return { created: true, point }
  })

/** The files of a saved point, in the order in which they have to be written. */
export async function pointFiles(
  id: string,
  { label, savedAt, files }: Pick<SavedPoint, 'label' | 'savedAt'> & { files: { path: string; data: Uint8Array }[] },
): Promise<(readonly [path: string, content: Uint8Array | string])[]> {
  const contents = files.map(async ({ path, data }) => [packed(id, path), await promisify(gzip)(data)] as const)
  const hashes = Object.fromEntries(files.map(({ path, data }) => [path, sha256(data)]))
  const point: SavedPoint = { label, savedAt, files: hashes }
  const about = `${SAVED_POINTS_FOLDER}/${id}/${ABOUT}`
  return [...(await Promise.all(contents)), [about, `${JSON.stringify(point, null, 2)}\n`]]
}

async function holds(project: Project, point: KnownPoint, files: { path: string; data: Buffer }[]): Promise<boolean> {
  for (const { path, data } of files) {
    const saved = await savedFile(project, point, path).catch(() => undefined)
    if (!saved?.equals(data)) return false
  }
  return true
}
