import { messageOf } from '@orvenix/common/message-of'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectDetail, ProjectManifest } from '@orvenix/model/projects'
import type { CoreClient } from '../../../data/connection/client.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import type { PlacementSource } from './placement-source.ts'

/** The board that was exported from a draft last. */
export interface PlacementCandidate {
  path: string
  sha256: string
  /** That of the draft's history at the time. */
  revision: number
  widthMm: number
  heightMm: number
}

export type WorkingCopyCore = Pick<
  CoreClient,
  'getProject' | 'createProject' | 'updateProject' | 'readFileBlob' | 'writeFile'
>

interface Order {
  source: PlacementSource
  candidate: PlacementCandidate
  name: string
  onProgress?: (done: number, total: number) => void
}

export class PlacementCopyError extends Error {
  /** The project that was made before the copy failed. */
  readonly projectId: string | undefined

  constructor(cause: unknown, projectId: string | undefined) {
    const kept = projectId ? ` Working copy ${projectId} was kept for inspection; the original is unchanged.` : ''
    super(messageOf(cause) + kept, { cause })
    this.projectId = projectId
  }
}

const MAX_FILES = 1000
const MAX_BYTES = 64 * 1024 * 1024
/** Of a project's name, in characters. */
export const MAX_COPY_NAME = 80

/** What is made from the design, or belongs to the folder in which it lies. */
const LEFT_OUT = new Set([
  '.git',
  '.orvenix',
  'node_modules',
  '__pycache__',
  'placement',
  'renders',
  'reports',
  'exports',
])

/** The files of a project that a working copy takes along. */
export const placementWorkingFiles = (files: ProjectDetail['files']): ProjectDetail['files'] =>
  files.filter(
    ({ path }) =>
      !path.split('/').some((name) => LEFT_OUT.has(name)) &&
      !/(^|\/)(orvenix\.json|\.ds_store)$/i.test(path) &&
      !/\.(lck|kicad_prl)$/i.test(path),
  )

/** What a working copy says of itself in its project. */
const RECORD_PATH = 'placement/working-copy.json'
const STATUS = 'unrouted; source dependencies, electrical parity and manufacturing readiness require fresh checks'

interface CopiedFile {
  path: string
  sha256: string
}

/**
 * Makes a project of its own from that of a draft, with the exported board in place of the saved one. Everything is read
 * twice: what others save meanwhile must not end up in the copy by halves.
 */
export async function createPlacementWorkingCopy(core: WorkingCopyCore, order: Order): Promise<ProjectDetail> {
  let copy: ProjectDetail | undefined
  try {
    const { source, candidate } = order
    const name = checkedName(order)
    const { manifest, files } = await readSource(core, source)
    const exported = await readBoards(core, order)

    copy = await core.createProject(name)
    // Whatever happens from here on, nobody takes it for a whole copy.
    await core.updateProject(copy.id, { name: `${copy.name} (incomplete)` })
    const copied = await copyFiles(core, order, files, copy.id)
    await checkUnchanged(core, order, copied)

    await core.writeFile(copy.id, source.path, exported)
    if ((await digestOf(core, copy.id, source.path)) !== candidate.sha256) {
      throw new Error('Could not verify the working PCB after writing it.')
    }
    await core.writeFile(copy.id, RECORD_PATH, recordOf(order, copied))
    await core.updateProject(copy.id, { name: copy.name, manifest: manifestOfCopy(manifest, order) })
    return copy
  } catch (error) {
    throw new PlacementCopyError(error, copy?.id)
  }
}

function checkedName({ name, candidate }: Order): string {
  const trimmed = name.trim()
  if (!trimmed || trimmed.length > MAX_COPY_NAME) throw new Error('Choose a project name between 1 and 80 characters.')
  const isSized = [candidate.widthMm, candidate.heightMm].every((mm) => Number.isFinite(mm) && mm > 0)
  if (!isSized) throw new Error('Export a new copy to record its dimensions before continuing.')
  return trimmed
}

