/*
 * Tests the project routes of the core service from the outside: creating, promoting, importing,
 * opening, renaming and removing projects, and picking up folders that were changed by hand. Tests
 * take an `app` fixture, send requests through `app.read` for the parsed body or `app.ask` where
 * the status matters, and compare answers with what lies on disk. Changes made behind the
 * service's back are followed by `listAfterLook`, often after the clock has been shifted, because
 * a fresh folder is not taken up at once. Imports from Git run against a local repository that
 * `published` puts behind a web address through environment variables. Tests of an interrupted or
 * repeated start open a second core with a `home` of its own.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { cp, mkdir, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { moveOver } from '@orvenix/common/node/move-over'
import { expect, vi } from 'vitest'
import { hasGit, writeProgram } from '../../../../tests/program.ts'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import { closeCore, openCore } from '../core.ts'

/** The list after a look at what others have done in the projects folder. */
async function listAfterLook({ core, read }: TestApp): Promise<{ id: string; name: string; path: string }[]> {
  // Awaited first, so that the list read next already takes in folders that were added, moved or
  // deleted on disk.
  await core.folderWatch.look()
  return read('/projects')
}

const paths = (files: { path: string }[]) => files.map(({ path }) => path)

test('an idea draft becomes a project under the same id, with its files and chats', async ({ app }) => {
  const idea = await app.read('/projects', { method: 'POST', json: { name: 'Untitled idea', draft: true } })
  expect(idea).toMatchObject({ isDraft: true, manifest: { ideaDraft: {} } })
  const form = new FormData()
  form.set('file', new File(['png'], 'sketch.scene.png'))
  const upload = () => app.read(`/projects/${idea.id}/sketches`, { method: 'POST', body: form })
  // The uploads are awaited one after the other, so the first gets the plain name. The number goes
  // before the last extension only: `sketch.scene.png` becomes `sketch.scene-2.png`.
  expect([await upload(), await upload()]).toEqual([
    { path: 'sketches/sketch.scene.png' },
    { path: 'sketches/sketch.scene-2.png' },
  ])
  const thread = await app.read('/threads', { method: 'POST', json: { agentId: 'claude', projectId: idea.id } })

  const promote = (json: object) => app.ask(`/projects/${idea.id}/promote`, { method: 'POST', json })
  // "apps" is there for whoever has started the core service.
  for (const parentDirectory of ['/not/there', 'apps']) {
    // One folder does not exist and the other is a relative path; both must be refused with the
    // same code.
    const refused = await promote({ name: 'Lamp', parentDirectory })
    expect([refused.status, await refused.json()]).toMatchObject([400, { error: { code: 'invalid_parent_directory' } }])
  }
  // A name of nothing but spaces counts as empty. The refusals must leave the draft as it is,
  // since the next promotion has to succeed.
  expect((await promote({ name: '  ' })).status).toBe(400)
  const project = await (await promote({ name: 'Desk/lamp' })).json()
  // A slash cannot be part of a folder name, so the folder becomes `Desk-lamp` while the project
  // keeps the name as typed.
  expect(project).toMatchObject({ id: idea.id, name: 'Desk/lamp', path: join(app.core.projectsFolder, 'Desk-lamp') })
  expect([project.isDraft, project.manifest.ideaDraft]).toEqual([undefined, undefined])
  // The sketches have moved along with the folder. The hyphen sorts before the dot, which puts
  // `scene-2.png` ahead of `scene.png`.
  expect(paths(project.files)).toEqual(['orvenix.json', 'sketches/sketch.scene-2.png', 'sketches/sketch.scene.png'])
  // The thread was stored under the idea's id, so it is found only because promotion keeps that
  // id.
  expect(await app.read(`/threads?projectId=${idea.id}`)).toMatchObject([{ id: thread.id }])
})

test('projects and ideas that get a taken name can be told apart by a number', async ({ app }) => {
  const create = (json: object) => app.read('/projects', { method: 'POST', json })
  const idea = await create({ name: 'Untitled idea', draft: true })
  const first = await create({ name: 'Lamp' })
  const second = await create({ name: 'Lamp' })
  // The idea is older than both projects but asks for the name last, so it gets the 3: numbers
  // follow the order in which the name is taken.
  const third = await app.read(`/projects/${idea.id}/promote`, { method: 'POST', json: { name: 'Lamp' } })
  expect([first, second, third].map(({ name, path }) => [name, path])).toEqual(
    ['Lamp', 'Lamp 2', 'Lamp 3'].map((name) => [name, join(app.core.projectsFolder, name)]),
  )
})

