import { OUTLINE_LAYER_NUMBER } from '@orvenix/model/board-layers'
import { PcbOutlineSegment } from '@orvenix/model/pcb-inspection'
import * as z from 'zod'
import type { CoreClient } from '../connection/client.ts'
import { callPcbInspect, inspectedRows } from './pcb-inspection.ts'

/** In millimetres. */
export interface OutlineBounds {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

/** Whether the board's outline is a rectangle that can be resized here. */
export interface PcbOutlineInspection {
  sourceSha256: string
  /** The edges that form the rectangle. None, together with null bounds, when the board has no outline yet. */
  edgeIds: string[]
  bounds: OutlineBounds | null
  editable: boolean
  /** Why it can't be resized. */
  reason: string | null
}

/** Asks for the outline of the root board. */
export async function inspectPcbOutline(
  client: Pick<CoreClient, 'callTool'>,
  projectId: string,
): Promise<PcbOutlineInspection> {
  const reply = await callPcbInspect(client, projectId, { kinds: ['board_geometry'], layers: [OUTLINE_LAYER_NUMBER] })
  return parsePcbOutlineInspection(reply)
}

export function parsePcbOutlineInspection(reply: unknown): PcbOutlineInspection {
  const geometry = inspectedRows(reply, 'board_geometry')
  if (!geometry) throw new Error('Inspect the saved PCB before changing its outline.')
  const { sourceSha256, rows, returned, total, truncated } = geometry
  const isComplete = truncated === false && returned === total && returned === rows.length
  const outline = isComplete ? judgeOutline(rows) : 'The outline inspection is incomplete. Edit this boundary in KiCad.'
  return typeof outline === 'string'
    ? { sourceSha256, edgeIds: [], bounds: null, editable: false, reason: outline }
    : { sourceSha256, ...outline, editable: true, reason: null }
}

/** The rectangle that the rows form, or why they can't be edited as one. */
export function judgeOutline(rows: unknown[]): Pick<PcbOutlineInspection, 'edgeIds' | 'bounds'> | string {
  if (rows.length === 0) return { edgeIds: [], bounds: null }
  const { data: edges } = z.array(PcbOutlineSegment).safeParse(rows)
  if (!edges) return 'This runtime cannot verify native outline IDs and locks. Update it before resizing.'
  if (edges.some(({ locked }) => locked)) {
    return 'This outline is locked. Unlock its edges or group in KiCad before resizing.'
  }
  const bounds = boundsOf(edges)
  if (bounds.maxX <= bounds.minX || bounds.maxY <= bounds.minY) return 'The outline has no usable width or height.'
  const outline = { edgeIds: edges.map(({ id }) => id), bounds }
  if (edges.length === 1 && edges[0]?.kind === 'rectangle') return outline
  if (edges.length !== 4 || edges.some(({ kind }) => kind !== 'segment')) {
    return 'This outline is not a simple rectangle. Edit its shape in KiCad.'
  }
  return rectangleFault(edges, bounds) ?? outline
}

/** Why four segments don't form the rectangle of their bounds. */
function rectangleFault(edges: PcbOutlineSegment[], { minX, minY, maxX, maxY }: OutlineBounds): string | null {
  const sides = new Set<string>()
  for (const { start, end } of edges) {
    if ((start.x === end.x) === (start.y === end.y)) return 'The outline is not an axis-aligned rectangle.'
    const isCorner = ({ x, y }: typeof start) => (x === minX || x === maxX) && (y === minY || y === maxY)
    if (!isCorner(start) || !isCorner(end)) return 'The rectangle has additional edge vertices.'
    const ends = [start, end].map(({ x, y }) => `${x} ${y}`)
    sides.add(ends.toSorted().join(' to '))
  }
  const ids = new Set(edges.map(({ id }) => id))
  return sides.size === 4 && ids.size === 4 ? null : 'The outline has duplicate or disconnected edges.'
}

/** The room that the edges take: of an arc, too, `start` and `end` are the corners of its own. */
export function boundsOf(edges: Pick<PcbOutlineSegment, 'start' | 'end'>[]): OutlineBounds {
  const points = edges.flatMap(({ start, end }) => [start, end])
  const xs = points.map(({ x }) => x)
  const ys = points.map(({ y }) => y)
  return { minX: Math.min(...xs), minY: Math.min(...ys), maxX: Math.max(...xs), maxY: Math.max(...ys) }
}
