import type { AgentId } from '@orvenix/model/agents'
import { guide } from './guide.ts'
import type { Agent } from './turn.ts'

const REASON = 'This core service answers with its own guide and can run no other agent.'

const missing = (id: AgentId, displayName: string): Agent => ({
  info: { id, displayName, installed: false, installHint: REASON, models: [] },
  run: () => Promise.reject(new Error(REASON)),
})

/** Who can answer in chats. A new agent is one more file beside this and its name here. */
export const AGENTS: Agent[] = [guide, missing('codex', 'Codex'), missing('cursor', 'Cursor'), missing('grok', 'Grok')]
