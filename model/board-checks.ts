import * as z from 'zod'

/** The acceptance checks of a placed board. */
export const AcceptCode = z.enum(['A1', 'A2', 'A3', 'A4', 'A5', 'A6', 'A7', 'A8', 'A9'])
export type AcceptCode = z.infer<typeof AcceptCode>

export const AcceptResult = z.object({
  code: AcceptCode,
  /** "na": the check doesn't apply to this board; "error": it couldn't be made. */
  status: z.enum(['pass', 'fail', 'na', 'error']),
  figures: z.record(z.string(), z.union([z.number(), z.string(), z.boolean()])).default({}),
  evidence: z.array(z.string()).default([]),
})
export type AcceptResult = z.infer<typeof AcceptResult>

/** One measurement of the board with this hash. */
export const AcceptRecord = z.object({ at: z.string(), sha256: z.string(), results: z.array(AcceptResult) })
export type AcceptRecord = z.infer<typeof AcceptRecord>

/** The answer of GET /projects/<id>/board-checks. Codes are labels here: a newer core service may have more of them. */
export const BoardChecks = z.object({
  /** Whether the project has ever been measured or worked on this way. */
  used: z.boolean(),
  /** "stale": measured on an earlier state of the board. */
  state: z.enum(['none', 'stale', 'current']),
  failing: z.array(z.string()),
  /** What nobody has looked at, such as the schematic where there is none. */
  unmeasured: z.array(z.string()).optional(),
  /** What failed already when the work began. */
  baselineFailing: z.array(z.string()),
  regressions: z.array(z.string()),
  /** "no-regression": a board that came in failing must only not get worse. */
  mode: z.enum(['strict', 'no-regression']),
  at: z.string().optional(),
  history: z
    .array(
      z.object({
        at: z.string(),
        failing: z.array(z.string()),
        unmeasured: z.array(z.string()).optional(),
        pass: z.boolean(),
        current: z.boolean(),
      }),
    )
    .optional(),
  /** Edits that were tried on the board. A verdict that begins with "PASS" is good. */
  candidates: z
    .array(
      z.object({
        id: z.string(),
        verdict: z.string(),
        startedAt: z.string(),
        seconds: z.number(),
        collateralNets: z.number(),
      }),
    )
    .optional(),
  review: z
    .object({
      state: z.enum(['none', 'stale', 'open', 'errors', 'pass']),
      open: z.number().optional(),
      mustFix: z.number().optional(),
      at: z.string().optional(),
    })
    .optional(),
  /** The requirements that were derived from the circuit, and whether somebody has confirmed them. */
  onboarding: z
    .object({
      toConfirm: z.number(),
      confirmed: z.boolean(),
      by: z.enum(['agent', 'owner']).optional(),
      at: z.string().optional(),
    })
    .nullable()
    .optional(),
})
export type BoardChecks = z.infer<typeof BoardChecks>
