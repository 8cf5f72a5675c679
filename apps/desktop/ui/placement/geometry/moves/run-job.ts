/*
 * Runs one job for the placement worker and returns a result whose shape depends on the job's
 * kind. Loading, analysing, looking up context and exporting are answered straight from their
 * input. Everything else is an edit: it is made on a copy of the session, and the copy is then
 * compared with the untouched original to give a proposal with its review, analysis and scores.
 */
import { addPlacementFootprint } from '../board/add-footprint.ts'
import { exportBoard } from '../board/export-board.ts'
import { readPlacement } from '../board/load-session.ts'
import { replaceFootprint } from '../board/replace-footprint.ts'
import { copySession, type PlacementSession } from '../board/session.ts'
import { analyzePlacement, reviewPlacement } from './analysis.ts'
import { spaceParts } from './arrange.ts'
import { connectedNeighbors, connectionLength, netEdges, placementScore } from './connections.ts'
import type { PlacementEdit, PlacementJob, PlacementJobResult, PlacementProposal } from './jobs.ts'
import { nearestClearance } from './nearest-clearance.ts'
import { poseOf } from './poses.ts'
import { relax } from './relax.ts'
import { resizeBoard } from './resize.ts'
import { suggestPlacement } from './suggest.ts'

/** What the placement worker does. It changes nothing about the session that it is given. */
export function runPlacementJob<Job extends PlacementJob>(job: Job): PlacementJobResult<Job['kind']>
/**
 * The overload above ties the result to the job's kind, but this body is only checked against all
 * results together, so a case that returns another kind's result would still compile.
 */
export function runPlacementJob(job: PlacementJob): PlacementJobResult {
  switch (job.kind) {
    case 'load':
      return { session: readPlacement(job.text, job.name) }
    case 'analyze':
      return { analysis: analyzePlacement(job.session) }
    case 'context': {
      const { session, ids } = job
      return { context: { neighbors: connectedNeighbors(session, ids), gap: nearestClearance(session, ids) } }
    }
    case 'export':
      return { text: exportBoard(job.session) }
    default:
      return propose(job.session, job)
  }
}

function propose(before: PlacementSession, edit: PlacementEdit): PlacementProposal {
  // The edit has to work on a copy, since `before` is read again below for the review and for the
  // old length and score. Some edits return another session than the copy, so only the returned
  // one counts from here on.
  const { session, timedOut } = edited(copySession(before), edit)
  const review = reviewPlacement(before, session)
  const analysis = analyzePlacement(session)
  const edges = netEdges(before)
  const comparison = {
    before: connectionLength(before, edges),
    after: analysis.length,
    beforeScore: placementScore(before, edges),
    afterScore: placementScore(session, analysis.edges),
    timedOut,
  }
  // Another footprint is a change also where the part stays in its place.
  const replaced = edit.kind === 'replace' && session.parts.find(({ id }) => id === edit.id)
  if (replaced && !review.changed.some(({ id }) => id === replaced.id)) {
    // Both poses are read from the edited part, as the review found no change of place.
    review.changed.push({ id: replaced.id, ref: replaced.ref, from: poseOf(replaced), to: poseOf(replaced) })
  }
  return { session, review, analysis, comparison }
}

/** Edits a copy of a session, and tells whether a search ended with its time. */
function edited(session: PlacementSession, edit: PlacementEdit): { session: PlacementSession; timedOut: boolean } {
  switch (edit.kind) {
    case 'improve': {
      const { candidate, timedOut } = suggestPlacement(session, edit.ids, { allowRotation: edit.allowRotation })
      // The search hands back its own candidate, which takes the place of the session passed in.
      return { session: candidate, timedOut }
    }
    case 'resize':
      resizeBoard(session, edit.w, edit.h, edit.adjust)
      break
    case 'relax':
      // Only `timedOut` is read, so the getter for the issues, which would compute them, never
      // runs.
      return { session, timedOut: relax(session).timedOut }
    case 'space':
      spaceParts(session, edit.ids, edit.axis, edit.gap)
      break
    case 'add':
      addPlacementFootprint(session, edit.text, edit.name, edit.at)
      break
    case 'replace': {
      const part = session.parts.find(({ id }) => id === edit.id)
      if (!part) throw new Error('Select a component before replacing its footprint.')
      replaceFootprint(part, edit.text, edit.name)
    }
  }
  // Edits that change the session in place end here, without a time limit to report.
  return { session, timedOut: false }
}
