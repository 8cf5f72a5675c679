import { directoryPrefix } from '@orvenix/common/project-paths'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { routeCandidatePath, RouteStatus } from '@orvenix/model/route-runs'
import type { CoreClient } from '../connection/client.ts'
import { pcbToolJsonForSource } from './tool-reply.ts'

type Board = BoardSourceSelection | null | undefined

/** What a routing run's record says of its owner. */
export interface OwnedRouteRun {
  id: string
  projectId: string
  board?: BoardSourceSelection
}

/** What a routing view knows when it decides which run it shows. */
export interface RouteRunSelection {
  currentId?: string | null
  /** The record of the run that it shows. A run that has just begun isn't in the list yet. */
  current?: OwnedRouteRun | null
  /** The runs that the list held at the last decision. */
  seen?: ReadonlySet<string> | null
  /** Whether the view goes on to a run that begins. */
  followNew?: boolean
}

/** Whether the run was made for this board. A run for an earlier revision of the assembly's manifest wasn't. */
export function routeRunMatchesSource(run: OwnedRouteRun, projectId: string, board: Board): boolean {
  return (
    run.projectId === projectId &&
    run.board?.sourceId === board?.sourceId &&
    run.board?.manifestSha256 === board?.manifestSha256
  )
}

/** The run to show, out of a list that begins with the newest. */
export function selectOwnedRouteRun(
  runs: readonly OwnedRouteRun[],
  { projectId, board }: { projectId: string; board?: Board },
  { currentId, current, seen, followNew }: RouteRunSelection,
): string | null {
  const isOwned = (run: OwnedRouteRun) => routeRunMatchesSource(run, projectId, board)
  const owned = runs.filter(isOwned)
  const newest = owned[0]?.id ?? null
  const showsOwned =
    owned.some(({ id }) => id === currentId) || (current && current.id === currentId && isOwned(current))
  if (!currentId || !showsOwned) return newest
  const hasBegun = newest !== null && seen && !seen.has(newest)
  return followNew && hasBegun ? newest : currentId
}

/** Whether the PCB that a routing run has made may replace the saved one, and why not. */
export interface RouteReview {
  runId: string
  /** The file with the candidate, in the project. */
  candidatePath: string
  canApply: boolean
  applied: boolean
  /** Where the board lies that the candidate has replaced. */
  before?: string | undefined
  reason: string
  /** Applying names this PCB, so that it fails if the PCB has changed since. */
  expectedPcbRevision: string
  available: boolean
  resultState: string
  openNets: string[]
  quality: string
  warnings: { kind: string; text: string }[]
  applicationState: string
}

export async function inspectRouteReview(
  client: Pick<CoreClient, 'callTool'>,
  projectId: string,
  runId: string,
  board?: Board,
): Promise<RouteReview> {
  const reply = await client.callTool('route_status', { projectId, runId, board: board ?? undefined })
  return parseRouteReview(reply, projectId, runId, board)
}

export function parseRouteReview(reply: unknown, projectId: string, runId: string, board?: Board): RouteReview {
  const { run } = RouteStatus.parse(pcbToolJsonForSource(reply, projectId, board))
  const { candidate, application, result, sourceDirectory } = run
  if (run.id !== runId || run.projectId !== projectId) {
    throw new Error('This routing run belongs to another project. Select the run again.')
  }
  if (!routeRunMatchesSource(run, projectId, board) || (board && !sourceDirectory)) {
    throw new Error('This routing run belongs to another board source. Select the run’s recorded source.')
  }
  const path = routeCandidatePath(runId)
  if (candidate.path.replaceAll('\\', '/') !== path) {
    throw new Error('The route candidate is outside its recorded run directory.')
  }
  const warnings = result?.quality?.warnings ?? []
  const isSavedBoard = candidate.sha256 === run.startingPcbRevision
  const canApply =
    run.status === 'completed' &&
    candidate.available &&
    candidate.reopenable &&
    candidate.sha256 !== null &&
    run.canonicalMatchesStart &&
    !isSavedBoard &&
    (application.state === 'manual' || application.state === 'pending') &&
    warnings.length === 0
  return {
    runId,
    candidatePath: directoryPrefix((board && sourceDirectory) || '.') + path,
    canApply,
    applied: application.state === 'applied',
    before: application.kept,
    reason: isSavedBoard ? 'There was nothing to route: this is the saved PCB.' : reviewReason(run, canApply),
    expectedPcbRevision: run.startingPcbRevision,
    available: candidate.available,
    resultState: result?.state ?? 'unverified',
    openNets: result?.open ?? [],
    quality: result?.quality?.text ?? 'Routing quality was not recorded.',
    warnings,
    applicationState: application.state,
  }
}

function reviewReason(
  { candidate, application, canonicalMatchesStart, result }: RouteStatus['run'],
  canApply: boolean,
) {
  if (application.state === 'applied') {
    return 'This candidate was applied. Review the current PCB and rerun its checks.'
  }
  if (!candidate.available || !candidate.reopenable) return 'No validated candidate is available for application.'
  if (!canonicalMatchesStart) {
    return 'The saved PCB or routing inputs changed after this run. Create a new candidate from the latest source.'
  }
  if (result?.quality?.warnings?.length) {
    return 'Quality warnings need review before this candidate can be applied.'
  }
  if (application.reason) return application.reason
  return canApply
    ? 'The saved PCB is unchanged since this run. Apply rechecks its source and candidate before saving.'
    : 'This run is not ready for application.'
}
