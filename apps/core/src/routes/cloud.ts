import type { CloudStatus } from '@orvenix/model/core-answers'
import type { ProjectSummary } from '@orvenix/model/projects'
import { Hono } from 'hono'
import type { Core } from '../core.ts'
import type { Env } from '../base/request.ts'

/** What the signed-in account has in the cloud. */
export const cloudRoutes = ({
  projects,
  settings,
  signIn,
  teamProjects,
}: Pick<Core, 'projects' | 'settings' | 'signIn' | 'teamProjects'>) =>
  new Hono<Env>()
    .get('/cloud/status', (c) => {
      const orgs = signIn.organisations()
      const { dashboardUrl } = signIn.state()
      const chosen = orgs.find(({ id }) => id === settings.get().cloudOrgId) ?? orgs.find(({ personal }) => personal)
      const status: CloudStatus = {
        available: true,
        signedIn: signIn.account() !== undefined,
        orgs,
        activeOrgId: chosen?.id ?? null,
        dashboardUrl,
      }
      return c.json(status)
    })
    .get('/cloud/team-projects', async (c) => c.json(await teamProjects.list()))
    .get('/cloud/team-projects/:id/boards', async (c) => c.json(await teamProjects.boards(c.req.param('id'))))
    .post('/cloud/team-projects/:id/boards/:board/import', async (c) => {
      const copy = await teamProjects.copyBoard(c.req.param('id'), c.req.param('board'))
      return c.json((await projects.detail(copy)) satisfies ProjectSummary)
    })
