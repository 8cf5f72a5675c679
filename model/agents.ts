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

/** The agent and model of new chats. */
export const AgentPreference = z.object({ agentId: AgentId, model: z.string().nullable() })
export type AgentPreference = z.infer<typeof AgentPreference>

/** Null clears the stored effort. */
export const AgentEffortPreference = z.object({ agentId: AgentId, effort: ReasoningEffort.nullable() })
export type AgentEffortPreference = z.infer<typeof AgentEffortPreference>

/** An agent as the core service finds it on this computer. */
export const AgentInfo = z.object({
  id: AgentId,
  displayName: z.string(),
  installed: z.boolean(),
  version: z.string().optional(),
  path: z.string().optional(),
  installHint: z.string(),
  models: z.array(z.string()),
  /** For each alias, the exact model that the installed program reports. */
  modelAliases: z.record(z.string(), z.string()).optional(),
  /** The program's own default, for display. */
  defaultModel: z.string().optional(),
  /** The efforts that the agent offers, by model or alias. */
  modelEfforts: z.record(z.string(), z.array(ReasoningEffort)).optional(),
  /** Whether the agent can wait for approvals. Absent means no. */
  supportsSupervised: z.boolean().optional(),
})
export type AgentInfo = z.infer<typeof AgentInfo>
