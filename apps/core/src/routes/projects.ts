/*
 * Turns HTTP requests about projects into calls on the project store: importing, opening a folder,
 * creating, changing, promoting and removing. JSON bodies pass a zod schema in `jsonBody` before
 * their fields are used. Handlers that make or change a project mostly answer with
 * `projects.detail`, read after the change, so the caller gets what holds now and not what it
 * sent. Listing and opening also go through the folder watch, and removing a project reaches into
 * the threads as well.
 */
import { Readable } from 'node:stream'
import { CreateProjectInput, type ProjectManifest } from '@orvenix/model/projects'
import { someText } from '@orvenix/model/fields'
import { Hono } from 'hono'
import * as z from 'zod'
import type { Core } from '../core.ts'
import { adoptBoard } from '../projects/adopt-board.ts'
import { importRepository } from '../projects/import-repository.ts'
import { Refusal } from '../base/refusal.ts'
import { type Env, formFile, jsonBody, PICTURE_LIMIT } from '../base/request.ts'

const PromoteInput = CreateProjectInput.omit({ draft: true })
/**
 * Both fields are optional, so a change may name either. The manifest is checked only as an object
 * with string keys; its values pass through here as they came.
 */
const UpdateInput = z.object({
  name: CreateProjectInput.shape.name.optional(),
  manifest: z.record(z.string(), z.unknown()).optional(),
})

const ImportInput = PromoteInput.extend({ url: someText })

export const projectRoutes = ({
  home,
  projects,
  folderWatch,
  threads,
}: Pick<Core, 'home' | 'projects' | 'folderWatch' | 'threads'>) =>
  new Hono<Env>()
    .get('/projects/import-github/destination', async (c) =>
      c.json(await projects.destination(c.req.query('name') ?? '', c.req.query('parentDirectory'))),
    )
    .post('/projects/import-github', async (c) => {
      // `project` is the store's own object and is swapped for its detail in the answer; whatever
      // else the import found goes out beside it. The request's signal goes along, so the import
      // can notice that the caller has gone.
      const { project, ...found } = await importRepository(
        { home, projects },
        await jsonBody(c, ImportInput),
        c.req.raw.signal,
      )
      return c.json({ project: await projects.detail(project), ...found })
    })
    .post('/projects/open', async (c) => {
      const { path } = await jsonBody(c, z.object({ path: someText }))
      return c.json(await projects.detail(await folderWatch.open(path)))
    })
    .post('/projects/:id/adopt-board', async (c) => {
      const { path } = await jsonBody(c, z.object({ path: someText }))
      await adoptBoard(projects, projects.get(c.req.param('id')), path)
      return c.body(null, 204)
    })
    .post('/projects/:id/sketches', async (c) => {
      const project = projects.get(c.req.param('id'))
      const file = await formFile(c, 'file', PICTURE_LIMIT)
      // The upload is handed on as a stream. The cast bridges the web and Node typings of
      // `ReadableStream`, which differ.
      return c.json({ path: await project.store('sketches', file.name, Readable.fromWeb(file.stream() as never)) })
    })
    .get('/projects', async (c) => {
      // The list is read only once the folder watch has settled.
      await folderWatch.settled()
      return c.json(await projects.list())
    })
    .post('/projects', async (c) => {
      const project = await projects.create(await jsonBody(c, CreateProjectInput))
      return c.json(await projects.detail(project))
    })
    .get('/projects/:id', async (c) => c.json(await projects.detail(projects.get(c.req.param('id')))))
    .patch('/projects/:id', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name, manifest } = await jsonBody(c, UpdateInput)
      // The name is spread last and so wins: `{ name: 'B', manifest: { name: 'A' } }` stores B.
      // Without a name, spreading `undefined` adds nothing.
      await projects.update(project, { ...(manifest as Partial<ProjectManifest>), ...(name && { name }) })
      return c.json(await projects.detail(project))
    })
    .delete('/projects/:id', async (c) => {
      // Refused before anything is touched. A value such as `purge=0` counts as well, being a
      // non-empty string.
      if (c.req.query('purge'))
        throw new Refusal(501, 'not_offered', 'The folder of a project is only deleted by hand.')
      const project = projects.get(c.req.param('id'))
      projects.remove(project)
      // This path lies outside those for which the thread routes load the threads, so they are
      // loaded here before the project is taken out of them.
      await threads.load()
      await threads.leaveProject(project.id)
      return c.body(null, 204)
    })
    .post('/projects/:id/promote', async (c) => {
      const project = projects.get(c.req.param('id'))
      const { name, parentDirectory } = await jsonBody(c, PromoteInput)
      await projects.promote(project, name, parentDirectory)
      return c.json(await projects.detail(project))
    })
