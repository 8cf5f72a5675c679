import * as z from 'zod'
import { someText } from './fields.ts'

/** The milestones of a "Finish it" run, in the order of work. */
export const FinishItMilestoneId = z.enum(['schematic', 'build', 'route', 'verify', 'review'])
export type FinishItMilestoneId = z.infer<typeof FinishItMilestoneId>

export const FINISH_IT_MILESTONE_LABELS: Record<FinishItMilestoneId, string> = {
  schematic: 'Finish schematic',
  build: 'Place footprints',
  route: 'Route copper',
  verify: 'Verify DRC / ERC / SPICE',
  review: 'Review and settle findings',
}

export const FinishItMilestoneState = z.enum(['pending', 'running', 'done', 'skipped', 'failed'])
export type FinishItMilestoneState = z.infer<typeof FinishItMilestoneState>

/** The state of a whole run; it is active while "running" or "stopping". */
export const FinishItStatus = z.enum(['running', 'stopping', 'completed', 'stopped', 'failed'])
export type FinishItStatus = z.infer<typeof FinishItStatus>

/** The commit that settled a milestone. */
export const FinishItCommit = z.object({
  milestone: FinishItMilestoneId,
  sha: z.string(),
  message: z.string(),
  at: z.string(),
})
export type FinishItCommit = z.infer<typeof FinishItCommit>

export const FinishItMilestone = z.object({
  id: FinishItMilestoneId,
  label: z.string(),
  status: FinishItMilestoneState,
  note: z.string().optional(),
  commitSha: z.string().optional(),
  startedAt: z.string().optional(),
  endedAt: z.string().optional(),
})
export type FinishItMilestone = z.infer<typeof FinishItMilestone>

/** One run that works a project's board through the milestones. */
export const FinishItSession = z.object({
  id: z.string(),
  projectId: someText,
  /** The chat thread in which the agent works. */
  threadId: z.string(),
  /** The agent run that drives it at the moment. */
  runId: z.string().nullable(),
  status: FinishItStatus,
  currentMilestone: FinishItMilestoneId.nullable(),
  milestones: z.array(FinishItMilestone),
  commits: z.array(FinishItCommit),
  error: z.string().nullable(),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
})
export type FinishItSession = z.infer<typeof FinishItSession>

export const FinishItState = z.object({
  session: FinishItSession.nullable(),
  /** Absent counts as true. */
  needsWork: z.boolean().optional(),
})
export type FinishItState = z.infer<typeof FinishItState>
