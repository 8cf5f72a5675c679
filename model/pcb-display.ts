import * as z from 'zod'
import { count, Hash } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'

/** A part that a model lacks, wholly or partly. */
export const PcbModelGap = z.object({
  ref: z.string(),
  footprint: z.string(),
  /**
   * "unassigned": its footprint names no 3D model. "hidden": the model is switched off. "not-loaded": its file gave no
   * shape. "partial": the same with some of several files.
   */
  reason: z.enum(['unassigned', 'hidden', 'not-loaded', 'partial']),
  /** The files that the footprint names. */
  models: z.array(z.string()),
})
export type PcbModelGap = z.infer<typeof PcbModelGap>

/** A detailed model of a board; the answer of "render_pcb_display". */
export const PcbDisplay = z.object({
  /** A GLB in metres with Y up. */
  modelPath: AssemblyRelativePath,
  /** The SHA-256 of the board that it shows. */
  pcbRevision: Hash,
  /** In millimetres of the board's file; z counts from the board's underside. */
  bounds: z
    .object({
      minX: z.number(),
      minY: z.number(),
      maxX: z.number(),
      maxY: z.number(),
      minZ: z.number(),
      maxZ: z.number(),
    })
    .optional(),
  /** Of the parts that belong on the board. */
  coverage: z.object({
    total: count,
    loaded: count,
    /** References of the others. */
    missing: z.array(z.string()),
    /** The same with reasons. */
    details: z.array(PcbModelGap).optional(),
  }),
  warnings: z.array(z.string()),
})
export type PcbDisplay = z.infer<typeof PcbDisplay>

/** The answer of "render_pcb_readiness". */
export const PcbReadiness = z.object({
  /** Whether the settings should name another KiCad. */
  needsSetup: z.boolean(),
  boards: z.array(z.object({ path: z.string() })),
  exporter: z.object({ version: z.string() }).optional(),
  /** An installed KiCad that could do it. */
  suggested: z.object({ path: z.string(), version: z.string() }).optional(),
})
export type PcbReadiness = z.infer<typeof PcbReadiness>