test('projects that get the same name at once have a folder each', async ({ app: { client, core } }) => {
  const template = (await core.projects.create({ name: 'Template' })).folder
  const ideas = [await client.createIdeaDraft(), await client.createIdeaDraft()]
  // Six requests for one name start together, in three ways: an empty project, a copy of a
  // template and a promoted idea. If looking for a free name and taking its folder could be
  // interleaved, two of them would end up in the same place.
  await Promise.all([
    ...[1, 2].map(() => client.createProject('Lamp')),
    ...[1, 2].map(() => core.projects.create({ name: 'Lamp' }, template)),
    ...ideas.map(({ id }) => client.promoteIdeaDraft(id, 'Lamp')),
  ])
  // Sorted, because which request gets which number depends on timing. Only the set of names is
  // certain.
  const names = (await client.listProjects()).map(({ name }) => name).toSorted()
  expect(names).toEqual(['Lamp', 'Lamp 2', 'Lamp 3', 'Lamp 4', 'Lamp 5', 'Lamp 6', 'Template'])
})

test('an idea that is promoted twice at once becomes one project, and no idea again', async ({ app }) => {
  const idea = await app.read('/projects', { method: 'POST', json: { name: 'Untitled idea', draft: true } })
  const note = { args: { requestedBuild: 'A lamp' }, project: idea.id }
  const promote = () => app.ask(`/projects/${idea.id}/promote`, { method: 'POST', json: { name: 'Lamp' } })
  // A note for the idea runs beside the two promotions, to see that writing it does not turn the
  // finished project back into a draft.
  const answers = [promote(), promote(), app.ask('/tools/idea_note', { method: 'POST', json: note })]
  const refused = (await Promise.all(answers)).filter(({ status }) => status !== 200)
  // Exactly one of three answers may differ from 200, so the note has to succeed as well, whether
  // it comes before or after the promotion.
  expect(refused.map(({ status }) => status)).toEqual([409]) // whichever came second
  const path = join(app.core.projectsFolder, 'Lamp')
  const [project, ...others] = await app.read('/projects')
  expect([project, project.isDraft, others]).toMatchObject([{ id: idea.id, name: 'Lamp', path }, undefined, []])
})

test('a manifest that an editor has saved with a byte order mark is read as any other', async ({ app }) => {
  const { id, path, manifest } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  // `JSON.parse` throws on a leading U+FEFF, so the reader has to drop it first. The changed name
  // proves that the saved file was read, not an older state.
  await writeFile(join(path, 'orvenix.json'), `\uFEFF${JSON.stringify({ ...manifest, name: 'Clock' })}`)
  expect(await app.read('/projects')).toMatchObject([{ id, name: 'Clock' }])
})

test.for([true, false])(
  'a promotion that was interrupted is ended by the next start (moved: %s)',
  async (hasMoved, { app }) => {
    const { projectsFolder } = app.core
    const home = join(app.core.home, 'new') // the other core service goes on writing its own list
    await mkdir(home)
    const idea = await app.read('/projects', { method: 'POST', json: { name: 'Untitled idea', draft: true } })
    const folder = join(projectsFolder, 'Lamp')
    // With true the folder already lies at its new place when the service stops; with false it is
    // still where the draft was. The record on disk is the same in both cases.
    if (hasMoved) await moveOver(idea.path, folder)
    // The entry already names the target as its folder and keeps the old place in
    // `promotion.from`, so the next start has what it needs to finish either state.
    const entry = { id: idea.id, folder, promotion: { from: idea.path, name: 'Lamp' } }
    await writeFile(join(home, 'projects.json'), JSON.stringify({ projects: [entry] }))
    const next = await openCore({ ...app.core, home })
    const [project, ...others] = await next.projects.list()
    expect([project, others]).toMatchObject([{ id: idea.id, name: 'Lamp', path: folder, isDraft: undefined }, []])
    await closeCore(next)
  },
)

test('sample projects that a first start has not finished are there after the next', async ({ app }) => {
  const samples = fileURLToPath(new URL('../../samples', import.meta.url))
  const options = { ...app.core, samples, home: join(app.core.home, 'new') }
  // A plain file where the projects folder should be makes the first start fail on creating that
  // folder.
  await writeFile(join(options.projectsFolder, 'not a folder'), '')
  await expect(openCore({ ...options, projectsFolder: join(options.projectsFolder, 'not a folder') })).rejects.toThrow(
    'EEXIST',
  )
  // The same `home` as in the failed start, now with a usable projects folder. Had the failure
  // been recorded as a finished first start, no samples would appear here.
  const next = await openCore(options)
  expect(await next.projects.list()).toHaveLength((await readdir(join(samples, 'projects'))).length)
  await closeCore(next)
})

