import type { FootprintPad } from '@orvenix/common/kicad/footprint'
import { children, type KicadList } from '@orvenix/common/kicad/tree'
import { remembered } from '@orvenix/common/remembered'
import { textOf, valueOf } from '../board/known-texts.ts'
import { sessionText } from '../board/session-text.ts'
import { partOnBoard, type PlacementPart, type PlacementSession } from '../board/session.ts'
import type { PlacementJob, PlacementJobResult, PlacementProposal } from './jobs.ts'

// What goes over to the worker and comes back. Nearly all of a session is what its board's file says, and to copy that with
// each edit would stop the page: calculations do without it, and bring back only what they have changed.

export type SentJob = { kind: PlacementJob['kind']; session?: string }

export function packJob(job: PlacementJob): SentJob {
  if (job.kind === 'load') return job
  const { kind, session } = job
  if (kind === 'export') return { ...job, session: sessionText(session) }
  return { ...job, session: kind === 'replace' ? outlineText(session, job.id) : outlineOf(session) }
}

export function unpackJob({ session, ...job }: SentJob): PlacementJob {
  return { ...job, ...(session && { session: JSON.parse(session) as unknown }) } as PlacementJob
}

/** After each edit several jobs ask for the same session. */
const outlineOf = remembered((session: PlacementSession) => outlineText(session))

/** A session without what its file says, except about distances and one part. */
function outlineText({ root, parts, ...session }: PlacementSession, whole?: string): string {
  const texts = parts.map((part) => {
    if (part.id === whole) return JSON.stringify(part)
    const { id, ref, x, y, angle, side, locked, group, anchor, overhang, contourSides, completesEdge } = part
    const state = { id, ref, x, y, angle, side, locked, group, anchor, overhang, contourSides, completesEdge }
    const own = JSON.stringify({ ...state, onBoard: partOnBoard(part), node: [], shapes: [] })
    const { pads, obstacles, contours } = part
    const shape = `"pads":${padsText(pads)},"obstacles":${textOf(obstacles)},"contours":${textOf(contours)}`
    return `${own.slice(0, -1)},${shape}}`
  })
  const setup = JSON.stringify(children(root, 'setup'))
  return `{"root":${setup},"parts":[${texts.join()}],${JSON.stringify(session).slice(1)}`
}

const padsText = (pads: FootprintPad[]) =>
  textOf(pads, (all) => JSON.stringify(all.map(({ node: _node, ...pad }) => pad)))

/** Parts come back whole when they are new or have another footprint, else with the place where they stand. */
type SentPart = PlacementPart | Pick<PlacementPart, 'id' | 'x' | 'y' | 'angle'>
type SentSession = Omit<PlacementSession, 'root' | 'outline' | 'parts'> & { parts: SentPart[] }
export type SentResult =
  | Exclude<PlacementJobResult, PlacementProposal | PlacementJobResult<'load'>>
  | (Omit<PlacementProposal, 'session'> & { session: SentSession })
  | { board: SentBoard }

export function packResult(result: PlacementJobResult): SentResult {
  if (!('session' in result)) return result
  if (!('review' in result)) return { board: packBoard(result.session) }
  const { root: _root, outline: _outline, parts, ...session } = result.session
  const sent = parts.map((part) => {
    const { id, x, y, angle, node } = part
    return node.length > 0 ? part : { id, x, y, angle }
  })
  return { ...result, session: { ...session, parts: sent } }
}

export async function unpackResult(result: SentResult, job: PlacementJob): Promise<PlacementJobResult> {
  if ('board' in result) return { session: await unpackBoard(result.board) }
  if (!('review' in result) || job.kind === 'load') return result as PlacementJobResult
  const known = new Map(job.session.parts.map((part) => [part.id, part]))
  const parts = result.session.parts.map((part) => ('node' in part ? part : { ...known.get(part.id)!, ...part }))
  const { root, outline } = job.session
  return { ...result, session: { ...result.session, root, outline, parts } }
}

/** A board that was opened, as texts: lists of lists can only be taken over all at once, which stops the page for a second. */
interface SentBoard {
  session: Omit<PlacementSession, 'root' | 'outline' | 'parts'>
  root: string
  outline: string
  parts: Record<'part' | 'node' | 'pads' | 'contours', string>[]
}

function packBoard({ root, outline, parts, ...session }: PlacementSession): SentBoard {
  const sent = parts.map(({ node, pads, contours, ...part }) => {
    return { part: JSON.stringify(part), node: textOf(node), pads: padsText(pads), contours: textOf(contours) }
  })
  return { session, root: textOf(root), outline: textOf(outline), parts: sent }
}

/** For so long the page may stand still. */
const SLICE_MS = 8

async function unpackBoard({ session, root, outline, parts }: SentBoard): Promise<PlacementSession> {
  const unpacked: PlacementPart[] = []
  let start = performance.now()
  for (const texts of parts) {
    unpacked.push(unpackPart(texts))
    if (performance.now() - start < SLICE_MS) continue
    await new Promise((resolve) => setTimeout(resolve))
    start = performance.now()
  }
  return { ...session, root: valueOf(root), outline: valueOf(outline), parts: unpacked }
}

function unpackPart({ part, ...texts }: SentBoard['parts'][number]): PlacementPart {
  const node = valueOf<KicadList>(texts.node)
  const pads = valueOf<FootprintPad[]>(texts.pads)
  const nodes = children(node, 'pad')
  // No text has a word for the drill of a slot, which is no number.
  for (const [index, pad] of pads.entries()) Object.assign(pad, { node: nodes[index], drill: pad.drill ?? Number.NaN })
  return { ...(JSON.parse(part) as PlacementPart), node, pads, contours: valueOf(texts.contours) }
}
