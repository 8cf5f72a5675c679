/*
 * Turns raw job records into what the activity views show: a title, a one-line outcome, whether
 * somebody should look, folded groups and the files a result names. A job's result is untyped, so
 * each function narrows it before use and falls back to plain text, false or an empty list when
 * the shape doesn't fit. Grouping builds on the attention check, so a job with something to look
 * at doesn't fold. The functions keep no state and leave their input unchanged.
 */
import { counted } from '@orvenix/common/counted'
import { record } from '@orvenix/common/record'
import type { Job, JobStatus } from '@orvenix/model/jobs'
import type { ToolManifestEntry } from '@orvenix/model/tools'
import { projectJobBoard, type ProjectJobRow } from '../../../data/accessors/jobs.ts'

export const STATUS: Record<JobStatus, string> = {
  queued: 'Queued',
  running: 'Working',
  done: 'Finished',
  failed: 'Failed',
  cancelled: 'Cancelled',
}

const LONGEST_ERROR = 180

/**
 * Drops the prefix only at the start, so `tool:verify_erc` and `verify_erc` count as the same
 * tool.
 */
export const toolOf = ({ kind }: Pick<Job, 'kind'>): string => kind.replace(/^tool:/, '')

export const isCheck = ({ kind }: Pick<Job, 'kind'>): boolean => /verify|drc|erc/.test(kind)

/**
 * A tool without a manifest entry or a title is named after its kind: `tool:route_run` becomes
 * "route run".
 */
export function activityTitle(job: Job, tools: readonly ToolManifestEntry[]): string {
  const tool = toolOf(job)
  return tools.find(({ name }) => name === tool)?.title ?? tool.replaceAll('_', ' ')
}

/**
 * A result that is no object, such as the text "lost", ends up as no json instead of an error.
 */
const resultJson = ({ result }: Job) => record(record(result)?.['json'])

const hasConcerns = ({ result }: Job): boolean => record(result)?.['isError'] === true

/**
 * Turns away 1.5, -1, NaN and numbers written as text, so a malformed report isn't told as a
 * count.
 */
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/** Whether the job has failed, or has found what somebody should look at. */
export function activityNeedsAttention(job: Job): boolean {
  // Settles each status but "done": failed is true; queued, running and cancelled are false. Below
  // this line the job has finished and its result decides.
  if (job.status !== 'done') return job.status === 'failed'
  if (hasConcerns(job)) return true
  const json = resultJson(job)
  const counts = record(json?.['counts'])
  if (isCheck(job) && counts) {
    // Each count is judged by itself, so a missing or malformed one doesn't hide the other. A
    // check that has counts is settled here.
    return [counts['errors'], counts['warnings']].some((count) => isCount(count) && count > 0)
  }
  return toolOf(job) === 'bom_read' && json?.['complete'] === false
}

/**
 * The type rules out an empty group, so the panel can take the first job without a check.
 */
export type ActivityGroup = [ProjectJobRow, ...ProjectJobRow[]]

/** Neighbours that have read the same go together; the order stays. */
export function activityGroups(jobs: readonly ProjectJobRow[], tools: readonly ToolManifestEntry[]): ActivityGroup[] {
  const reading = new Set(tools.filter(({ annotations }) => annotations.readOnlyHint).map(({ name }) => name))
  const groups: ActivityGroup[] = []
  let lastKey: string | null = null
  for (const job of jobs) {
    // Only finished reads without a finding may fold. Anything else gets a null key and stands
    // alone.
    const folds = job.status === 'done' && reading.has(toolOf(job)) && !activityNeedsAttention(job)
    // Written out as text because the board may be an object, and two equal objects wouldn't
    // compare as the same.
    const key = folds ? JSON.stringify([job.projectId, job.kind, projectJobBoard(job)]) : null
    if (key !== null && key === lastKey) groups.at(-1)?.push(job)
    else groups.push([job])
    // Null is stored as well, so a job that doesn't fold breaks the run: read, route, read gives
    // three groups, not two.
    lastKey = key
  }
  return groups
}

