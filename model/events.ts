import * as z from 'zod'
import { AgentId } from './agents.ts'
import { anyJson } from './fields.ts'
import { FinishItMilestoneId, FinishItSession } from './finish-it.ts'
import { ApprovalDecision, ApprovalResolvedBy } from './message-parts.ts'
import { RouteFrame, RouteMeta, RouteResult, RouteStatic } from './routing.ts'
import { SchematicFocus } from './schematic-focus.ts'
import { AuthState } from './sign-in.ts'

const event = <Topic extends string, Fields extends z.ZodRawShape>(topic: Topic, fields: Fields) =>
  z.object({
    /** When the core service sent the event, in milliseconds since 1970. */
    ts: z.number(),
    topic: z.literal(topic),
    ...fields,
  })

const id = z.string()
const session = FinishItSession
/** Which change of the run's message this is, see `MessageRecord`. */
const change = { revision: z.number().int().optional() }

/** An event of the core service's stream. */
export const CoreEvent = z.discriminatedUnion('topic', [
  event('project.schematic_focus', { focus: SchematicFocus }),
  /** Paths are relative to the project. */
  event('project.changed', { projectId: id, paths: z.array(z.string()) }),

  event('agent.started', { runId: id, threadId: id, agentId: AgentId }),
  /** Extends the message's last part if that is of the same kind, else starts a new one. */
  event('agent.delta', { ...change, runId: id, messageId: id, part: z.enum(['text', 'thinking']), delta: z.string() }),
  event('agent.tool_use', { ...change, runId: id, messageId: id, id, name: z.string(), input: anyJson }),
  event('agent.tool_result', {
    ...change,
    runId: id,
    messageId: id,
    id,
    output: anyJson,
    isError: z.boolean().optional(),
  }),
  /** What the run has used so far. */
  event('agent.usage', {
    runId: id,
    inputTokens: z.number().optional(),
    outputTokens: z.number().optional(),
    costUsd: z.number().optional(),
  }),
  event('agent.done', {
    runId: id,
    threadId: id,
    status: z.enum(['completed', 'aborted', 'failed']),
    /** The agent's own session. */
    sessionId: id.optional(),
    exitCode: z.number().optional(),
  }),
  event('agent.error', { runId: id, message: z.string() }),
  event('agent.approval_requested', {
    ...change,
    runId: id,
    threadId: id,
    requestId: id,
    tool: z.string(),
    input: anyJson,
    summary: z.string(),
    forChat: z.literal(true).optional(),
  }),
  event('agent.approval_resolved', {
    ...change,
    runId: id,
    threadId: id,
    requestId: id,
    decision: ApprovalDecision,
    by: ApprovalResolvedBy,
  }),
  event('agent.input_requested', {
    ...change,
    runId: id,
    threadId: id,
    requestId: id,
    question: z.string(),
    options: z.array(z.string()).optional(),
  }),
  event('agent.input_resolved', { ...change, runId: id, threadId: id, requestId: id, answer: z.string() }),

  event('job.started', { jobId: id, kind: z.string(), projectId: id.optional() }),
  event('job.progress', { jobId: id, progress: z.number().min(0).max(1).optional(), note: z.string().optional() }),
  event('job.done', { jobId: id, result: anyJson }),
  event('job.failed', { jobId: id, error: z.string() }),
  event('job.cancelled', { jobId: id }),

  event('route.meta', { meta: RouteMeta }),
  event('route.static', { static: RouteStatic }),
  event('route.frame', { frame: RouteFrame }),
  event('route.done', { result: RouteResult }),

  event('thread.created', { threadId: id, projectId: id.nullable() }),
  /** The title is there only when it is what changed. */
  event('thread.updated', { threadId: id, title: z.string().optional() }),
  event('thread.deleted', { threadId: id }),

  event('auth.state', { state: AuthState }),

  // What belongs to no project. Each only says that there is something new to read.
  event('settings.changed', {}),
  event('cloud.changed', {}),

  event('device.paired', { deviceId: id, label: z.string() }),
  event('device.revoked', { deviceId: id }),
  /** The code that was to hold until then lets no device in any more. */
  event('device.offer_ended', { expiresAt: z.string() }),
  event('remote.state', {
    enabled: z.boolean(),
    host: z.string().optional(),
    port: z.number().optional(),
    error: z.string().optional(),
  }),
  event('remote.relay', { connected: z.boolean(), url: z.string(), error: z.string().optional() }),

  event('core.shutdown', { reason: z.string() }),

  event('finish_it.started', { session }),
  event('finish_it.progress', { session, note: z.string().optional() }),
  event('finish_it.milestone', { session, milestone: FinishItMilestoneId, commitSha: z.string().optional() }),
  event('finish_it.stopped', { session }),
  event('finish_it.done', { session }),
  event('finish_it.failed', { session, error: z.string() }),
])
export type CoreEvent = z.infer<typeof CoreEvent>
