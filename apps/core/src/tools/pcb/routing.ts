/*
 * Routes the saved PCB of a board and keeps the outcome as a candidate beside it until somebody
 * applies it. A run reads PCB and rules, routes in a worker, has the zones filled where that is
 * possible, and writes candidate, drawing and film into the project. The other tools find the run
 * again by its id in `routeRuns`, which carries what they need: the hashes it started from, its
 * status and the hash of its candidate. Only applying replaces the PCB, and only while board and
 * rules still match those starting hashes.
 */
import { sha256 } from '@orvenix/common/node/sha256'
import { directoryPrefix } from '@orvenix/common/project-paths'
import { PCB_PATH } from '@orvenix/model/project-files'
import { randomUUID } from 'node:crypto'
import { Hash } from '@orvenix/model/fields'
import {
  RoutedNets,
  routeCandidatePath,
  routeDrawingPath,
  routeFramesPath,
  RouteStatus,
  ROUTING_CANCELLED,
} from '@orvenix/model/route-runs'
import { PcbSaveResult } from '@orvenix/model/pcb-inspection'
import type { RouteCinemaLine } from '@orvenix/model/routing'
import { doubtsAbout, proofOfRouting, settingsRevision } from '@orvenix/model/standing'
import * as z from 'zod'
import { type Board } from '../../projects/boards.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import type { EventHub } from '../../base/events.ts'
import { withEngine } from '../../kicad/engine.ts'
import { canRefill } from '../../kicad/installed.ts'
import { refilled } from '../../kicad/zones.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { logError } from '../../base/log-error.ts'
import { evenIfStopped } from '../../base/saving.ts'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { packedRecording, type RouteRun } from '../../design/route-runs.ts'
import { boardRules, expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

const toolset = 'route'
const runId = z.string().min(1).describe('As "route_run" has answered it.')

export const routeRun = defineTool({
  name: 'route_run',
  toolset,
  title: 'Route the board',
  description:
    'Lays the missing tracks of the saved PCB on its outer layers; where these have no room, it lays others anew and also uses inner layers that carry tracks, or nothing at all. The PCB stays as it is: the result is a candidate, which "route_apply" saves.',
  args: z.object({
    applyPolicy: z.literal('manual').default('manual').meta({ forScreens: true }),
    router: z
      .literal('qel_router', { error: 'This core service has the grid router only.' })
      .optional()
      .meta({ forScreens: true }),
    expectedSourceSha256,
  }),
  answer: RoutedNets,
  // Builds a list of sentences and false values, of which `filter(Boolean)` keeps the sentences.
  // With 12 tracks, 3 vias and 2 lifted it says "New: 12 tracks, 3 vias; 2 old ones are gone.";
  // with zeros in all three but `changed` set, only the zones can differ.
  forAgents({ runId: id, open, changed, tracks, vias, lifted, reasons, shorts, notes, drawing }) {
    // A product has several boards.
    const prefix = drawing.slice(0, -routeDrawingPath(id).length)
    // Cutting the known ending off `drawing` leaves the directory of the board. For a board under
    // "main/" the prefix is "main/", and the call names that board; at the root the prefix is
    // empty, and spreading an empty string adds no key.
    const call = JSON.stringify({ runId: id, ...(prefix && { board: prefix + PCB_PATH }) })
    return [
      open.length === 0 ? 'All nets are joined.' : `Still open: ${open.join(', ')}.`,
      ...reasons,
      ...shorts.map((parts) => `Pads of ${parts} lie on each other: place them anew.`),
      ...notes,
      changed && tracks + vias + lifted === 0 && 'All tracks are as they were: only areas have been filled.',
      changed &&
        tracks + vias + lifted > 0 &&
        `New: ${tracks} tracks, ${vias} vias${lifted > 0 ? `; ${lifted} old ones are gone` : ''}.`,
      changed ? `Save the board with route_apply ${call}.` : 'There is nothing to save.',
    ]
      .filter(Boolean)
      .join('\n')
  },
  summary: () => 'Route the board. The saved one stays as it is.',
  job: true,
  // PCB and settings are read before `begin`, so a failure there leaves no run behind. From the
  // `try` on, an error closes the run as interrupted or failed before it is passed to the caller.
  async run({ expectedSourceSha256: expected }, at) {
    const { board, events, routeRuns, signal, progress } = at
    const pcb = await expectedPcb(board, expected)
    const settings = await boardRules(board)
    const id = randomUUID()
    // Hashed from the very object that the worker gets, not from a second reading, so the hash
    // stands for the rules that were routed with.
    const rulesSha256 = await settingsRevision({ text: () => JSON.stringify(settings) }, 'routing')
    const from = { startingPcbRevision: pcb.sha256, rulesSha256 }
    const run = routeRuns.begin(id, board, from)
    // Fires on whichever comes first, the signal of this call or that of the run. The catch block
    // asks the same combined signal, so both count as a cancel.
    const cancelled = AbortSignal.any([signal, run.signal])
    try {
      // Lines are kept for the film and sent to listeners at once, while the worker is still busy.
      const line = (written: RouteCinemaLine) => {
        run.recording.add(written)
        report(events, written)
      }
      const task = { data: pcb.data, settings, runId: id, left: routeRuns.leftOn(board) }
      const done = await inWorker('routeBoard', task, cancelled, { progress, line })
      // The worker may have finished just as the signal fired; without this check the zones would
      // still be filled for a cancelled run.
      cancelled.throwIfAborted()
      const { routed, result } = done
      // KiCad is needed only if the routing has changed something, the board can be filled and
      // this KiCad can refill. Both ways answer with `text` and `drawing`, so the steps below
      // don't depend on which one was taken.
      const filled = await withEngine(
        { ...at, signal: cancelled },
        {
          doing: 'fills the zones',
          files: { [PCB_PATH]: done.text },
          // The refilled file doesn't become the candidate itself: `takeFills` gets it together
          // with the routed text, and its answer is what goes on.
          byKicad: async (kicad) =>
            inWorker('takeFills', { filled: await refilled(kicad), text: done.text }, cancelled),
          byUs: () => Promise.resolve(done),
          needs: (kicad) => done.isChanged && done.canFill && canRefill(kicad),
        },
      )
      // Last check before the files are written: a run that was cancelled during the filling
      // leaves a film, but no candidate.
      cancelled.throwIfAborted()
      const { text: candidate, drawing: picture } = filled.result
      // Has to come before the recording is packed, or the film would lack its ending.
      run.recording.add({ kind: 'result', runId: id, result })
      const drawing = board.prefix + routeDrawingPath(id)
      const recording = await packedRecording(run.recording.lines)
      await board.project.change(async (writer) => {
        await writer.write(board.prefix + routeCandidatePath(id), candidate)
        await writer.write(drawing, picture)
        await writer.write(board.prefix + routeFramesPath(id), recording)
      })
      // Follows the writing, so a completed run has its files. `savedCandidate` later compares the
      // file with this hash; if the writing fails, the run ends without one.
      routeRuns.update(id, { status: 'completed', candidateSha256: sha256(candidate), result })
      events.emit({ topic: 'route.done', result })
      const { complete, open } = result
      return { ...routed, runId: id, complete, open, changed: done.isChanged, drawing }
    } catch (error) {
      // Decided by the signal, not by the error, since an aborted step may throw an error of any
      // kind. A failure that happens after a cancel thus also counts as cancelled.
      const reason = cancelled.aborted ? ROUTING_CANCELLED : (error as Error).message
      run.recording.add({ kind: 'error', runId: id, message: reason })
      // A run that ended early keeps its film too, up to the error line. Failures in here are
      // caught apart, so the status below is set in any case.
      await packedRecording(run.recording.lines)
        .then((film) =>
          evenIfStopped(() => board.project.change((writer) => writer.write(board.prefix + routeFramesPath(id), film))),
        )
        .catch(logError) // why the run has ended counts for more than its film
      routeRuns.update(id, { status: cancelled.aborted ? 'interrupted' : 'failed', error: reason })
      // Carries the same reason that the run has recorded, with the first error as its cause.
      throw new Error(reason, { cause: error })
    }
  },
})

/**
 * Anything that is neither "meta" nor "static" goes out as a frame. The closing result and error
 * lines don't pass through here: `run` adds them to the recording itself and announces a result as
 * "route.done".
 */
function report(events: EventHub, line: RouteCinemaLine) {
  if (line.kind === 'meta') events.emit({ topic: 'route.meta', meta: line })
  else if (line.kind === 'static') events.emit({ topic: 'route.static', static: line })
  else events.emit({ topic: 'route.frame', frame: line })
}

export const routeCancel = defineTool({
  name: 'route_cancel',
  toolset,
  title: 'Stop the routing',
  description: 'Ends a routing run that is still on its way.',
  args: z.object({ runId }),
  answer: z.object({}),
  summary: () => 'Stop the routing run that is on its way',
  async run(args, { board, routeRuns }) {
    const { id } = routeRuns.of(board, args.runId)
    // A run that can't be cancelled any more is told as an error, so the caller doesn't take it
    // for stopped when it may have left a candidate.
    if (!routeRuns.cancel(id)) throw new Error('This routing run has ended already.')
    return {}
  },
})

export const routeStatus = defineTool({
  name: 'route_status',
  toolset,
  title: 'Look at a routing run',
  description: 'Tells what a routing run has reached, and whether its candidate can be applied.',
  args: z.object({ runId }),
  answer: RouteStatus,
  async forAgents({ run: { status, canonicalMatchesStart, candidate, sourceDirectory = '.', result } }, { project }) {
    const open = result?.open ?? []
    const isSaved = candidate.sha256 === (await project.sha256(directoryPrefix(sourceDirectory) + PCB_PATH))
    // `isSaved` has to be asked first: once the candidate is saved, the PCB differs from the one
    // the run began with, and the last sentence would ask to route the board anew that was just
    // applied.
    const whatNow = isSaved
      ? 'Its board is saved.'
      : canonicalMatchesStart
        ? 'Its board can be saved with route_apply.'
        : 'The board or its rules have changed since: route anew.'
    // The advice is left out for a run with no candidate to save, such as one that is still going
    // or has failed.
    return [
      `The run is ${status}.`,
      open.length > 0 && `Open: ${open.join(', ')}.`,
      (isSaved || candidate.available) && whatNow,
    ]
      .filter(Boolean)
      .join('\n')
  },
  readOnly: true,
  // The record tells what the run did; what still holds of it is found anew from the files with
  // each call.
  async run(args, { board, routeRuns }) {
    const run = routeRuns.of(board, args.runId)
    const candidate = await savedCandidate(board, run)
    const doubts = await doubtsAbout(board, proofOfRouting(run))
    // Looks at the PCB alone and leaves other doubts aside. If an applied run finds its starting
    // PCB again, the result was taken back, and the state returns to "manual". Where candidate and
    // starting PCB have the same hash, the two cases look alike, so it stays "applied".
    const isAsBefore = doubts.every(({ path }) => path !== PCB_PATH)
    // Whoever has taken the routed board back may want it again.
    const isApplied = run.applied && (!isAsBefore || run.candidateSha256 === run.startingPcbRevision)
    const isSaved = run.candidateSha256 === (await board.digest(PCB_PATH))
    // The earlier board is offered only while the routed one is still what is saved and the kept
    // file still exists. After further edits, going back would drop those as well.
    const canGoBack = isApplied && isSaved && run.kept && (await board.project.find(run.kept))
    // `canonicalMatchesStart` is stricter than `isAsBefore`: one doubt about anything makes it
    // false. The hash of the candidate is told even if its file is gone or altered, with
    // `available` false beside it.
    return {
      run: {
        ...run,
        sourceDirectory: run.directory,
        canonicalMatchesStart: doubts.length === 0,
        candidate: {
          available: candidate !== undefined,
          reopenable: candidate !== undefined,
          path: routeCandidatePath(run.id),
          sha256: run.candidateSha256 ?? null,
        },
        application: { state: isApplied ? 'applied' : 'manual', reason: null, ...(canGoBack && { kept: run.kept }) },
        result: run.result ?? null,
      },
    }
  },
})

export const routeApply = defineTool({
  name: 'route_apply',
  toolset,
  title: 'Save the routed board',
  description: 'Saves the candidate of a routing run as the PCB, unless the PCB has changed since the run began.',
  args: z.object({
    runId,
    expectedPcbRevision: Hash.optional().meta({
      description: 'The SHA-256 of the PCB that was routed.',
      forScreens: true,
    }),
  }),
  answer: PcbSaveResult,
  forAgents: ({ notes }) => ['The routed board is saved.', ...notes].join(' '),
  summary: () => 'Replace the saved board with the routed one',
  // The checks sit in the same change as the write, so they look at the board as late as possible.
  run: (args, { board, routeRuns, project }) =>
    project.change(async (writer) => {
      const run = routeRuns.of(board, args.runId)
      const candidate = await savedCandidate(board, run)
      if (!candidate) throw new Error('This routing run has no candidate.')
      // Compares what the caller believes was routed with what the run has recorded; without an
      // argument it passes. Whether the file itself has changed is a matter for the doubts below.
      if ((args.expectedPcbRevision ?? run.startingPcbRevision) !== run.startingPcbRevision)
        throw new Error('This run has routed another PCB.')
      await expectedPcb(board)
      // The same measure as `canonicalMatchesStart`, so this refuses just where route_status says
      // to route anew.
      if ((await doubtsAbout(board, proofOfRouting(run))).length > 0) {
        throw new Error('The board or its rules have changed since this run. Route it again.')
      }
      const pcbPath = board.prefix + PCB_PATH
      // The place of the replaced board is stored in the run, where route_status finds it to offer
      // the way back.
      const kept = await replaceFiles(project, writer, 'routing', { [pcbPath]: candidate.data })
      routeRuns.update(run.id, { applied: true, kept })
      return {
        saved: true as const,
        revision: candidate.sha256,
        kept,
        notes: await notesBesideKicad(project, [pcbPath]),
      }
    }),
})

/** The routed board, if it is still the one that the run has saved. */
async function savedCandidate(board: Board, { id, candidateSha256 }: RouteRun) {
  // A run without a recorded hash gives undefined and no file is looked for. A file whose content
  // has changed since gives undefined too, so an altered candidate is never applied.
  const candidate = candidateSha256 ? await board.find(routeCandidatePath(id)) : undefined
  return candidate?.sha256 === candidateSha256 ? candidate : undefined
}