/** How the job goes or went, in a line. */
export function activityOutcome(job: Job): string {
  const { status, note, error } = job
  if (status === 'failed') {
    // The first line alone, cut to the limit. The `||` below also catches an empty first line, not
    // just a missing error.
    const reason = error?.split(/\r?\n/, 1)[0]?.slice(0, LONGEST_ERROR)
    return reason || 'Task failed. Open details for the recorded error.'
  }
  if (status === 'cancelled') return 'Task cancelled'
  // A note written by the job wins over the stock words, and an empty note counts as none.
  if (status !== 'done') return note || (status === 'queued' ? 'Waiting to start' : 'Working…')
  if (hasConcerns(job)) return 'Run finished with reported concerns. Review the result.'

  const json = resultJson(job)
  const { errors, warnings } = record(json?.['counts']) ?? {}
  if (isCheck(job) && isCount(errors) && isCount(warnings)) {
    const found = `${counted(errors, 'error')} · ${counted(warnings, 'warning')}`
    return `Saved report: ${found}. Review coverage and freshness in Checks.`
  }
  const lines = json?.['lines']
  if (toolOf(job) === 'bom_read' && Array.isArray(lines)) {
    return `${lines.length} BOM lines read${json?.['complete'] === false ? ' · incomplete source coverage' : ''}`
  }
  return 'Run finished. Review its recorded result.'
}

const PATH_FIELDS = ['path', 'modelPath', 'pngPath', 'poster', 'receiptPath', 'manifest']
const ON_A_DRIVE = /^[a-z]:[\\/]/i

/** The project's files that the job's result names. `folder` is where the project lies on the core service's computer. */
export function activityArtifacts(
  job: Job,
  projectId: string,
  folder: string,
  files: readonly { path: string }[],
): string[] {
  const json = resultJson(job)
  // The job must belong to this project and have finished. The json may also name a project,
  // itself or through its board; a different one there means that its relative paths would be
  // matched against the wrong files.
  if (job.projectId !== projectId || job.status !== 'done' || !json) return []
  if (typeof json['projectId'] === 'string' && json['projectId'] !== projectId) return []
  const board = record(json['_board'])
  if (board && board['projectId'] !== projectId) return []

  // The folder decides for the whole call whether paths follow Windows rules: slashes turned one
  // way and case ignored.
  const isWindows = ON_A_DRIVE.test(folder)
  // Ends in exactly one slash, so that `/lamp` doesn't take `/lamp2/a.svg` for one of its own.
  const root = `${(isWindows ? folder.replaceAll('\\', '/') : folder).replace(/\/+$/, '')}/`
  const comparable = (path: string) => (isWindows ? path.toLowerCase() : path)
  // For the folder `C:\Ada\Lamp`, `c:/ada/lamp/renders\board.png` gets forward slashes, matches
  // the root whatever the case and leaves `renders/board.png`. A path that doesn't start with the
  // root passes unchanged, which is how relative paths get through.
  const relative = (candidate: string) => {
    const path = isWindows && ON_A_DRIVE.test(candidate) ? candidate.replaceAll('\\', '/') : candidate
    return comparable(path).startsWith(comparable(root)) ? path.slice(root.length) : path
  }
  const listed: unknown[] = Array.isArray(json['files']) ? json['files'] : Object.values(record(json['files']) ?? {})
  const named = [...PATH_FIELDS.map((field) => json[field]), ...listed].filter((path) => typeof path === 'string')
  const known = new Set(files.map(({ path }) => path)) // none of them leads out of the project
  // Doubles go after the paths are made relative, so an absolute and a relative spelling of one
  // file count once. The named fields come before `files`, and that order matters: the first path
  // is the one that opens.
  return [...new Set(named.map(relative))].filter((path) => known.has(path))
}
