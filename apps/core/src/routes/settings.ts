import { AgentEffortPreference, AgentPreference } from '@orvenix/model/agents'
import { AgentSettings, Settings } from '@orvenix/model/settings'
import { Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { localOnly } from '../base/refusal.ts'
import { checked, type Env, jsonBody } from '../base/request.ts'

/**
 * Every answer is the whole record. A change names only the top-level fields that it replaces. Who may come in from elsewhere
 * is set by who sits at the computer.
 */
export const settingsRoutes = ({ settings, remote }: Pick<Core, 'settings' | 'remote'>, isElsewhere: boolean) => {
  const change = (fields: object): Settings => {
    settings.set(checked({ ...settings.get(), ...fields }, Settings))
    return settings.get()
  }
  const changeAgent = (id: string, fields: Partial<AgentSettings>) => {
    const { agents } = settings.get()
    return { agents: { ...agents, [id]: { ...AgentSettings.parse(agents[id] ?? {}), ...fields } } }
  }
  return new Hono<Env>()
    .get('/settings', (c) => c.json(settings.get()))
    .patch('/settings', async (c) => {
      const fields = await jsonBody(c, z.record(z.string(), z.unknown()))
      if ('remote' in fields && isElsewhere) throw localOnly()
      if ('remote' in fields) await remote.follow(checked({ ...settings.get(), ...fields }, Settings).remote)
      return c.json(change(fields))
    })
    .put('/settings/agent-preference', async (c) => {
      const { agentId, model } = await jsonBody(c, AgentPreference)
      return c.json(change({ defaultAgent: agentId, ...changeAgent(agentId, { model }) }))
    })
    .put('/settings/agent-effort', async (c) => {
      const { agentId, effort } = await jsonBody(c, AgentEffortPreference)
      return c.json(change(changeAgent(agentId, { effort })))
    })
}
