import type { FootprintPad } from '@orvenix/common/kicad/footprint'
import { remembered } from '@orvenix/common/remembered'
import { sessionText } from '../board/session-text.ts'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import type { PlacementJob, PlacementJobResult, PlacementProposal } from './jobs.ts'

// What goes over to the worker and comes back. Nearly all of a session is what its board's file says, and to copy that with
// each edit would stop the page: calculations do without it, and bring back only what they have changed.

export type SentJob = { kind: PlacementJob['kind']; session?: string }

export function packJob(job: PlacementJob): SentJob {
  if (job.kind === 'load') return job
  const whole = job.kind === 'replace' ? job.id : undefined
  return { ...job, session: job.kind === 'export' ? sessionText(job.session) : outlineText(job.session, whole) }
}

export function unpackJob({ session, ...job }: SentJob): PlacementJob {
  return { ...job, ...(session && { session: JSON.parse(session) as unknown }) } as PlacementJob
}

/** A session without what its file says, except about one part. */
function outlineText({ root: _root, parts, ...session }: PlacementSession, whole?: string): string {
  const texts = parts.map((part) => {
    const { id, ref, x, y, angle, side, locked, group, anchor, overhang, pads, contours, contourSides } = part
    if (id === whole) return JSON.stringify(part)
    const state = { id, ref, x, y, angle, side, locked, group, anchor, overhang, contourSides }
    const own = JSON.stringify({ ...state, node: [], shapes: [] })
    return `${own.slice(0, -1)},"pads":${padsText(pads)},"contours":${contoursText(contours)}}`
  })
  return `{"root":[],"parts":[${texts.join()}],${JSON.stringify(session).slice(1)}`
}

const padsText = remembered((pads: FootprintPad[]) => JSON.stringify(pads.map(({ node: _node, ...pad }) => pad)))
const contoursText = remembered((contours: PlacementPart['contours']) => JSON.stringify(contours))

/** Parts come back whole when they are new or have another footprint, else with the place where they stand. */
type SentPart = PlacementPart | Pick<PlacementPart, 'id' | 'x' | 'y' | 'angle'>
type SentSession = Omit<PlacementSession, 'root' | 'outline' | 'parts'> & { parts: SentPart[] }
export type SentResult =
  | Exclude<PlacementJobResult, PlacementProposal>
  | (Omit<PlacementProposal, 'session'> & { session: SentSession })

export function packResult(result: PlacementJobResult): SentResult {
  if (!('review' in result)) return result
  const { root: _root, outline: _outline, parts, ...session } = result.session
  const sent = parts.map((part) => {
    const { id, x, y, angle, node } = part
    return node.length > 0 ? part : { id, x, y, angle }
  })
  return { ...result, session: { ...session, parts: sent } }
}

export function unpackResult(result: SentResult, job: PlacementJob): PlacementJobResult {
  if (!('review' in result) || job.kind === 'load') return result as PlacementJobResult
  const known = new Map(job.session.parts.map((part) => [part.id, part]))
  const parts = result.session.parts.map((part) => ('node' in part ? part : { ...known.get(part.id)!, ...part }))
  const { root, outline } = job.session
  return { ...result, session: { ...result.session, root, outline, parts } }
}
