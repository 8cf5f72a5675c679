/*
 * Reports the state of the cloud for the signed-in account, and lets it list team projects, look
 * at their boards and copy one into a project here. Sign-in state and settings are read anew for
 * each status request.
 */
import type { CloudStatus } from '@orvenix/model/core-answers'
import type { ProjectSummary } from '@orvenix/model/projects'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import { activeOrganisation } from '../cloud/acting.ts'
import type { Env } from '../base/request.ts'

/** What the signed-in account has in the cloud. */
export const cloudRoutes = ({
  cloud,
  projects,
  settings,
  signIn,
  teamProjects,
}: Pick<Core, 'cloud' | 'projects' | 'settings' | 'signIn' | 'teamProjects'>) =>
  new Hono<Env>()
    .get('/cloud/status', async (c) => {
      // This comes before the sign-in state is read below, so that the answer is built after the
      // address has been followed.
      signIn.followAddress()
      const { isReadable, problem } = await cloud.state()
      const orgs = signIn.organisations()
      const { dashboardUrl } = signIn.state()
      const status: CloudStatus = {
        available: isReadable,
        signedIn: signIn.account() !== undefined,
        orgs,
        activeOrgId: activeOrganisation({ signIn, settings })?.id ?? null,
        dashboardUrl,
        error: problem,
      }
      return c.json(status)
    })
    .get('/cloud/team-projects', async (c) => c.json(await teamProjects.list()))
    .get('/cloud/team-projects/:id/boards', async (c) => c.json(await teamProjects.boards(c.req.param('id'))))
    .post('/cloud/team-projects/:id/boards/:board/import', async (c) => {
      const copy = await teamProjects.copyBoard(c.req.param('id'), c.req.param('board'))
      // The import answers with the detail of the new copy; "satisfies" checks its shape without
      // narrowing its type.
      return c.json((await projects.detail(copy)) satisfies ProjectSummary)
    })