test('a project keeps a name and a manifest with which it can be listed', async ({ app }) => {
  const { id } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  const manifest = `/projects/${id}/files/orvenix.json`
  // 81 characters are too many for a name, and the text `Hello` below is not JSON. Both requests
  // must be refused without touching the project.
  const renamed = await app.ask(`/projects/${id}`, { method: 'PATCH', json: { name: 'x'.repeat(81) } })
  const replaced = await app.ask(manifest, { method: 'PUT', body: 'Hello' })
  expect([renamed.ok, replaced.ok, await app.read('/projects')]).toMatchObject([false, false, [{ id, name: 'Timer' }]])
  // The manifest can still be replaced through the files route as long as it is sound, and the
  // list then shows its name.
  const sound = JSON.stringify({ ...(await app.read(manifest)), name: 'Clock' })
  expect((await app.ask(manifest, { method: 'PUT', body: sound })).status).toBe(204)
  expect(await app.read('/projects')).toMatchObject([{ id, name: 'Clock' }])
})

test('projects that are moved, copied or taken off the list by hand stay what they are', async ({ app }) => {
  const { id, path } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  const again = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  expect(again.path).toBe(`${path} 2`)
  // `later` is a field that has no meaning for the routes used here. It has to outlive the rename
  // and the moves, which the last line of the test checks.
  await writeFile(
    join(path, 'orvenix.json'),
    JSON.stringify({ ...(await app.read(`/projects/${id}`)).manifest, later: 1 }),
  )
  await app.read(`/projects/${id}`, { method: 'PATCH', json: { name: 'Clock' } })
  // Removal takes the project off the list but leaves its folder, so the looks that follow must
  // not bring it back.
  await app.ask(`/projects/${again.id}`, { method: 'DELETE' })
  await moveOver(path, join(app.core.projectsFolder, 'moved'))
  // The project is recognised by the id in its manifest, so a new path changes neither its id nor
  // its name.
  expect(await listAfterLook(app)).toMatchObject([{ id, name: 'Clock', path: expect.stringMatching(/moved$/) }])
  await moveOver(join(app.core.projectsFolder, 'moved'), join(app.core.projectsFolder, 'Moved')) // one name to some disks
  // Matched without regard to case, because on a disk that takes both spellings for one either of
  // them may be listed.
  expect(await listAfterLook(app)).toMatchObject([{ id, path: expect.stringMatching(/moved$/i) }])
  await cp(join(app.core.projectsFolder, 'Moved'), join(app.core.projectsFolder, 'copy'), { recursive: true })
  // The copy carries a manifest with the same id as the original. Both must be listed, so one of
  // them has to be given a new id.
  const both = await listAfterLook(app)
  expect(both).toHaveLength(2)
  expect(new Set(both.map((project) => project.id)).size).toBe(2)
  expect(String(await app.core.projects.get(id).read('orvenix.json'))).toContain('"later": 1')
})

/** Commits the folder and gives an address from which git will clone it. */
async function published(folder: string): Promise<string> {
  // The identity is passed with the command, so that the commit also works on a machine where Git
  // has none configured.
  const git = (...args: string[]) =>
    execFileSync('git', ['-C', folder, '-c', 'user.name=T', '-c', 'user.email=t@example.com', ...args])
  git('init', '--quiet')
  git('add', '.')
  git('commit', '--quiet', '--message', 'Timer')
  const url = 'https://git.example/mira/timer'
  // Git reads extra settings from these variables: `url.<base>.insteadOf` makes it replace an
  // address that begins with the value by the base. The web address thus leads to the local folder
  // and no network is needed. This reaches the service's Git only through the inherited
  // environment, and a second call replaces the first mapping.
  vi.stubEnv('GIT_CONFIG_COUNT', '1')
  vi.stubEnv('GIT_CONFIG_KEY_0', `url.${folder}/.insteadOf`)
  vi.stubEnv('GIT_CONFIG_VALUE_0', url)
  return url
}

