import { type Changes, withChanges } from '@orvenix/common/changes'
import { createTaskQueue } from '@orvenix/common/tasks'
import { AgentEffortPreference, AgentPreference } from '@orvenix/model/agents'
import { type AgentSettings, Settings } from '@orvenix/model/settings'
import { Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { localOnly } from '../base/refusal.ts'
import { checked, type Env, jsonBody } from '../base/request.ts'

/**
 * Every answer is the whole record. A change is laid over what holds at that moment and names only what it replaces, down to one
 * field of one agent: whatever others have set meanwhile stays. Who may come in from elsewhere is set by who sits at the computer.
 */
export const settingsRoutes = ({ settings, remote }: Pick<Core, 'settings' | 'remote'>, isElsewhere: boolean) => {
  const changed = (changes: object) => checked(withChanges(settings.get(), changes as Changes<Settings>), Settings)
  const change = (changes: object): Settings => {
    settings.set(changed(changes))
    return settings.get()
  }
  const changeAgent = (id: string, fields: Partial<AgentSettings>) => ({ agents: { [id]: fields } })
  /** The listener has to be where the settings say, so the next change waits until it is. */
  const oneAtATime = createTaskQueue()
  return new Hono<Env>()
    .get('/settings', (c) => c.json(settings.get()))
    .patch('/settings', async (c) => {
      const changes = await jsonBody(c, z.record(z.string(), z.unknown()))
      if (!('remote' in changes)) return c.json(change(changes))
      if (isElsewhere) throw localOnly()
      return oneAtATime(async () => {
        await remote.follow(changed(changes).remote)
        try {
          return c.json(change(changes))
        } catch (error) {
          // What can't be saved doesn't hold: nobody may come in who isn't meant to.
          await remote.follow(settings.get().remote)
          throw error
        }
      })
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
