import { sha256 } from '@orvenix/common/node/sha256'
import { Hash } from '@orvenix/model/fields'
import { ProjectShareSnapshot, SharedBoard } from '@orvenix/model/sharing'
import * as z from 'zod'
import { type CloudDraft, type CloudFiles, cloudRecord } from './cloud.ts'
import { type ShownBoard, snapshotRoom } from './shown-project.ts'

/** A published board. Its pictures are files of their own, named by their digests: what hasn't changed isn't sent again. */
export const PublishedBoard = z.strictObject({
  state: SharedBoard,
  preview: Hash.optional(),
  model: Hash.optional(),
})
export type PublishedBoard = z.infer<typeof PublishedBoard>

export const PublishedPage = z.strictObject({
  name: ProjectShareSnapshot.shape.name,
  capturedAt: ProjectShareSnapshot.shape.capturedAt,
  boards: z.array(PublishedBoard),
})
export type PublishedPage = z.infer<typeof PublishedPage>

const PAGES = cloudRecord(PublishedPage)
const pagePath = (projectId: string) => `pages/${projectId}/page.json`
const picturePath = (projectId: string, digest: string) => `pages/${projectId}/${digest}`

/** What the page of a team project shows. */
export const readPage = (files: CloudFiles, projectId: string): Promise<PublishedPage | undefined> =>
  PAGES.read(files, pagePath(projectId))

/**
 * A picture or model that the page names. It is in memory once for all who are loading it: whoever has the link can ask for it
 * as often as he likes, and take his time.
 */
export async function readPicture(files: CloudFiles, projectId: string, digest: string): Promise<Buffer | undefined> {
  const path = picturePath(projectId, digest)
  const held = inMemory.get(path)?.deref()
  if (held) return held
  const reading = beingRead.get(path) ?? files.read(path).finally(() => beingRead.delete(path))
  beingRead.set(path, reading)
  const data = await reading
  if (data) inMemory.set(path, new WeakRef(data))
  return data
}

const inMemory = new Map<string, WeakRef<Buffer>>()
const beingRead = new Map<string, Promise<Buffer | undefined>>()

/** Saves the board's pictures, for a page that will show it. */
export function publishBoard(
  draft: CloudDraft,
  projectId: string,
  { state, preview, model }: ShownBoard,
): PublishedBoard {
  const save = (data: Buffer | undefined) => {
    if (!data) return undefined
    const digest = sha256(data)
    draft.write(picturePath(projectId, digest), data)
    return digest
  }
  return { state, preview: save(preview), model: save(model) }
}

/** Replaces the page, or takes it away. Pictures that no board shows any more go, too. */
export async function writePage(draft: CloudDraft, projectId: string, page: PublishedPage | undefined): Promise<void> {
  const before = await readPage(draft, projectId)
  if (page) PAGES.write(draft, pagePath(projectId), page)
  else draft.remove(pagePath(projectId))
  const shown = new Set(picturesOf(page))
  for (const digest of picturesOf(before)) if (!shown.has(digest)) draft.remove(picturePath(projectId, digest))
}

const picturesOf = (page: PublishedPage | undefined) =>
  (page?.boards ?? []).flatMap(({ preview, model }) => [preview, model].filter((digest) => digest !== undefined))

/**
 * Published boards with their pictures. Several people have published them, so together they may be more than a snapshot takes:
 * then the last models are left out.
 */
export async function loadBoards(
  files: CloudFiles,
  projectId: string,
  boards: PublishedBoard[],
): Promise<ShownBoard[]> {
  const takeRoom = snapshotRoom()
  const load = async (digest: string | undefined) => {
    const file = digest && (await readPicture(files, projectId, digest))
    return file && takeRoom(file.length) ? file : undefined
  }
  const loaded: ShownBoard[] = []
  for (const { state, preview } of boards) loaded.push({ state, preview: await load(preview) })
  for (const [index, { model }] of boards.entries()) loaded[index]!.model = await load(model)
  return loaded
}
