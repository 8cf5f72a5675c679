/*
 * Publishes and withdraws project pages, previews them, reads those that others have shared, and
 * publishes contributions by source. Before a project is published or previewed, `withPictures`
 * renews its pictures, so that step comes first in each such handler. Options travel in the query
 * and are checked by zod schemas. Answers that carry a snapshot are built inside `jsonWithFiles`,
 * whose `textOf` is passed on to `snapshotWith`.
 */
import type { SharedProject } from '@orvenix/model/sharing'
import { type Context, Hono } from 'hono'
import * as z from 'zod'
import { logError } from '../base/log-error.ts'
import { checked, type Env } from '../base/request.ts'
import { snapshotWith } from '../cloud/shown-project.ts'
import type { Core } from '../core.ts'
import type { Toolbox } from '../tools/index.ts'
import { renewPictures } from '../tools/pcb/current-pictures.ts'
import { jsonWithFiles } from './json-with-files.ts'

/** Either a new choice of viewers, or the same ones again. */
const Publication = z
  .object({
    visibility: z.enum(['restricted', 'unlisted']).optional(),
    updateOnly: z.literal('true').optional(),
    /** Also where the page shows what others have published since. */
    replacesNewer: z.literal('true').optional(),
  })
  .refine(({ visibility, updateOnly }) => (visibility === undefined) !== (updateOnly === undefined), {
    error: 'Name either a visibility or an update',
  })

/**
 * The flag is either the text `true` or absent; `replacesNewer=false` is refused rather than read
 * as no.
 */
const Withdrawal = z.object({ replacesNewer: z.literal('true').optional() })

/** What projects show to others, and the design files that several people work on. */
export const sharingRoutes = (core: Toolbox & Pick<Core, 'projectShares' | 'contributions' | 'signIn'>) => {
  const { projects, projectShares, contributions, signIn } = core
  const projectOf = (c: Context<Env>) => projects.get(c.req.param('id') ?? '')
  /** Callers name the outdated pictures that the user has chosen to keep. */
  const withPictures = async (c: Context<Env>, sourceId?: string) => {
    const project = projectOf(c)
    // `kept` may be repeated: `?kept=a&kept=b` gives both. `sourceId` is set only when a
    // contribution is published. The signal lets the work end when the caller leaves.
    await renewPictures(core, project, { sourceId, kept: c.req.queries('kept'), signal: c.req.raw.signal })
    return project
  }
  return new Hono<Env>()
    .get('/projects/:id/share', async (c) => {
      signIn.followAddress() // the page makes links of it
      const state = await projectShares.state(projectOf(c))
      // A side task for projects that are shown to others. Its failure is only logged, because the
      // caller asked for the state, which is already at hand.
      if (state.visibility !== 'private') await contributions.noteTakenOver(projectOf(c)).catch(logError)
      return c.json(state)
    })
    .put('/projects/:id/share', async (c) => {
      // With `updateOnly=true` the visibility is `undefined`, and that is how `publish` learns
      // that the viewers stay the same. The query is checked before any picture is renewed, so a
      // wrong one costs no work.
      const { visibility, replacesNewer } = checked(c.req.query(), Publication)
      return c.json(await projectShares.publish(await withPictures(c), visibility, replacesNewer !== undefined))
    })
    .delete('/projects/:id/share', async (c) => {
      const { replacesNewer } = checked(c.req.query(), Withdrawal)
      return c.json(await projectShares.withdraw(projectOf(c), replacesNewer !== undefined))
    })
    .post('/projects/:id/share/preview', async (c) => {
      const shown = await projectShares.preview(await withPictures(c))
      // The preview has the same snapshot form as a shared project, though without the status
      // fields.
      return jsonWithFiles((textOf) => snapshotWith(shown, textOf))
    })
    .get('/shared-projects/:share', async (c) => {
      const { status, shown } = await projectShares.shared(c.req.param('share'))
      return jsonWithFiles((textOf): SharedProject => ({ ...status, snapshot: snapshotWith(shown, textOf) }))
    })
    .get('/shared-projects/:share/status', async (c) => c.json(await projectShares.status(c.req.param('share'))))
    .get('/projects/:id/contributions', async (c) => c.json(await contributions.state(projectOf(c))))
    .put('/projects/:id/contributions/:source', async (c) => {
      const sourceId = c.req.param('source')
      // The same source id goes to both steps, so the pictures are renewed for the source that is
      // then published.
      await contributions.publish(await withPictures(c, sourceId), sourceId)
      return c.body(null, 204)
    })
}