test.runIf(hasGit)('a repository becomes a project, with its only board and the sheets of that', async ({ app }) => {
  const repository = join(app.core.home, 'repository')
  await mkdir(join(repository, 'hw/sheets'), { recursive: true })
  // `KIPRJMOD` is KiCad's variable for the folder of the project, escaped here so that it stays
  // literal. A board copied from `hw` to the root needs its paths changed: `r.step` becomes
  // `hw/r.step`.
  const model = (folder: string) => `(kicad_pcb (version 20241229) (model "\${KIPRJMOD}/${folder}r.step"))`
  await writeFile(join(repository, 'hw/timer.kicad_pcb'), model(''))
  const sheet = (file: string) => `(sheet (property "Sheetname" "A") (property "Sheetfile" "${file}"))`
  // One sheet lies below the board's folder and one outside it, so that both directions of
  // rewriting are covered.
  await writeFile(
    join(repository, 'hw/timer.kicad_sch'),
    `(kicad_sch ${sheet('sheets/power.kicad_sch')}\n\t${sheet('../clock.kicad_sch')} )`,
  )
  await writeFile(join(repository, 'hw/sheets/power.kicad_sch'), '(kicad_sch)')
  await writeFile(join(repository, 'clock.kicad_sch'), '(kicad_sch)')
  await writeFile(join(repository, 'hw/timer.kicad_dru'), '(version 1)')
  const settings = (frame: string) => `{ "schematic": { "page_layout_descr_file": "${frame}" } }`
  await writeFile(join(repository, 'hw/timer.kicad_pro'), settings('own.kicad_wks'))
  const library = (name: string, place: string) => `(lib (name "${name}")(uri "\${KIPRJMOD}/${place}"))`
  const table = (...libraries: string[]) => `(fp_lib_table ${libraries.join(' ')})`
  // Seen from the root, `a.pretty` becomes `hw/a.pretty`, while `../b.pretty` leaves `hw` and
  // becomes `b.pretty`.
  await writeFile(join(repository, 'hw/fp-lib-table'), table(library('A', 'a.pretty'), library('B', '../b.pretty')))
  const url = await published(repository)

  const run = (json: object) => app.ask('/projects/import-github', { method: 'POST', json })
  // With a user and password in it the address no longer begins with the mapped one, so the clone
  // succeeds only if they are gone from what Git is given.
  const typed = url.replace('//', '//mira:secret@')
  const { project, ...found } = await (await run({ url: typed, name: 'Timer' })).json()
  expect(await readFile(join(project.path, '.git/config'), 'utf8')).not.toContain('secret')
  // `found` is all of the answer besides the project. With a single board there is nothing to
  // choose, so it is adopted right away.
  expect(found).toEqual({ boards: ['hw/timer.kicad_pcb'], adoptedBoard: 'hw/timer.kicad_pcb' })
  // The files in `hw` stay, and the board, its schematic, settings and rules are copied to the
  // root under the name `board`. `.git` is not listed.
  expect(paths(project.files)).toEqual([
    'board.kicad_dru',
    'board.kicad_pcb',
    'board.kicad_pro',
    'board.kicad_sch',
    'clock.kicad_sch',
    'fp-lib-table',
    'hw/fp-lib-table',
    'hw/sheets/power.kicad_sch',
    'hw/timer.kicad_dru',
    'hw/timer.kicad_pcb',
    'hw/timer.kicad_pro',
    'hw/timer.kicad_sch',
    'orvenix.json',
  ])
  expect(await readFile(join(project.path, 'board.kicad_pcb'), 'utf8')).toBe(model('hw/'))
  expect(await readFile(join(project.path, 'board.kicad_pro'), 'utf8')).toBe(settings('hw/own.kicad_wks'))
  expect(await readFile(join(project.path, 'fp-lib-table'), 'utf8')).toBe(
    table(library('A', 'hw/a.pretty'), library('B', 'b.pretty')),
  )
  // The sheets below stay where they are, also those beside the board's folder.
  expect(await readFile(join(project.path, 'board.kicad_sch'), 'utf8')).toBe(
    `(kicad_sch ${sheet('hw/sheets/power.kicad_sch')}\n\t${sheet('clock.kicad_sch')} )`,
  )
  expect(await app.read(`/projects/${project.id}/board-sources`)).toMatchObject({
    mode: 'single',
    sources: [{ status: 'available', pcbPath: 'board.kicad_pcb', schematicPath: 'board.kicad_sch' }],
  })

  // Unlike a new project, an import does not number a taken name. This route tells beforehand that
  // the folder exists, and the first failure below shows the refusal.
  expect(await app.read('/projects/import-github/destination?name=Timer')).toEqual({ path: project.path, exists: true })
  // The last two use a free name, so only their addresses can be the reason for the refusal.
  const failures = [
    { url, name: 'Timer' },
    { url: 'ext::sh -c touch% /tmp/x', name: 'Other' },
    { url: '/etc', name: 'Other' },
  ]
  for (const failure of failures) expect((await run(failure)).ok).toBe(false)
  expect(await app.read('/projects')).toHaveLength(1)
})

/** A product whose boards lie in folders of their own. */
const PRODUCT = {
  contract: 'tallvine.assembly.v1',
  sources: ['controller', 'sensor'].map((id) => ({ id, name: id, location: 'project', directory: `boards/${id}` })),
  instances: ['controller', 'sensor'].map((id) => ({ id: `${id}-1`, sourceId: id, name: id })),
  connections: [],
}

