import { randomBytes } from 'node:crypto'
import { sha256 } from '@orvenix/common/node/sha256'
import type { ToolResult } from '../tools/tool.ts'

/** Calls a tool for a run: in its project, and with its user's approval. */
type UseTool = (name: string, args: Record<string, unknown>) => Promise<ToolResult>

interface ToolSession {
  /** Absent in a chat without one: its agent has no tools. */
  projectId: string | undefined
  useTool: UseTool
  /** The agent has read which tools there are. */
  hasListed: () => void
}

/** The agent programs that may call tools now. Each run has a key of its own, which is worth nothing after its end. */
export class ToolSessions {
  /** Where this core service answers; known once it does. */
  address = 'http://127.0.0.1'
  /** By the digest of the key, so that looking one up tells nobody how much of a guess was right. */
  readonly #sessions = new Map<string, ToolSession>()

  get size(): number {
    return this.#sessions.size
  }

  open(projectId: string | undefined, useTool: UseTool): { key: string; listed: Promise<void>; close: () => void } {
    const key = randomBytes(32).toString('base64url')
    const listed = new Promise<void>((hasListed) => this.#sessions.set(sha256(key), { projectId, useTool, hasListed }))
    return { key, listed, close: () => void this.#sessions.delete(sha256(key)) }
  }

  find(key: string): ToolSession | undefined {
    return this.#sessions.get(sha256(key))
  }
}
