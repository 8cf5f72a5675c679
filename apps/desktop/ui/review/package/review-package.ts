/*
 * Turns a list of chosen files into the entries of a review ZIP and a name to save it under. The
 * files are read first, then the board sources are looked up again and compared with those the
 * list was based on. Only if they agree is an index written from the entries and put at the end.
 */
import type { ZipEntry } from '@orvenix/common/zip'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { FileEntry } from '@orvenix/model/projects'
import type { CoreClient } from '../../../data/connection/client.ts'
import { readOutputSelection, type ReviewPackageOptions } from '../../outputs/saved/download-selection.ts'

export const DEFAULT_OPTIONS: ReviewPackageOptions = { outputs: true, sources: false, notes: true, checks: true }

const INDEX_PATH = 'review-package.json'
const PURPOSE =
  'Review of selected saved files; not a validated manufacturing release or a complete dependency archive.'
/**
 * Counts the project's part alone. With the text before and after it a file name reaches at most
 * 80 characters.
 */
const LONGEST_NAME = 60

/** What a package says of itself. */
interface ReviewPackageIndex {
  project: string
  createdAt: string
  purpose: typeof PURPOSE
  sourceMode: ProjectBoardSources['mode']
  /**
   * Null on both sides counts as unchanged.
   */
  manifestSha256: string | null
  files: string[]
  options: ReviewPackageOptions
}

/**
 * A run of other characters becomes a single dash: "My board / rev B" gives "My-board-rev-B". An
 * empty or undefined name becomes "project".
 */
export function reviewPackageName(project: string | undefined): string {
  const name = (project || 'project').replace(/[^A-Za-z0-9._-]+/g, '-').slice(0, LONGEST_NAME)
  return `Tallvine-${name}-review.zip`
}

interface Order {
  projectId: string
  files: readonly FileEntry[]
  /** The boards to which the files belonged when they were listed. */
  sources: ProjectBoardSources
  options: ReviewPackageOptions
}

type Reader = Pick<CoreClient, 'readFileBlob' | 'outputReceipts' | 'getProject' | 'inspectBoardSources'>

/** Everything that a package holds, its index last, and the name under which it is saved. */
export async function readReviewPackage(client: Reader, order: Order): Promise<{ name: string; entries: ZipEntry[] }> {
  const { projectId, files, sources, options } = order
  const entries = await readOutputSelection(client, projectId, files)
  // Must come after the reading, so that a change made while the files were being read is noticed
  // too.
  const [now, project] = await Promise.all([client.inspectBoardSources(projectId), client.getProject(projectId)])
  if (now.mode !== sources.mode || now.manifestSha256 !== sources.manifestSha256) {
    throw new Error('Board ownership changed while preparing the package. Review the sources and try again.')
  }
  // Picked one by one, so that the index holds these four options and nothing else that the object
  // may carry.
  const { outputs, sources: design, notes, checks } = options
  const index: ReviewPackageIndex = {
    project: project.name,
    createdAt: new Date().toISOString(),
    purpose: PURPOSE,
    sourceMode: sources.mode,
    manifestSha256: sources.manifestSha256,
    files: entries.map(({ name }) => name),
    options: { outputs, sources: design, notes, checks },
  }
  // The list of files was taken before the index is appended, so the index doesn't name itself.
  const data = new TextEncoder().encode(`${JSON.stringify(index, null, 2)}\n`)
  return { name: reviewPackageName(project.name), entries: [...entries, { name: INDEX_PATH, data }] }
}
