import { record } from '@orvenix/common/record'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { type Job, jobIsActive } from '@orvenix/model/jobs'
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, jobsKey, refresh } from '../connection/query-keys.ts'
import { type LiveJob, useRunsStore } from '../connection/runs-store.ts'

/** A job as lists show it. */
export interface ProjectJobRow extends Job {
  board?: BoardSourceSelection
}

/**
 * The project's jobs, active ones first, then the newest: what the core service has saved, together with what its events
 * have told since. `endpoint` is the base URL of the core service: the live jobs of others stay out.
 */
export function projectJobs(
  projectId: string,
  saved: readonly Job[],
  live: Readonly<Record<string, LiveJob>>,
  endpoint: string,
): ProjectJobRow[] {
  const rows = new Map<string, ProjectJobRow>()
  for (const job of saved) if (job.projectId === projectId) rows.set(job.id, { ...job })
  for (const job of Object.values(live)) {
    const previous = rows.get(job.jobId)
    const isOfProject = job.projectId ? job.projectId === projectId : previous
    if (job.endpoint === endpoint && isOfProject) rows.set(job.jobId, mergedJob(projectId, job, previous))
  }
  return [...rows.values()].toSorted(
    (a, b) =>
      Number(jobIsActive(b)) - Number(jobIsActive(a)) ||
      compare(b.endedAt ?? b.startedAt ?? '', a.endedAt ?? a.startedAt ?? '') ||
      compare(a.id, b.id),
  )
}

function mergedJob(projectId: string, live: LiveJob, saved?: ProjectJobRow): ProjectJobRow {
  // What has ended stays ended: the event that would say so may not have arrived.
  const status = saved && !jobIsActive(saved) ? saved.status : live.status
  const notes = jobIsActive({ status }) ? [live.note, saved?.note] : [saved?.note, live.note]
  const startedAt = Number.isFinite(live.startedAt) ? new Date(live.startedAt).toISOString() : null
  return {
    id: live.jobId,
    kind: live.kind,
    projectId,
    status,
    progress: status === 'done' ? 1 : fraction(live.progress ?? saved?.progress),
    note: notes[0] ?? notes[1] ?? null,
    error: saved?.error ?? live.error ?? null,
    result: saved?.result ?? live.result ?? null,
    startedAt: saved?.startedAt ?? startedAt,
    endedAt: saved?.endedAt ?? null,
    ...(live.board && { board: { ...live.board } }),
  }
}

const fraction = (value: number | null | undefined) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : null

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b))

/** The board on which the job works or has worked; null when it names none. */
export function projectJobBoard(job: ProjectJobRow): BoardSourceSelection | null {
  if (job.board) return BoardSourceSelection.safeParse(job.board).data ?? null
  const result = record(job.result)
  const board = record(record(result?.json)?._board ?? result?._board)
  if (!board?.projectId || board.projectId !== job.projectId) return null
  const { sourceId, manifestSha256 } = board
  return BoardSourceSelection.safeParse({ sourceId, manifestSha256 }).data ?? null
}

/** The newest active jobs that make the board's 3D model and its product video. */
export function activeModelOutputJobs(rows: readonly ProjectJobRow[], board?: BoardSourceSelection | null) {
  const active = rows.filter((job) => {
    const jobBoard = projectJobBoard(job)
    return jobIsActive(job) && (!jobBoard || jobBoard.sourceId === board?.sourceId)
  })
  return {
    model: active.find(({ kind }) => kind === 'render_glb' || kind === 'glb'),
    video: active.find(({ kind }) => kind === 'render_product_video' || kind === 'video'),
  }
}

/** The jobs that the core service has saved, read again while one of them is active. */
export function useJobs(enabled = true, projectId?: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: [...jobsKey, client.baseUrl, projectId || null],
    queryFn: () => client.listJobs(projectId),
    enabled,
    refetchInterval: ({ state }) => (state.data?.some(jobIsActive) ? 2000 : false),
  })
}

/** Whether the board's 3D model and its product video are being made. */
export function useModelOutputActivity(projectId: Id, board?: BoardSourceSelection | null) {
  const { baseUrl } = useCoreClient()
  const live = useRunsStore((runs) => runs.jobs)
  const { data, isSuccess, isError, refetch } = useJobs(Boolean(projectId), projectId)
  const rows = projectJobs(projectId ?? '', data ?? [], live, baseUrl)
  return { ...activeModelOutputJobs(rows, board), ready: isSuccess, isError, refetch }
}

/** Asks a job to end. The answer's `ok` is false when it had ended already. */
export function useCancelJob() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (id: string) => client.cancelJob(id),
    onSuccess: () => refresh(cache, jobsKey),
  })
}
