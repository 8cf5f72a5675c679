import * as z from 'zod'
import { count } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'

/** The answer of "verify_drc" and "verify_erc". What they have found stands in the report. */
export const CheckSummary = z.object({
  counts: z.object({ errors: count, warnings: count }),
  /** The report in the project. */
  path: AssemblyRelativePath,
  /** Who has checked: "KiCad 9.0.2", or "built-in". */
  engine: z.string(),
  /** What the check didn't look at, why the user's KiCad couldn't do it, or that the board has no rules of its own. */
  note: z.string().optional(),
  /** What the last check by the same engine hadn't found; absent when there was none. */
  newErrors: z.array(z.string()).optional(),
})
export type CheckSummary = z.infer<typeof CheckSummary>