/**
 * Writes a board for each source into the directory that `PRODUCT` names, titled with its id.
 * There is no `orvenix.json`, so a project has to be given one when it arrives.
 */
async function writeProduct(folder: string) {
  for (const { id } of PRODUCT.sources) {
    await mkdir(join(folder, 'boards', id), { recursive: true })
    await writeFile(join(folder, 'boards', id, 'board.kicad_pcb'), `(kicad_pcb (title "${id}"))`)
  }
  await writeFile(join(folder, 'tallvine.assembly.json'), JSON.stringify(PRODUCT))
}

test.runIf(hasGit)('the boards of a product are worked on where they lie, however it arrives', async ({ app }) => {
  const copied = join(app.core.projectsFolder, 'Copied')
  await writeProduct(copied)
  vi.setSystemTime(Date.now() + 5000) // nothing is on its way any more
  const id = (await listAfterLook(app))[0]?.id
  const members = ['boards/controller/board.kicad_pcb', 'boards/sensor/board.kicad_pcb']
  // No `board.kicad_pcb` at the root: the members are not copied, and only the manifest is added.
  const files = [...members, 'orvenix.json', 'tallvine.assembly.json']
  expect(paths((await app.read(`/projects/${id}`)).files)).toEqual(files)
  // Adopting a member would make a second working copy at the root, so the request ends in a
  // conflict.
  const adopted = await app.ask(`/projects/${id}/adopt-board`, { method: 'POST', json: { path: members[0] } })
  expect(adopted.status).toBe(409)

  const repository = join(app.core.home, 'repository')
  await writeProduct(repository)
  const json = { url: await published(repository), name: 'Imported' }
  const { project, ...found } = await app.read('/projects/import-github', { method: 'POST', json })
  // The repository holds two boards, yet only the first member is reported and adopted, in its own
  // place.
  expect(found).toEqual({ boards: members.slice(0, 1), adoptedBoard: members[0] }) // nothing to ask
  expect(paths(project.files)).toEqual(files)
})

test.runIf(hasGit)('a repository that is a project already stays as it was saved', async ({ app }) => {
  const repository = join(app.core.home, 'repository')
  await mkdir(join(repository, 'hw'), { recursive: true })
  // A manifest with its own id, a board setting and an unknown field, all of which the import has
  // to leave alone.
  const manifest = {
    schema: 1,
    id: 'timer',
    name: 'Timer',
    createdAt: '',
    updatedAt: '',
    board: { layers: 4 },
    later: 1,
  }
  await writeFile(join(repository, 'orvenix.json'), JSON.stringify(manifest))
  for (const name of ['board', 'hw/timer']) await writeFile(join(repository, `${name}.kicad_pcb`), '(kicad_pcb (a))')
  const url = await published(repository)
  const clone = (name: string) => app.read('/projects/import-github', { method: 'POST', json: { url, name } })
  const { project, ...found } = await clone('First')
  expect(project).toMatchObject({ id: 'timer', manifest: { board: { layers: 4 } } })
  // There is a second board in `hw`, but the one at the root is already the working board, so
  // nothing else is offered.
  expect(found).toEqual({ boards: ['board.kicad_pcb'], adoptedBoard: 'board.kicad_pcb' })
  // An empty status means that no committed file was changed and no untracked one shows up. The
  // name `First` was therefore not written into the manifest either.
  expect(execFileSync('git', ['-C', project.path, 'status', '--short'], { encoding: 'utf8' })).toBe('')
  // The second clone brings the same id, which is taken by now, so it must get another.
  expect((await clone('Second')).project.id).not.toBe('timer')
})

test('nothing is left of an import that is given up', async ({ app }) => {
  const folder = join(app.core.home, 'bin')
  await mkdir(folder)
  // Acts as a `git` that creates the target folder, its last argument, and then runs on for ever,
  // as a stalled clone would.
  const clone = `require('node:fs').mkdirSync(process.argv.at(-1), { recursive: true }); setInterval(() => {}, 1000)`
  const program = await writeProgram(folder, 'git', clone)
  if (process.platform !== 'win32') await rename(program, join(folder, 'git'))
  // With only this folder on the path, no installed Git can be found instead.
  vi.stubEnv('PATH', folder)
  const abort = new AbortController()
  const json = { url: 'https://git.example/mira/timer', name: 'Timer' }
  const answer = app.ask('/projects/import-github', { method: 'POST', json, signal: abort.signal })
  const imports = join(app.core.home, 'imports')
  // Waits until the clone has made its folder. An earlier abort could pass without there being
  // anything to clean up.
  await vi.waitFor(async () => expect(await readdir(imports)).toHaveLength(1))
  abort.abort()
  expect((await answer).ok).toBe(false)
  expect([await readdir(imports), await app.read('/projects')]).toEqual([[], []])
})