async function readSource(core: WorkingCopyCore, source: PlacementSource) {
  const project = await core.getProject(source.projectId)
  const files = placementWorkingFiles(project.files)
  if (!files.some(({ path }) => path === source.path)) {
    throw new Error('The original source is missing. Recheck it before continuing.')
  }
  if (files.length > MAX_FILES || files.reduce((bytes, { size }) => bytes + size, 0) > MAX_BYTES) {
    throw new Error(
      'This source set is too large for a working copy here (1,000 files / 64 MB). Ask the assistant to prepare a separate copy.',
    )
  }
  return { manifest: project.manifest, files }
}

/** Gives the exported board, if it and the saved one are still those of the draft. */
async function readBoards(core: WorkingCopyCore, { source, candidate }: Order): Promise<Blob> {
  const [saved, exported] = await Promise.all([
    core.readFileBlob(source.projectId, source.path),
    core.readFileBlob(source.projectId, candidate.path),
  ])
  if ((await sha256Blob(saved)) !== source.sha256) {
    throw new Error('The original PCB changed. Reopen Placement before creating a working copy.')
  }
  if ((await sha256Blob(exported)) !== candidate.sha256) {
    throw new Error('The exported copy changed. Export and review a new copy first.')
  }
  return exported
}

async function copyFiles(core: WorkingCopyCore, order: Order, files: { path: string }[], copyId: string) {
  const { source, onProgress } = order
  const copied: CopiedFile[] = []
  for (const { path } of files) {
    const file = await core.readFileBlob(source.projectId, path)
    const sha256 = await sha256Blob(file)
    if (path === source.path && sha256 !== source.sha256) {
      throw new Error('The original PCB changed while copying. The partial copy was not activated.')
    }
    await core.writeFile(copyId, path, file)
    copied.push({ path, sha256 })
    onProgress?.(copied.length, files.length)
  }
  return copied
}

async function checkUnchanged(core: WorkingCopyCore, { source, candidate }: Order, copied: CopiedFile[]) {
  for (const { path, sha256 } of copied) {
    if ((await digestOf(core, source.projectId, path)) !== sha256) {
      throw new Error(`Source changed while copying: ${path}. The partial copy was not activated.`)
    }
  }
  if ((await digestOf(core, source.projectId, candidate.path)) !== candidate.sha256) {
    throw new Error('The exported PCB changed during copying. The partial copy was not activated.')
  }
  const now = placementWorkingFiles((await core.getProject(source.projectId)).files)
  if (sortedPaths(now) !== sortedPaths(copied)) {
    throw new Error('The source file set changed while copying. The partial copy was not activated.')
  }
}

const sortedPaths = (files: { path: string }[]): string => JSON.stringify(files.map(({ path }) => path).toSorted())

const digestOf = async (core: WorkingCopyCore, projectId: string, path: string): Promise<string> =>
  sha256Blob(await core.readFileBlob(projectId, path))

/**
 * Whether a working copy of the board is still a copy of the shared board from which its project came, so that it can be
 * published there.
 */
export function keepsSharedBoard(
  { path, sourceId }: Pick<PlacementSource, 'path' | 'sourceId'>,
  { contributionSource: shared, contributions }: ProjectManifest,
): boolean {
  const base = contributions?.['main']
  if (sourceId || path !== PCB_PATH || !shared || !base) return false
  return (['apiOrigin', 'projectId', 'boardId'] as const).every((field) => base[field] === shared[field])
}

function manifestOfCopy(original: ProjectManifest, { source, candidate }: Order): Partial<ProjectManifest> {
  const { board, contributionSource, contributions } = original
  return {
    board: { ...board, widthMm: candidate.widthMm, heightMm: candidate.heightMm },
    ...(keepsSharedBoard(source, original) && {
      contributionSource,
      contributions: { main: contributions!['main']! },
    }),
  }
}

const recordOf = ({ source, candidate }: Order, sourceFiles: CopiedFile[]): string =>
  `${JSON.stringify(
    {
      contract: 'tallvine.placement-working-copy.v1',
      original: source,
      candidate,
      sourceFiles,
      createdAt: new Date().toISOString(),
      status: STATUS,
    },
    null,
    2,
  )}\n`
