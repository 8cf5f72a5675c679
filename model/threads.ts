import * as z from 'zod'
import { AgentId, RuntimeMode } from './agents.ts'
import { someText } from './fields.ts'
import { ApprovalDecision, MessagePart } from './message-parts.ts'
import { ProjectId } from './projects.ts'
import { WorkspaceContext } from './workspace-context.ts'

export const ThreadRecord = z.object({
  id: z.string(),
  /** Null for a thread outside any project. */
  projectId: ProjectId.nullable(),
  folderId: z.string().nullable(),
  title: z.string(),
  /** Never leaves this computer. */
  pinned: z.boolean(),
  archived: z.boolean(),
  agentId: AgentId,
  /** Null: the agent's default. */
  model: z.string().nullable(),
  parentThreadId: z.string().nullable(),
  /** The message of the parent thread at which this one branched. */
  branchFromMessageId: z.string().nullable(),
  /** Absent means "full". */
  runtimeMode: RuntimeMode.optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
})
export type ThreadRecord = z.infer<typeof ThreadRecord>

export const CreateThreadInput = z.object({
  agentId: AgentId,
  projectId: ProjectId.nullish(),
  title: z.string().optional(),
  model: z.string().optional(),
  parentThreadId: z.string().optional(),
  branchFromMessageId: z.string().optional(),
  runtimeMode: RuntimeMode.optional(),
})
export type CreateThreadInput = z.infer<typeof CreateThreadInput>

export const UpdateThreadInput = z.object({
  title: z.string().optional(),
  pinned: z.boolean().optional(),
  archived: z.boolean().optional(),
  folderId: z.string().nullish(),
  agentId: AgentId.optional(),
  model: z.string().nullish(),
  runtimeMode: RuntimeMode.optional(),
})
export type UpdateThreadInput = z.infer<typeof UpdateThreadInput>

/** What a supervised run waits for. */
export const PendingInteractions = z.object({ approvals: z.array(z.unknown()), inputs: z.array(z.unknown()) })
export type PendingInteractions = z.infer<typeof PendingInteractions>

export const ApprovalAnswer = z.object({ decision: ApprovalDecision })
export type ApprovalAnswer = z.infer<typeof ApprovalAnswer>

export const InputAnswer = z.object({ answer: z.string() })
export type InputAnswer = z.infer<typeof InputAnswer>

export const MessageRecord = z.object({
  id: z.string(),
  threadId: z.string(),
  role: z.enum(['user', 'assistant', 'tool', 'system']),
  /** For an assistant's message, the text of its text parts. */
  contentMd: z.string(),
  /** In the order in which they arose, at most one approval or question for each request. */
  parts: z.array(MessagePart),
  /** The agent run that wrote the message. */
  runId: z.string().nullable(),
  /**
   * How many events have changed the message so far. Whoever follows them can tell from it which ones a fetched message
   * holds already. Some core services don't count.
   */
  revision: z.number().int().optional(),
  /** Present while a user's message waits for the live run to end. */
  status: z.literal('queued').optional(),
  createdAt: z.string(),
})
export type MessageRecord = z.infer<typeof MessageRecord>

/** A file of the project that goes with a message. */
export const Attachment = z.object({ path: z.string(), mime: z.string() })
export type Attachment = z.infer<typeof Attachment>

export const SendMessageInput = z.object({
  workspaceContext: WorkspaceContext.optional(),
  content: someText,
  attachments: z.array(Attachment).default([]),
  agentId: AgentId.optional(),
  model: z.string().optional(),
  /** Keep the message and send it when the live run ends. */
  queue: z.boolean().optional(),
})
export type SendMessageInput = z.infer<typeof SendMessageInput>

/** One run of an agent in a thread. */
export const RunRecord = z.object({
  id: z.string(),
  threadId: z.string(),
  agentId: AgentId,
  agentSessionId: z.string().nullable(),
  status: z.enum(['running', 'completed', 'aborted', 'failed']),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
  /** How long it has waited for answers and approvals of the user. */
  waitedMs: z.number().optional(),
  exitCode: z.number().nullable(),
})
export type RunRecord = z.infer<typeof RunRecord>
