import * as z from 'zod'

/** The coding agent that runs a thread or a message. */
export const AgentId = z.enum(['claude', 'codex', 'cursor', 'grok'])
export type AgentId = z.infer<typeof AgentId>

/** Whether tool calls run without asking ("full") or wait for a person's approval ("supervised"). */
export const RuntimeMode = z.enum(['full', 'supervised'])
export type RuntimeMode = z.infer<typeof RuntimeMode>

/** How hard an agent thinks. */
export const ReasoningEffort = z.enum(['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'ultra'])
export type ReasoningEffort = z.infer<typeof ReasoningEffort>
