import * as z from 'zod'
import { count, dateTime, Hash } from './fields.ts'

export const BomLine = z.object({
  /** The line of "project.parts.json", for parts that sit on no board. */
  lineId: z.string().optional(),
  /** "offboard", or where on the boards the parts come from. */
  source: z.string(),
  /** "pcb", or the kind of hardware. */
  kind: z.string(),
  /** Begin with the name of their board, as in "Sensor:R1", in a product of several. */
  refs: z.array(z.string()),
  name: z.string(),
  /** What the schematic says, which may be nothing. */
  value: z.string().optional(),
  footprint: z.string().optional(),
  /** For one complete build, all its boards counted. */
  qty: count,
  manufacturer: z.string().optional(),
  mpn: z.string().optional(),
  /** The supplier's number for it, and who that is as far as the design tells. */
  sku: z.string().optional(),
  supplier: z.string().optional(),
})
export type BomLine = z.infer<typeof BomLine>

export const BomSourceCoverage = z.object({
  /** Null: the one board of its project. */
  sourceId: z.string().nullable(),
  name: z.string(),
  /** "native-schematic", "saved-netlist", or why the source wasn't read. */
  status: z.string(),
  /** How many of these boards one build takes. */
  multiplier: count,
  componentCount: count,
  reason: z.string().optional(),
  sourceFiles: z.array(z.object({ path: z.string() })).optional(),
  sourceRevision: z.string().optional(),
})
export type BomSourceCoverage = z.infer<typeof BomSourceCoverage>

/** A project's bill of materials, as the tool "bom_read" found it. */
export const ProjectBomSnapshot = z.object({
  contract: z.literal('tallvine.project-bom.v1'),
  projectId: z.string(),
  revision: Hash,
  capturedAt: dateTime,
  /** False when a board or hardware that belongs to the build couldn't be read in full. */
  complete: z.boolean(),
  manifestSha256: Hash.nullable(),
  lines: z.array(BomLine),
  coverage: z.array(BomSourceCoverage),
  /** Why the hardware isn't listed, when its file can't be read. */
  hardwareIssue: z.string().optional(),
})
export type ProjectBomSnapshot = z.infer<typeof ProjectBomSnapshot>
