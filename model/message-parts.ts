import * as z from 'zod'
import { anyJson } from './fields.ts'
import { WorkspaceContext } from './workspace-context.ts'

/** The answer to an agent's request for approval. */
export const ApprovalDecision = z.enum(['approve', 'deny'])
export type ApprovalDecision = z.infer<typeof ApprovalDecision>

/** Who settled an approval. "timeout": nobody answered, and it was denied. */
export const ApprovalResolvedBy = z.enum(['desktop', 'device', 'timeout'])
export type ApprovalResolvedBy = z.infer<typeof ApprovalResolvedBy>

/** One part of a chat message. */
export const MessagePart = z.discriminatedUnion('type', [
  z.object({ type: z.literal('workspace_context'), context: WorkspaceContext }),
  z.object({ type: z.literal('text'), text: z.string() }),
  z.object({ type: z.literal('thinking'), text: z.string() }),
  /** The call runs until a "tool_result" with the same id follows. */
  z.object({ type: z.literal('tool_use'), id: z.string(), name: z.string(), input: anyJson }),
  z.object({ type: z.literal('tool_result'), id: z.string(), output: anyJson, isError: z.boolean().optional() }),
  /** An attached file of the project. */
  z.object({ type: z.literal('image'), path: z.string(), mime: z.string() }),
  /** A tool call that waits, or waited, for a person's decision. */
  z.object({
    type: z.literal('approval'),
    requestId: z.string(),
    tool: z.string(),
    input: anyJson,
    /** What is to be allowed, all of it: lines, or the command itself. */
    summary: z.string(),
    /** To allow it also allows later commands of the same chat. */
    forChat: z.literal(true).optional(),
    decision: z.enum(['pending', ...ApprovalDecision.options]),
    /** Absent once nobody can decide any more, since the run has ended. */
    by: ApprovalResolvedBy.optional(),
  }),
  /** Without options the answer is free text; it is null until given. */
  z.object({
    type: z.literal('question'),
    requestId: z.string(),
    question: z.string(),
    options: z.array(z.string()).optional(),
    answer: z.string().nullable(),
  }),
])
export type MessagePart = z.infer<typeof MessagePart>

/** Whether the agent waits for the user with this part. */
export const partWaits = (part: MessagePart): boolean =>
  (part.type === 'approval' && part.decision === 'pending') || (part.type === 'question' && part.answer === null)
