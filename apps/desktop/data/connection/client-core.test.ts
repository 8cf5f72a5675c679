/*
 * Drives `CoreClient` against a running core service, so that paths, encodings, error fields and
 * caching are checked end to end. The `client` fixture is built from the address and token of the
 * `core` fixture, and the tests create the projects and threads they work on through it.
 */
import { stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { test as base } from '../../../../tests/running-core.ts'
import { CoreClient } from './client.ts'
import { CoreHttpError } from './http-error.ts'

/** The client of a core service that runs for real. */
const test = base.extend<{ client: CoreClient }>({
  client: async ({ core }, provide) => provide(new CoreClient({ baseUrl: core.url, token: core.token })),
})

test('the core service tells about itself and keeps the settings', async ({ client }) => {
  expect(await client.health()).toMatchObject({ ok: true, authMode: 'local' })
  expect(await client.authState()).toMatchObject({ mode: 'local', status: 'signed_in' })
  expect(await client.getPrivacy()).toMatchObject({ firstInstallScreen: false })
  expect(await client.doctor()).toMatchObject({
    version: expect.any(String) as string,
    agents: expect.any(Array) as [],
  })
  expect(await client.listRouters()).toMatchObject({ routers: expect.any(Array) as [] })
  expect(await client.speechStatus()).toBeInstanceOf(Object)

  await client.patchSettings({ theme: 'dark' })
  await client.saveAgentPreference({ agentId: 'codex', model: 'fast' })
  const settings = await client.saveAgentEffort({ agentId: 'codex', effort: 'high' })
  // The answer to the last save carries the theme and the model as well: each save adds to the
  // settings and leaves the earlier ones in place.
  expect(settings).toMatchObject({ theme: 'dark', agents: { codex: { model: 'fast', effort: 'high' } } })
  expect(await client.getSettings()).toEqual(settings)
})

test('projects and their files', async ({ client }) => {
  const { id } = await client.createProject('USB timer')
  await client.updateProject(id, { name: 'Timer' })
  expect((await client.listProjects()).find((project) => project.id === id)).toMatchObject({ name: 'Timer' })
  // The percent sign, space and hash all have a meaning in a URL, so this name arrives intact only
  // if it is encoded.
  await client.writeFile(id, 'notes/50% faster#.txt', 'Ω')
  await client.writeFile(id, 'a.bin', new Blob(['copper']))
  // A leading slash makes no difference: the path still counts from the project's root.
  expect(await client.readFile(id, '/notes/50% faster#.txt')).toBe('Ω')
  expect((await client.readFileBlob(id, 'a.bin')).size).toBe(6)
  expect((await client.getProject(id)).files.map((file) => file.path)).toContain('a.bin')
  // Catching the rejection turns it into a value, so that its class and its fields can both be
  // checked from one request.
  const missing = await client.readFile(id, 'gone.txt').catch((error: unknown) => error)
  expect(missing).toBeInstanceOf(CoreHttpError)
  expect(missing).toMatchObject({ status: 404, path: 'gone.txt', rawMessage: 'Not Found' })
  // A path that climbs out of the project is answered like a missing file.
  await expect(client.readFile(id, '../../settings')).rejects.toMatchObject({ status: 404 })
  expect(await client.inspectBoardSources(id)).toMatchObject({ projectId: id, mode: 'single' })
  expect(await client.inspectOutputDependencies(id)).toEqual({ revision: expect.any(String) as string })

  // `PIXEL` is declared below the tests, but they run only after the module has been evaluated, so
  // it is set by now.
  const { path } = await client.uploadSketch(id, new Blob([PIXEL], { type: 'image/png' }))
  expect((await client.readFileBlob(id, path)).size).toBeGreaterThan(0)
  await client.writeNotes(id, '# Timer')
  expect(await client.readNotes(id)).toEqual({ content: '# Timer' })
  expect(await client.listComments(id)).toEqual({ comments: [] })

  const draft = await client.createIdeaDraft()
  // Promotion keeps the draft's id, which is why the same id serves to delete the project below.
  expect(await client.promoteIdeaDraft(draft.id, 'Desk lamp')).toMatchObject({ id: draft.id, name: 'Desk lamp' })
  expect(await client.importGitHubDestination('Desk lamp')).toMatchObject({ exists: true })
  for (const own of [id, draft.id]) await client.deleteProject(own)
  const ids = (await client.listProjects()).map((project) => project.id)
  expect(ids.filter((other) => other === id || other === draft.id)).toEqual([])
})

test('an unchanged file is sent once, a changed one again, also with the size and time of the one before', async ({
  client,
}) => {
  // `path` is the project's folder on disk, which lets the test change the file behind the
  // client's back.
  const { id, path: folder } = await client.createProject('USB timer')
  const file = join(folder, 'board.kicad_pcb')
  await client.writeFile(id, 'board.kicad_pcb', 'R1')
  await client.writeFile(id, 'film.mp4', new Blob([new Uint8Array(70 * 1024 * 1024)]))
  // `toBe` compares identity: two reads in a row must give the very same blob, not just equal
  // bytes. `waitFor` repeats the pair until they do, as the first reads may still differ.
  const readTwice = (path: string) =>
    vi.waitFor(async () => {
      const [before, now] = [await client.readFileBlob(id, path), await client.readFileBlob(id, path)]
      expect(now).toBe(before)
      return now
    })
  const known = await readTwice('board.kicad_pcb')
  await readTwice('film.mp4')
  // The times must be read before the file is overwritten, or there would be nothing to put back.
  const { atime, mtime } = await stat(file)
  await writeFile(file, 'R2')
  // `R2` is as long as `R1` and gets its times back, so neither size nor modification time gives
  // the change away. The read below must still return the new content.
  await utimes(file, atime, mtime)
  expect(await client.readFile(id, 'board.kicad_pcb')).toBe('R2')
  // The blob handed out earlier keeps its own content after the file has changed.
  expect(await known.text()).toBe('R1')
  // Again two bytes long, but written through the client this time: the next read must not return
  // the blob kept for `R2`.
  await client.writeFile(id, 'board.kicad_pcb', 'R3')
  expect(await client.readFile(id, 'board.kicad_pcb')).toBe('R3')
})

test('threads, tools and jobs', async ({ client }) => {
  const thread = await client.createThread({ agentId: 'claude' })
  await client.patchThread(thread.id, { title: 'Zeitschalter' })
  // The search matches within a word: `schalter` is found in `Zeitschalter`. The array must also
  // have exactly this one entry.
  expect(await client.listThreads({ q: 'schalter' })).toMatchObject([{ id: thread.id }])
  expect(await client.getThread(thread.id)).toMatchObject({ title: 'Zeitschalter', running: false, runs: [] })
  expect(await client.listMessages(thread.id)).toEqual([])
  expect(await client.searchChats('schalter')).toMatchObject({ titles: [{ id: thread.id }], messages: [] })
  expect(await client.liveRuns()).toEqual([])
  await client.deleteThread(thread.id)
  // The deleted thread is told apart from other missing things by its code, not by the status
  // alone.
  await expect(client.getThread(thread.id)).rejects.toMatchObject({ status: 404, code: 'thread_not_found' })

  expect(await client.toolManifest()).toBeInstanceOf(Array)
  expect(await client.listJobs()).toEqual([])
  await expect(client.callTool('none')).rejects.toMatchObject({ status: 404 })
})

test('the catalog', async ({ client }) => {
  const { projects } = await client.listOpenSource()
  // Only the type is checked, so an empty catalog passes too.
  expect(projects).toBeInstanceOf(Array)
  await expect(client.getOpenSource('nobody/nothing')).rejects.toMatchObject({ status: 404 })
  await expect(client.remixOpenSource('nobody/nothing')).rejects.toMatchObject({ status: 404 })
})

/** The smallest picture. */
const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