test('another board of the project can be chosen, and the one before it comes back as it was', async ({ app }) => {
  const { id, path } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  const pcb = (name: string) => `(kicad_pcb (title_block (title "${name}")))`
  // Only `a` has a schematic, so switching boards also shows whether the working schematic comes
  // and goes with its board.
  const files = { 'a.kicad_pcb': pcb('A'), 'a.kicad_sch': '(kicad_sch)', 'b.kicad_pcb': pcb('B'), 'NOTES.md': 'Hello' }
  for (const [name, text] of Object.entries(files)) await writeFile(join(path, name), text)
  const adopt = async (board: string) =>
    (await app.ask(`/projects/${id}/adopt-board`, { method: 'POST', json: { path: board } })).status
  // Sums up the state after a step: the text of the working board and whether it has a schematic,
  // the path it was adopted from, and the boards kept in `backups`.
  const now = async () => {
    const project = await app.read(`/projects/${id}`)
    const all = paths(project.files)
    const kept = all.filter((file) => /^backups\/.*\.kicad_pcb$/.test(file))
    const own = [await readFile(join(path, 'board.kicad_pcb'), 'utf8'), all.includes('board.kicad_sch')]
    return { own, from: project.manifest.importedBoard?.path, kept }
  }
  const a = { own: [pcb('A'), true], from: 'a.kicad_pcb' }
  const b = { own: [pcb('B'), false], from: 'b.kicad_pcb' }
  // The array is evaluated in order, so the state is read after the adoption has ended. Nothing is
  // kept, as there was no working board before.
  expect([await adopt('a.kicad_pcb'), await now()]).toEqual([204, { ...a, kept: [] }])
  expect([await adopt('NOTES.md'), await now()]).toEqual([400, { ...a, kept: [] }])
  await writeFile(join(path, 'board.kicad_pcb'), pcb('A, routed'))
  // The edited board exists nowhere else, since `a.kicad_pcb` still holds the old text. It must be
  // kept before `b` takes its place.
  expect([await adopt('b.kicad_pcb'), await now()]).toEqual([204, { ...b, kept: [expect.any(String)] }])
  const [before = ''] = (await now()).kept
  // Choosing the backup restores the edited text and the schematic, and the source is again
  // `a.kicad_pcb`, not the path of the backup.
  expect([await adopt(before), await now()]).toMatchObject([204, { ...a, own: [pcb('A, routed'), true] }])
  // A board that came under the name of the working one is the only one of its kind.
  await writeFile(join(path, 'board.kicad_pcb'), pcb('Mine'))
  expect(await adopt('board.kicad_pcb')).toBe(204)
  expect([await adopt('b.kicad_pcb'), await now()]).toMatchObject([204, b])
  // The hand-written board had no other source, so the last backup must hold its text.
  expect(await readFile(join(path, (await now()).kept.at(-1) ?? ''), 'utf8')).toBe(pcb('Mine'))
})

test.runIf(hasGit)(
  'an imported repository gets nothing into the folder of Git, whose files name programs to run',
  async ({ app }) => {
    const repository = join(app.core.home, 'repository')
    const id = randomUUID()
    const trashed = join(repository, '.orvenix/trash', id)
    await mkdir(trashed, { recursive: true })
    await writeFile(join(trashed, 'output'), '#!/bin/sh\ntouch /tmp/owned\n', { mode: 0o755 })
    // The repository brings a trash entry of its own. Restoring it would put the script where Git
    // runs it after a commit.
    const entry = { id, path: '.git/hooks/post-commit', size: 1, trashedAt: '' }
    await writeFile(join(trashed, 'entry.json'), JSON.stringify(entry))

    const post = (path: string, json: object) => app.ask(path, { method: 'POST', json })
    await post('/projects/import-github', { url: await published(repository), name: 'Timer' })
    const [project] = await app.read('/projects')
    // The answer is not looked at: whether the restore is refused or passes over the entry, only
    // the absence of the hook counts.
    await post(`/projects/${project.id}/output-trash/restore`, { ids: [id] })
    expect(await readdir(join(project.path, '.git/hooks'))).not.toContain('post-commit')
  },
)

