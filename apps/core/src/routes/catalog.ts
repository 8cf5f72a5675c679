/*
 * Serves the catalogue of open projects: search, single entries, their preview pictures, and a
 * remix of one. An entry is addressed by owner and slug together.
 */
import type { OpenCatalog } from '@orvenix/model/catalog'
import { Hono } from 'hono'
import { catalogEntry, catalogPicture, remix, searchCatalog } from '../samples/catalog.ts'
import { timestamp } from '../base/clock.ts'
import type { Core } from '../core.ts'
import type { Env } from '../base/request.ts'

export const catalogRoutes = (core: Pick<Core, 'samples' | 'projects'>) =>
  new Hono<Env>()
    .get('/opensource', async (c) => {
      const projects = await searchCatalog(core, c.req.query('q') ?? '')
      // The time is that of this answer, not of the entries in it.
      const catalog: OpenCatalog = { generatedAt: timestamp(), source: 'seed', projects }
      return c.json(catalog)
    })
    .get('/opensource/projects/:owner/:slug', async (c) =>
      c.json(await catalogEntry(core, c.req.param('owner'), c.req.param('slug'))),
    )
    .post('/opensource/projects/:owner/:slug/remix', async (c) =>
      c.json(await remix(core, c.req.param('owner'), c.req.param('slug'))),
    )
    .get('/opensource/preview/:owner/:slug', async (c) => {
      const picture = await catalogPicture(core, c.req.param('owner'), c.req.param('slug'))
      // The media type is fixed, so catalogPicture must give the bytes of an SVG.
      return c.body(new Uint8Array(picture), 200, { 'content-type': 'image/svg+xml' })
    })
