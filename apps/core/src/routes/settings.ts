import { Settings } from '@orvenix/model/settings'
import { Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { checked, type Env, jsonBody } from '../request.ts'

export const settingsRoutes = ({ settings }: Core) =>
  new Hono<Env>()
    .get('/settings', (c) => c.json(settings.get()))
    .patch('/settings', async (c) => {
      const change = await jsonBody(c, z.record(z.string(), z.unknown()))
      settings.set(checked({ ...settings.get(), ...change }, Settings))
      return c.json(settings.get())
    })