test('a new installation begins with the samples, and never gets them again', async ({ app }) => {
  const sample = async (folder: string, id: string, fields = {}) => {
    await mkdir(join(app.core.samples, 'projects', folder), { recursive: true })
    const manifest = { schema: 1, id, name: folder, createdAt: '', updatedAt: '', board: {}, ...fields }
    await writeFile(join(app.core.samples, 'projects', folder, 'orvenix.json'), JSON.stringify(manifest))
  }
  await sample('USB timer', 'timer')
  await sample('Desk lamp', 'lamp', { ideaDraft: {} })
  // A fresh `home` and a fresh projects folder make the next start a first one, while the samples
  // come from the folder filled above.
  const options = { ...app.core, home: join(app.core.home, 'new'), projectsFolder: join(app.core.home, 'projects') }
  const first = await openCore(options)
  expect(await first.projects.list()).toMatchObject([{ id: 'lamp', isDraft: true }, { id: 'timer' }])
  first.projects.remove(first.projects.get('timer'))
  // A second start with the same `home`. The removed sample is still among the samples on disk but
  // must not be handed out again.
  expect(await (await openCore(options)).projects.list()).toMatchObject([{ id: 'lamp' }])
})

test.skipIf(process.platform === 'win32')('a folder whose manifest never ends holds up nobody', async ({ app }) => {
  const folder = join(app.core.projectsFolder, 'Endless')
  await mkdir(folder)
  // Reading a named pipe that nobody writes to blocks without end. The link gives it the name of a
  // manifest, and a look that simply read it would never return.
  execFileSync('mkfifo', [join(app.core.home, 'pipe')])
  await symlink(join(app.core.home, 'pipe'), join(folder, 'orvenix.json'))
  expect(await listAfterLook(app)).toEqual([])
})

// The number is added to the clock in milliseconds: five seconds on, or two hours back. In the
// second case the files seem to come from the future, and the project must not have to wait until
// the clock has caught up.
test.for([
  ['soon', 5000],
  ['when the clock was put back', -7_200_000],
] as const)('a KiCad folder that somebody has put among the projects becomes one %s', async ([, later], { app }) => {
  const folder = join(app.core.projectsFolder, 'Blinker')
  const board = '(kicad_pcb (version 20241229))'
  await mkdir(join(folder, 'hardware/v2'), { recursive: true })
  await writeFile(join(folder, 'hardware/v2/blinker.kicad_pcb'), board)
  // Other boards deeper down, in a sibling folder and among backups compete with
  // `blinker.kicad_pcb`. They lack its version, so the text of the adopted board tells which one
  // was taken.
  for (const other of ['hardware/v2/a-panel', 'hardware/v1', 'backups']) {
    await mkdir(join(folder, other), { recursive: true })
    await writeFile(join(folder, other, 'other.kicad_pcb'), '(kicad_pcb)')
  }
  await mkdir(join(app.core.projectsFolder, 'Old/Lamp'), { recursive: true }) // only keeps projects together
  await writeFile(join(app.core.projectsFolder, 'Old/Lamp/orvenix.json'), '{}')
  await writeFile(join(app.core.projectsFolder, 'Old/Lamp/board.kicad_pcb'), '(kicad_pcb (version 20241229))')
  // A design with a schematic but no board becomes a project too. Its board is then reported as
  // missing, beside the adopted schematic.
  const sheets = join(app.core.projectsFolder, 'Rectifier')
  await mkdir(sheets)
  await writeFile(join(sheets, 'rectifier.kicad_pro'), '{}')
  await writeFile(join(sheets, 'rectifier.kicad_sch'), '(kicad_sch (version 20241229))')
  expect(await listAfterLook(app)).toEqual([]) // they may still be on their way
  vi.setSystemTime(Date.now() + later)
  const projects = await listAfterLook(app)
  const sourceOf = async (path: string) => {
    const { id } = projects.find((project) => project.path === path) ?? {}
    return (await app.read(`/projects/${id}/board-sources`)).sources
  }
  expect(projects.map(({ name }) => name).toSorted()).toEqual(['Blinker', 'Rectifier'])
  expect(await sourceOf(folder)).toMatchObject([{ status: 'available' }])
  expect(await readFile(join(folder, 'board.kicad_pcb'), 'utf8')).toBe(board)
  expect(await sourceOf(sheets)).toMatchObject([{ status: 'missing', schematicPath: 'board.kicad_sch' }])
  // Another look must find the same two projects, not make further ones from the files it has
  // added.
  expect(await listAfterLook(app)).toHaveLength(2)
})

test('an imported board is what the project works on where the disk takes their names for one', async ({ app }) => {
  const folder = join(app.core.projectsFolder, 'Lamp')
  await mkdir(folder)
  await writeFile(join(folder, 'Board.kicad_pcb'), '(kicad_pcb (version 20241229))')
  // Only `Board.kicad_pcb` was written, so finding the lower-case name means that the disk treats
  // both as one file.
  const tellsCases = !existsSync(join(folder, 'board.kicad_pcb'))
  vi.setSystemTime(Date.now() + 5000)
  const [lamp] = await listAfterLook(app)
  const { manifest } = await app.read(`/projects/${lamp?.id}`)
  // Where case counts, the working board is a separate copy and names its source. Elsewhere there
  // is one file, which is recorded under the working name.
  expect(manifest.importedBoard.path).toBe(tellsCases ? 'Board.kicad_pcb' : 'board.kicad_pcb')
})

