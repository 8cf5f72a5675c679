import type { SharedProject } from '@orvenix/model/sharing'
import { type Context, Hono } from 'hono'
import * as z from 'zod'
import { logError } from '../base/log-error.ts'
import { checked, type Env } from '../base/request.ts'
import { snapshotWith } from '../cloud/shown-project.ts'
import type { Core } from '../core.ts'
import { jsonWithFiles } from './json-with-files.ts'

/** Either a new choice of viewers, or the same ones again. */
const Publication = z
  .object({ visibility: z.enum(['restricted', 'unlisted']).optional(), updateOnly: z.literal('true').optional() })
  .refine(({ visibility, updateOnly }) => (visibility === undefined) !== (updateOnly === undefined), {
    error: 'Name either a visibility or an update',
  })

/** What projects show to others, and the design files that several people work on. */
export const sharingRoutes = ({
  projects,
  projectShares,
  contributions,
  signIn,
}: Pick<Core, 'projects' | 'projectShares' | 'contributions' | 'signIn'>) => {
  const projectOf = (c: Context<Env>) => projects.get(c.req.param('id') ?? '')
  return new Hono<Env>()
    .get('/projects/:id/share', async (c) => {
      signIn.followAddress() // the page makes links of it
      const state = await projectShares.state(projectOf(c))
      if (state.visibility !== 'private') await contributions.noteTakenOver(projectOf(c)).catch(logError)
      return c.json(state)
    })
    .put('/projects/:id/share', async (c) => {
      const { visibility } = checked(c.req.query(), Publication)
      return c.json(await projectShares.publish(projectOf(c), visibility))
    })
    .delete('/projects/:id/share', async (c) => c.json(await projectShares.withdraw(projectOf(c))))
    .post('/projects/:id/share/preview', async (c) => {
      const shown = await projectShares.preview(projectOf(c))
      return jsonWithFiles((textOf) => snapshotWith(shown, textOf))
    })
    .get('/shared-projects/:share', async (c) => {
      const { status, shown } = await projectShares.shared(c.req.param('share'))
      return jsonWithFiles((textOf): SharedProject => ({ ...status, snapshot: snapshotWith(shown, textOf) }))
    })
    .get('/shared-projects/:share/status', async (c) => c.json(await projectShares.status(c.req.param('share'))))
    .get('/projects/:id/contributions', async (c) => c.json(await contributions.state(projectOf(c))))
    .put('/projects/:id/contributions/:source', async (c) => {
      await contributions.publish(projectOf(c), c.req.param('source'))
      return c.body(null, 204)
    })
}
