import { join } from 'node:path'
import { AgentId } from '@orvenix/model/agents'
import * as z from 'zod'
import { logError } from '../base/log-error.ts'
import { storedRecord } from '../base/stored-record.ts'
import { guide } from './guide/guide.ts'
import { AGENT_PROGRAMS } from './programs/agent-programs.ts'
import { type AgentServices, ProgramAgent } from './programs/program-agent.ts'
import type { Agent } from './turn.ts'

/** Who can answer in chats: the programs that the user has installed. The guide keeps the place of one that isn't. */
export function agentsOf(services: AgentServices): Agent[] {
  const programs = AGENT_PROGRAMS.map((program) => new ProgramAgent(program, services))
  const beginWithInstalled = chooserForNewChats(programs, services)
  beginWithInstalled()
  return programs.map((agent) => ({
    get info() {
      const { info } = agent
      return info.id === guide.info.id && !info.installed ? { ...guide.info, installHint: info.installHint } : info
    },
    async look() {
      beginWithInstalled()
      await agent.look()
    },
    async run(turn) {
      const { id, installed } = agent.info
      if (id === guide.info.id && !installed) return guide.run(turn)
      // Chosen while the guide answered here.
      const isGuides = turn.model === guide.info.defaultModel
      return turn.finishIt.handOver(isGuides ? { ...turn, model: null } : turn, (own) => agent.run(own))
    },
    ended: () => agent.ended(),
  }))
}

/**
 * New chats begin with an agent that is installed. That is looked after only when one has come or gone, so that whoever
 * prefers the guide keeps it.
 */
function chooserForNewChats(programs: ProgramAgent[], { home, settings }: AgentServices): () => void {
  const known = storedRecord(join(home, 'agents', 'installed.json'), z.array(AgentId), [])
  return () => {
    const installed = programs.flatMap(({ info }) => (info.installed ? info.id : []))
    if (installed.join() === known.get().join()) return
    const current = settings.get()
    try {
      if (!installed.includes(current.defaultAgent)) {
        settings.set({ ...current, defaultAgent: installed[0] ?? guide.info.id })
      }
      known.set(installed)
    } catch (error) {
      logError(error) // on a full disk, chats go on as they are
    }
  }
}
