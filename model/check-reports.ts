import * as z from 'zod'
import { count } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'

/** The answer of "verify_drc" and "verify_erc". What they have found stands in the report. */
export const CheckSummary = z.object({
  counts: z.object({ errors: count, warnings: count }),
  /** The report in the project. */
  path: AssemblyRelativePath,
  /** What the check didn't look at, in a sentence. */
  note: z.string().optional(),
})
export type CheckSummary = z.infer<typeof CheckSummary>
