import type { AgentInfo, ReasoningEffort } from '@orvenix/model/agents'
import type { WorkspaceContext } from '@orvenix/model/workspace-context'
import type { Project } from '../project.ts'
import type { ToolResult } from '../tools/tool.ts'

/** Whoever answers in a chat. */
export interface Agent {
  info: AgentInfo
  /** Answers one message. An error that it throws ends the run as failed, and its message is shown. */
  run(turn: Turn): Promise<void>
}

/** One message and everything that an agent can do about it. Each step is stored and reported as it happens. */
export interface Turn {
  text: string
  /** What the user was looking at. */
  context?: WorkspaceContext
  project?: Project
  model: string | null
  effort?: ReasoningEffort
  /** Whether this is the first answer of the thread. */
  first: boolean
  signal: AbortSignal

  say: (text: string) => void
  think: (text: string) => void
  /** Calls a tool of the core service. In a supervised thread one that changes something waits for approval. */
  call: (tool: string, args: object) => Promise<ToolResult>
  /** Waits for the user's answer; without options it is free text. */
  ask: (question: string, options?: string[]) => Promise<string>

  /** Shows a call that the agent makes by itself; what it returns takes the outcome. */
  show: (tool: string, input: unknown) => (output: unknown, isError?: boolean) => void
  /** Waits until somebody allows or denies a call, and says whether it may be made. */
  approve: (tool: string, input: unknown, summary: string) => Promise<boolean>
  /** What the run has used so far. */
  usage: (used: { inputTokens?: number; outputTokens?: number; costUsd?: number }) => void
}
