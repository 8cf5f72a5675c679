import * as z from 'zod'
import { BoardSourceSelection } from './assembly.ts'
import { count, Hash, someText } from './fields.ts'
import { Directory } from './paths.ts'
import { RouteResult } from './routing.ts'

/** The routed board that a run has made, in the folder of its board. */
export const routeCandidatePath = (runId: string): string => `.orvenix/runs/${runId}/candidate.kicad_pcb`

export const routeDrawingPath = (runId: string): string => `.orvenix/runs/${runId}/candidate.svg`

/** Its recording, as JSON lines that are packed with Brotli: each repeats the one before, so hardly anything remains. */
export const routeFramesPath = (runId: string): string => `.orvenix/runs/${runId}/frames.jsonl.br`

/** The error of a run that its user has ended. */
export const ROUTING_CANCELLED = 'The routing was cancelled.'

/** The answer of "route_run": its nets as in the result of the run, and what it has done to the board. */
export const RoutedNets = RouteResult.pick({ runId: true, complete: true, open: true }).extend({
  /** Whether the candidate differs from the saved PCB. */
  changed: z.boolean(),
  tracks: count,
  vias: count,
  /** Old tracks and vias that are gone: they lay in the way of pads or new tracks, or led nowhere any more. */
  lifted: count,
  /** Why nets are still open, in a sentence for each missing connection. */
  reasons: z.array(someText),
  /** Pads of two parts that lie on each other, such as "R1 and D1": no routing can part them. */
  shorts: z.array(z.string()),
  /** Which new tracks had no room for the width of their net, and what has to be done in KiCad, in sentences. */
  notes: z.array(z.string()),
  /** A drawing of the candidate. */
  drawing: someText,
})
export type RoutedNets = z.infer<typeof RoutedNets>

/** The answer of "route_status": a run, and whether what it has made can be applied. */
export const RouteStatus = z.object({
  run: z.object({
    id: z.string().regex(/^[A-Za-z0-9_-]+$/),
    projectId: someText,
    status: z.string(),
    board: BoardSourceSelection.optional(),
    sourceDirectory: Directory.optional(),
    /** The PCB from which the run began. */
    startingPcbRevision: Hash,
    /** Whether the saved PCB and what else was routed are still as they were then. */
    canonicalMatchesStart: z.boolean(),
    candidate: z.object({
      available: z.boolean(),
      reopenable: z.boolean(),
      path: z.string(),
      sha256: Hash.nullable(),
    }),
    application: z.object({
      state: z.string(),
      reason: z.string().nullable(),
      /** Where the board lies that the candidate has replaced, as long as nothing else has changed it. */
      kept: z.string().optional(),
    }),
    result: z
      .object({
        state: z.string().optional(),
        open: z.array(z.string()),
        quality: z
          .object({ text: z.string(), warnings: z.array(z.object({ kind: z.string(), text: z.string() })).optional() })
          .optional(),
      })
      .nullable(),
  }),
})
export type RouteStatus = z.infer<typeof RouteStatus>