test('a folder is opened where it lies: a removed project, a design in KiCad, but not all projects at once', async ({
  app,
}) => {
  const open = (path: string) => app.ask('/projects/open', { method: 'POST', json: { path } })
  const { id, path } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  await app.ask(`/projects/${id}`, { method: 'DELETE' })
  // The folder is still there with its manifest, but a look respects the removal. Opening it
  // expressly brings it back under its old id.
  expect(await listAfterLook(app)).toEqual([])
  expect(await (await open(path)).json()).toMatchObject({ id, name: 'Timer' })
  await app.ask(`/projects/${id}`, { method: 'DELETE' })
  await moveOver(path, `${path}, again`)
  // The removal holds for the old path only: once moved, the folder is taken up again with the
  // same id.
  expect(await listAfterLook(app)).toMatchObject([{ id, path: `${path}, again` }])

  const design = join(app.core.home, 'Blinker')
  await mkdir(design)
  // An empty folder has nothing to make a project from.
  expect((await open(design)).status).toBe(400)
  // The project's own board may have been worked on since it was copied from the other.
  for (const name of ['amp', 'board'])
    await writeFile(join(design, `${name}.kicad_pcb`), `(kicad_pcb (title "${name}"))`)
  const opened = await (await open(`${design}/`)).json()
  expect(opened).toMatchObject({ name: 'Blinker', path: design })
  // Although `amp.kicad_pcb` could be adopted, `board.kicad_pcb` stays the working board, and only
  // the manifest is new.
  expect(paths(opened.files)).toEqual(['amp.kicad_pcb', 'board.kicad_pcb', 'orvenix.json'])
  // Without the trailing slash it is the same folder, so the project already made is returned.
  expect(await (await open(design)).json()).toMatchObject({ id: opened.id })
  for (const folder of [app.core.projectsFolder, app.core.home, '/']) expect((await open(folder)).status).toBe(400)
})

test('a project was saved when somebody has last worked on it', async ({ app }) => {
  const { id, updatedAt } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  // Moves the clock on by two minutes, writes one file and returns by how many milliseconds the
  // listed time has passed that of creation.
  const savedAfter = async (path: string) => {
    vi.setSystemTime(Date.now() + 120_000)
    await app.ask(`/projects/${id}/files/${path}`, { method: 'PUT', body: 'x' })
    return Date.parse((await app.read('/projects'))[0].updatedAt) - Date.parse(updatedAt)
  }
  expect(await savedAfter('renders/pcb.svg')).toBe(0) // drawn for whoever looks at it
  // This is the second call, so the clock is twice 120,000 milliseconds on. Less would mean that
  // the render had been counted as work.
  expect(await savedAfter('board.kicad_pcb')).toBeGreaterThanOrEqual(240_000)
})

test('the page hears of projects that come into the folder and leave it by hand', async ({ app }) => {
  const heard: { projectId: string; paths: string[] }[] = []
  // Replaces the sending of events, so they are only collected here, and only those about changed
  // projects.
  vi.spyOn(app.core.events, 'emit').mockImplementation((event) => {
    if (event.topic === 'project.changed') heard.push({ projectId: event.projectId, paths: event.paths })
  })
  await app.core.folderWatch.watch()
  const folder = join(app.core.projectsFolder, 'Blinker')
  await mkdir(folder)
  await writeFile(join(folder, 'blinker.kicad_pcb'), '(kicad_pcb (version 20241229))')
  vi.setSystemTime(Date.now() + 5000) // nothing is on its way any more
  // It is there as a whole when anybody hears of it.
  await vi.waitFor(() => expect(heard[0]?.paths).toEqual(['board.kicad_pcb', 'orvenix.json']))
  await rm(folder, { recursive: true })
  // A project that has gone is announced under the same id with an empty list of paths.
  await vi.waitFor(() => expect(heard).toContainEqual({ projectId: heard[0]?.projectId, paths: [] }))
  const { id: projectId } = await app.read('/projects', { method: 'POST', json: { name: 'Timer' } })
  await app.ask(`/projects/${projectId}`, { method: 'DELETE' })
  // Removal through the route gives the same event. It is not waited for, so it must have been
  // sent by the time the answer arrives.
  expect(heard.at(-1)).toEqual({ projectId, paths: [] })
})
