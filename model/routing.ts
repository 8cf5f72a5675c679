/**
 * The recording of a routing run. Its coordinates are frame units: millimetres times the run's `unitsPerMm`, with y
 * growing upward.
 */
import * as z from 'zod'
import { count, point } from './fields.ts'
import { EndpointCollisions, QkPcbRouteGeometry, QkPcbRouteUnrouted, RoutingDiagnostics } from './pcb-bridge.ts'

/** "pass-start" and "done" give a recording its structure; the others may be left out of a long one. */
export const RouteProgressKind = z.enum(['pass-start', 'attempt', 'connection', 'pair', 'done'])
export type RouteProgressKind = z.infer<typeof RouteProgressKind>

/** What happened in one step. */
export const RouteProgressEvent = z.object({
  kind: RouteProgressKind,
  passNo: z.int().optional(),
  netNumber: z.int().optional(),
  /** The outcome in the router's words. */
  status: z.string().optional(),
  /** Whether a differential pair was routed coupled. */
  coupled: z.boolean().optional(),
  /** The two ends of the connection being worked on. */
  airline: z.object({ from: point, to: point }).optional(),
})
export type RouteProgressEvent = z.infer<typeof RouteProgressEvent>

export const CinemaShape = z.object({
  k: z.enum(['trace', 'via', 'pad', 'keepout', 'area']),
  /** The same shape keeps its id in every frame. */
  id: z.number(),
  /** An index into the run's `layers`. Negative: on no single layer. */
  layer: z.int(),
  net: z.int(),
  /** A trace's corners as x0, y0, x1, y1, …; of every other kind the bounding box as x1, y1, x2, y2. */
  pts: z.array(z.number()),
  /** A trace's width. */
  w: z.number().optional(),
})
export type CinemaShape = z.infer<typeof CinemaShape>

/** The header of a run. */
export const RouteMeta = z.object({
  kind: z.literal('meta'),
  runId: z.string(),
  router: z.string(),
  /** The board's extent. */
  bounds: z.object({ x1: z.number(), y1: z.number(), x2: z.number(), y2: z.number() }),
  layers: z.array(z.string()),
  unitsPerMm: z.number().positive(),
})
export type RouteMeta = z.infer<typeof RouteMeta>

/** The shapes that the run doesn't change. */
export const RouteStatic = z.object({ kind: z.literal('static'), runId: z.string(), shapes: z.array(CinemaShape) })
export type RouteStatic = z.infer<typeof RouteStatic>

/** One step of the run. */
export const RouteFrame = z.object({
  kind: z.literal('frame'),
  runId: z.string(),
  /** Without gaps, so that a reader notices lost frames. */
  seq: z.int(),
  event: RouteProgressEvent,
  elapsedMs: z.number(),
  /** All copper of the router after this step. A shape that is missing now has been removed. */
  shapes: z.array(CinemaShape),
})
export type RouteFrame = z.infer<typeof RouteFrame>

export const RouteCinemaLine = z.discriminatedUnion('kind', [RouteMeta, RouteStatic, RouteFrame])
export type RouteCinemaLine = z.infer<typeof RouteCinemaLine>

/** A router. "capacity", an older name, is read as "qel_router". */
export const RouterId = z
  .enum(['qel_router', 'freerouting', 'capacity', 'wirewright'])
  .transform((id) => (id === 'capacity' ? 'qel_router' : id))
export type RouterId = z.infer<typeof RouterId>

const copperCounts = z.object({ traces: count, vias: count })

/** The outcome of a run. */
export const RouteResult = z.object({
  runId: z.string(),
  router: RouterId,
  /** The nets that were routed completely, and those that weren't. */
  complete: z.array(z.string()),
  open: z.array(z.string()),
  timedOut: z.boolean(),
  state: z.enum(['complete', 'partial', 'blocked', 'no-progress', 'unavailable', 'timeout', 'failed']).optional(),
  endpointCollisions: EndpointCollisions.optional(),
  diagnostics: RoutingDiagnostics.optional(),
  /** A candidate with quality warnings isn't offered for applying. */
  quality: z
    .object({
      text: z.string(),
      detailPath: z.string(),
      warnings: z.array(z.object({ kind: z.enum(['narrowing', 'skew']), text: z.string() })).optional(),
    })
    .optional(),
  remainingEndpoints: z.array(QkPcbRouteUnrouted).optional(),
  obstacles: z.array(z.string()).optional(),
  changedGeometry: z.array(QkPcbRouteGeometry.extend({ layer: z.number(), net: z.number() })).optional(),
  /** Of a run that was asked for some nets only: the copper that changed on others. */
  outsideScopeChanges: z
    .array(copperCounts.extend({ net: z.string(), added: copperCounts.optional(), removed: copperCounts.optional() }))
    .optional(),
  /** What the core service proposes to do next. */
  nextActions: z.array(z.string()).optional(),
  stats: z.object({
    vias: z.int(),
    segments: z.int(),
    wallMs: z.number(),
    frames: z.int(),
    /** "attempt" frames left out because they followed each other too fast. */
    framesThrottled: z.int().optional(),
    /** Vias that took over one of the board blank's own. */
    viasOnFixed: z.int().optional(),
  }),
  /** The solver's preset, such as "laser-prefab" for a board blank. */
  preset: z.string().optional(),
  detail: z.string().optional(),
})
export type RouteResult = z.infer<typeof RouteResult>

/** One line of a recorded run. */
export const RouteRunLine = z.discriminatedUnion('kind', [
  RouteMeta,
  RouteStatic,
  RouteFrame,
  z.object({ kind: z.literal('result'), runId: z.string(), result: RouteResult }),
  z.object({ kind: z.literal('error'), runId: z.string(), message: z.string() }),
])
export type RouteRunLine = z.infer<typeof RouteRunLine>
