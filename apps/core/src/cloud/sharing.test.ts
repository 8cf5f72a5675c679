/*
 * Plays sharing through two core services, Mira's and Jonas's, whose clouds meet in one bare Git
 * repository in a temporary folder. The fixtures build that repository first and then sign a
 * member in to each service. The tests then publish, import and withdraw through the clients, and
 * check from the other side what arrives or with which code it is refused. Within a test the order
 * of calls matters, since each step builds on what the earlier ones have published. Two things are
 * kept apart throughout: the page behind a link, and the boards that colleagues contribute.
 */
import { execFile } from 'node:child_process'
import { cp, mkdtemp, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect } from 'vitest'
import { hasGit } from '../../../../tests/program.ts'
import { type TestApp, test as base, withRoutes } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'
import { sampleIds } from '../samples/install-samples.ts'
import { type TeamProject, teamProjectOf } from './team-project.ts'

/**
 * Kept as text, since the tests make a new version of the board by appending a newline or
 * replacing a number in it.
 */
const lamp = await readFile(new URL('../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const DRAWING =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 2" width="4" height="2"><path d="M0 0h4v2"/></svg>'

/**
 * A record for `teamProjectOf` alone, which the last test calls without any cloud. It has no
 * `sourceId`; that test adds one for each case.
 */
const SHARED: TeamProject = {
  id: 'garden',
  name: 'Garden',
  roles: { mira: 'owner', jonas: 'viewer' },
  boards: [],
  page: { publishedAt: '2027-01-01T12:00:00Z', revision: '1' },
  publications: 1,
}

/**
 * `subject` is the account's id, by which roles and invitations name a person.
 */
interface Member extends TestApp {
  subject: string
}

/** Mira and Jonas, each with a core service of his own. They share their cloud through one repository. */
const test = base.extend<{ repository: string; mira: Member; jonas: Member }>({
  // oxlint-disable-next-line no-empty-pattern
  repository: async ({}, provide) => {
    const folder = await mkdtemp(join(tmpdir(), 'garden-lab-'))
    // Bare, because members push to it. Its address is a plain folder path, so `isFolder` holds
    // and Git's other end runs on this computer too.
    await promisify(execFile)('git', ['init', '--quiet', '--bare', folder])
    await provide(folder)
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  // Both members depend on `repository`, so the folder is removed after their services have ended.
  mira: ({ repository }, provide) => withMember('Mira', repository, provide),
  jonas: ({ repository }, provide) => withMember('Jonas', repository, provide),
})

/**
 * Gives a service on which this person is signed in already. The account must exist before
 * `approve`, which takes its subject, and `begin` must have run, since its pending code is what
 * gets approved.
 */
const withMember = (name: string, teamCloud: string, provide: (member: Member) => Promise<void>) =>
  withRoutes({ authMode: 'tallvine', teamCloud }, async (app) => {
    const { signIn, people } = app.core
    const account = await people!.join(name, `${name.toLowerCase()}@example.com`)
    signIn.accounts = [account]
    signIn.approve(signIn.begin().pending?.userCode ?? '', account.subject)
    await provide({ ...app, subject: account.subject })
  })

/**
 * The drawing and the model are written by hand, so that a test can recognise their content later.
 * The board at the top of the project gets the id `main`.
 */
async function makeProject({ client }: Member): Promise<string> {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', lamp)
  await client.writeFile(id, 'renders/pcb.svg', DRAWING)
  await client.writeFile(id, 'renders/board.glb', 'glTF')
  return id
}

test.runIf(hasGit)(
  'whoever has the link sees what was published last, until it is withdrawn',
  async ({ mira, jonas }) => {
    const id = await makeProject(mira)
    // The same answer is expected for a link that was restricted, replaced or withdrawn, so it
    // doesn't tell which of these has happened.
    const gone = { status: 404, code: 'share_not_found' }
    expect(await mira.client.getProjectShare(id)).toEqual({ visibility: 'private' })
    // An update needs something that is shared already. It never makes a private project visible
    // by itself.
    await expect(mira.client.publishProjectShare(id, undefined, { updateOnly: true })).rejects.toMatchObject({
      code: 'not_shared',
    })

    const first = await mira.client.publishProjectShare(id, 'unlisted')
    // Narrows the type too: `shareId` can be read below because the visibility is known to be
    // `unlisted`.
    if (first.visibility !== 'unlisted') throw new Error('It has no link.')
    const seen = await jonas.client.getSharedProject(first.shareId)
    expect(seen).toMatchObject({ revision: first.revision, snapshot: { name: 'Lamp', boards: [{ id: 'main' }] } })
    const [board] = seen.snapshot.boards
    expect(Buffer.from(board?.model?.dataBase64 ?? '', 'base64').toString()).toBe('glTF')
    // The project holds an SVG, but whoever opens the link gets a PNG.
    expect(board?.preview?.contentType).toBe('image/png')

    await mira.client.writeFile(id, 'renders/board.glb', 'newer')
    // Without a visibility the present one stays, and so does the link; what changes is the
    // revision, by which a viewer can tell that there is something new.
    const second = await mira.client.publishProjectShare(id, undefined, { updateOnly: true })
    expect(second).toMatchObject({ visibility: 'unlisted', shareId: first.shareId })
    const { revision } = await jonas.client.getSharedProjectStatus(first.shareId)
    expect(revision).not.toBe(first.revision)

    expect(await mira.client.publishProjectShare(id, 'restricted')).toMatchObject({ visibility: 'restricted' })
    await expect(jonas.client.getSharedProject(first.shareId)).rejects.toMatchObject(gone)
    // Opening the page again makes a new link. The first one stays dead, so whoever had it before
    // the restriction doesn't get back in.
    const third = await mira.client.publishProjectShare(id, 'unlisted')
    if (third.visibility !== 'unlisted') throw new Error('It has no link.')
    await expect(jonas.client.getSharedProject(first.shareId)).rejects.toMatchObject(gone)
    await jonas.client.getSharedProject(third.shareId)

    expect(await mira.client.disableProjectShare(id)).toEqual({ visibility: 'private' })
    await expect(jonas.client.getSharedProjectStatus(third.shareId)).rejects.toMatchObject(gone)
  },
)

test.runIf(hasGit)(
  'two people work on one board, and neither overwrites what the other has published',
  async ({ mira, jonas }) => {
    const id = await makeProject(mira)
    await expect(mira.client.localContributions(id)).rejects.toMatchObject({ code: 'not_shared' })
    await mira.client.publishProjectShare(id, 'restricted')
    expect((await jonas.client.listTeamProjects()).projects).toEqual([])
    // The main schematic names another file in a folder below. Publishing has to follow that
    // reference, or the import further down would lack `sheets/power.kicad_sch`.
    const below = '(sheet (property "Sheetname" "Power") (property "Sheetfile" "sheets/power.kicad_sch"))'
    await mira.client.writeFile(id, 'board.kicad_sch', `(kicad_sch (version 20241229) ${below})`)
    await mira.client.writeFile(id, 'sheets/power.kicad_sch', '(kicad_sch (version 20241229))')
    await mira.client.writeFile(id, 'board.kicad_pro', '{"net_settings":{}}')
    await mira.client.publishContribution(id, 'main')
    const shared = await mira.client.localContributions(id)
    expect(shared).toMatchObject({ role: 'owner', boards: [{ id: 'main', canPublish: true, publishedBy: 'Mira' }] })
    // Right after publishing, her local state is based on the very revision that is shared. Once
    // somebody else publishes, the two differ.
    expect(shared.boards[0]?.revision).toBe(shared.boards[0]?.baseRevision)

    const { projectId } = shared
    // Sets somebody's role in the name of `by`. An undefined role takes the person out of the
    // project again.
    const asked = (by: Member, who: Member, role: 'viewer' | 'contributor' | undefined) =>
      by.core.projectShares.invite({ projectId, by: by.subject, subject: who.subject, role })
    // Jonas isn't a member yet, so he is told that there is no such project, rather than that he
    // may not invite.
    await expect(asked(jonas, jonas, 'contributor')).rejects.toMatchObject({ status: 404 })
    await asked(mira, jonas, 'viewer')
    await expect(jonas.client.importTeamBoard(projectId, 'main')).rejects.toMatchObject({ code: 'view_only' })
    await asked(mira, jonas, 'contributor')
    const copy = await jonas.client.importTeamBoard(projectId, 'main')
    expect(await jonas.client.readFile(copy.id, 'board.kicad_pcb')).toBe(lamp)
    expect(await jonas.client.readFile(copy.id, 'sheets/power.kicad_sch')).toBe('(kicad_sch (version 20241229))')
    expect(await jonas.client.readFile(copy.id, 'board.kicad_pro')).toBe('{"net_settings":{}}')

    // With the folder of her project he still isn't its owner.
    await cp(mira.core.projects.get(id).folder, join(jonas.core.projects.folder, 'Lamp of Mira'), { recursive: true })
    // The copied folder carries its tie to the shared project along, so its state can be seen.
    // Ownership goes by the signed-in account instead, and both owner's actions are refused.
    const hers = await jonas.client.openFolder(join(jonas.core.projects.folder, 'Lamp of Mira'))
    expect(await jonas.client.getProjectShare(hers.id)).toMatchObject({ visibility: 'restricted' })
    await expect(jonas.client.publishProjectShare(hers.id, 'unlisted')).rejects.toMatchObject({ code: 'not_owner' })
    await expect(jonas.client.disableProjectShare(hers.id)).rejects.toMatchObject({ code: 'not_owner' })

    // One more newline is enough to make this a different version from Mira's.
    await jonas.client.writeFile(copy.id, 'board.kicad_pcb', `${lamp}\n`)
    await rm(join(jonas.core.projects.get(copy.id).folder, 'board.kicad_pro')) // which older copies never had
    await jonas.client.publishContribution(copy.id, 'main')
    const latest = await jonas.client.importTeamBoard(projectId, 'main')
    // A file that is missing from the contributor's copy isn't taken as deleted: the project file
    // that Mira published is still there.
    expect(await jonas.client.readFile(latest.id, 'board.kicad_pro')).toBe('{"net_settings":{}}')
    // Her copy is still based on her own first version, and Jonas has published since then.
    await expect(mira.client.publishContribution(id, 'main')).rejects.toMatchObject({ code: 'newer_version' })
    const shownBoard = async () =>
      (await mira.core.projectShares.open({ projectId, subjects: [mira.subject] })).content.boards[0]
    const his = await shownBoard()
    await mira.client.publishProjectShare(id, 'unlisted') // only opens the page to others
    expect(await shownBoard()).toEqual(his)
    const update = { updateOnly: true }
    // The page shows Jonas's version now, and an update would put hers in its place. That takes
    // her express consent, given by `replacesNewer` in the next call.
    await expect(mira.client.publishProjectShare(id, undefined, update)).rejects.toMatchObject({ code: 'shows_others' })
    await mira.client.publishProjectShare(id, undefined, { ...update, replacesNewer: true })
    expect(await shownBoard()).not.toEqual(his)
    await mira.client.publishProjectShare(id, undefined, update) // now it shows her own
    advance(20_000)
    // Replacing the page hasn't touched the contributions: the last one is still by Jonas, and
    // Mira can't publish over it.
    expect((await mira.client.localContributions(id)).boards).toMatchObject([
      { canPublish: false, publishedBy: 'Jonas' },
    ])
    await expect(mira.client.disableProjectShare(id)).rejects.toMatchObject({ code: 'shows_others' }) // it would go

    // She takes his version over by hand, and goes on from there.
    await mira.client.writeFile(id, 'board.kicad_pcb', `${lamp}\n`)
    // Asked at the moment when her board file equals what Jonas published, the lamp with one
    // newline. The next write adds a second newline, and the two differ again.
    await mira.client.getProjectShare(id)
    await mira.client.writeFile(id, 'board.kicad_pcb', `${lamp}\n\n`)
    await mira.client.publishContribution(id, 'main')

    await asked(mira, jonas, undefined)
    // His copy remains on his computer, but without a role the project no longer exists for him.
    await expect(jonas.client.publishContribution(copy.id, 'main')).rejects.toMatchObject({ status: 404 })
    await expect(jonas.client.listTeamBoards(projectId)).rejects.toMatchObject({ status: 404 })
    // Refused before, while the last version was by Jonas. Now it is her own, so nothing of a
    // colleague's would be lost.
    await mira.client.disableProjectShare(id)
    expect(await mira.client.listTeamBoards(projectId)).toEqual({ role: 'owner', boards: [] })
  },
)

test.runIf(hasGit)(
  'what a colleague has published of a board stays, until the owner who has dropped the board agrees',
  async ({ mira, jonas }) => {
    const id = await makeProject(mira)
    // Writes an assembly with one source and one instance per directory. It replaces the whole
    // file, so `product('power')` after `product('sensor', 'power')` drops the sensor board from
    // the product, while its folder stays.
    const product = (...directories: string[]) => {
      const sources = directories.map((directory) => ({
        id: directory,
        name: directory,
        location: 'project',
        directory,
      }))
      const instances = sources.map((source) => ({ id: source.id, sourceId: source.id, name: source.name }))
      const assembly = { contract: 'tallvine.assembly.v1', sources, instances, connections: [] }
      return mira.client.writeFile(id, 'tallvine.assembly.json', JSON.stringify(assembly))
    }
    await mira.client.writeFile(id, 'sensor/board.kicad_pcb', lamp)
    await mira.client.writeFile(id, 'power/board.kicad_pcb', lamp)
    await product('sensor', 'power')
    await mira.client.publishProjectShare(id, 'restricted')
    await mira.client.publishContribution(id, 'sensor')
    await mira.client.publishContribution(id, 'power')
    const { projectId } = await mira.client.localContributions(id)
    await mira.core.projectShares.invite({ projectId, by: mira.subject, subject: jonas.subject, role: 'contributor' })
    // Imported alone, the board is a project of its own, where it is called `main`; published from
    // there, it still goes to `sensor`.
    const copy = await jonas.client.importTeamBoard(projectId, 'sensor')
    await jonas.client.writeFile(copy.id, 'board.kicad_pcb', `${lamp}\n`)
    await jonas.client.publishContribution(copy.id, 'main')

    await product('power')
    const shared = async () => (await jonas.client.listTeamBoards(projectId)).boards.map((board) => board.id)
    await expect(mira.client.publishProjectShare(id, undefined, { updateOnly: true })).rejects.toMatchObject({
      code: 'shows_others',
      message: expect.stringContaining('no longer has “sensor”: what Jonas has published'),
    })
    // Changing who may see the page needs no consent, because it leaves the boards alone: both are
    // still listed afterwards.
    await mira.client.publishProjectShare(id, 'unlisted')
    expect(await shared()).toEqual(['power', 'sensor'])
    await mira.client.publishProjectShare(id, undefined, { updateOnly: true, replacesNewer: true })
    expect(await shared()).toEqual(['power'])
  },
)

test.runIf(hasGit)(
  'the page shows the board as it was saved last, but for a picture that is kept',
  async ({ mira }) => {
    const { id } = await mira.client.createProject('Lamp')
    await mira.client.writeFile(id, 'board.kicad_pcb', lamp)
    await mira.client.publishProjectShare(id, 'restricted')
    // Functions rather than contents, so that each call reads the file anew. The test writes
    // neither file itself; both are there once the project has been published.
    const [drawing, model] = ['renders/pcb.svg', 'renders/board.glb'].map(
      (path) => () => mira.client.readFile(id, path),
    )
    const before = [await drawing!(), await model!()]

    // Changes the first position in the file alone, by putting a 1 before its number: `(at 20 30)`
    // would become `(at 120 30)`. That is enough for the drawing to look different.
    await mira.client.writeFile(id, 'board.kicad_pcb', lamp.replace('(at ', '(at 1'))
    // `kept` names the model, so it stays as it was although the board has changed; the drawing,
    // which isn't named, is made anew.
    await mira.client.publishProjectShare(id, undefined, { updateOnly: true, kept: ['renders/board.glb'] })
    expect(await drawing!()).not.toBe(before[0])
    expect(await model!()).toBe(before[1])
  },
)

test.runIf(hasGit)(
  'whoever joins a team works with its lists from then on',
  async ({ mira: { ask, client, core } }) => {
    expect(await client.cloudStatus()).toMatchObject({ activeOrgId: core.signIn.account()?.subject })
    const { subject } = await core.people!.invite('Ida', 'ida@example.com') // to see a single project
    // An invitation alone doesn't put Ida on the list; it still holds one person, and the active
    // organisation is still Mira's own account.
    expect(await core.people!.list()).toHaveLength(1)
    const code = core.signIn.begin().pending?.userCode ?? ''
    const body = new URLSearchParams({ code, name: 'Ida', email: 'ida@example.com' })
    expect((await ask('/sign-in', { method: 'POST', body })).status).toBe(200)
    expect(await client.cloudStatus()).toMatchObject({ activeOrgId: 'team' })
    // Signing in with the invited address leads to the subject that the invitation made, so roles
    // given to it beforehand still apply.
    expect(await core.people!.list()).toMatchObject([{}, { subject }])
  },
)

test.runIf(hasGit)('strangers don’t hear where the cloud of the team lies', async ({ mira: { ask }, repository }) => {
  // With the folder gone Git fails, and its complaint may name the path. The page may say that
  // something is wrong, but not where.
  await rename(repository, `${repository}.away`)
  const page = await (await ask(`/share/${'a'.repeat(24)}`, { headers: { accept: 'text/html' } })).text()
  expect(page).toContain('can’t be shown at the moment')
  expect(page).not.toContain(repository)
  // The fixture removes the folder by its first name and ignores a missing one, so the renamed
  // folder would be left behind.
  await rename(`${repository}.away`, repository)
})

// Uses `base`, as it needs neither members nor a repository, and so it runs without Git as well.
base('somebody who is invited to a colleague’s sample still has his own', async () => {
  const samples = await sampleIds(join(import.meta.dirname, '../../samples'))
  const [sample = ''] = samples
  const mine = { ...SHARED, sourceId: sample }
  expect(teamProjectOf([mine], sample, 'mira', samples)).toBe(mine)
  // The same sample id can exist on his computer without having come from Mira, so for somebody
  // who isn't the owner it proves nothing. With an ordinary id, as in the next line, the project
  // is found for him too.
  expect(teamProjectOf([mine], sample, 'jonas', samples)).toBeUndefined()
  expect(teamProjectOf([{ ...SHARED, sourceId: 'lamp' }], 'lamp', 'jonas', samples)).toBeDefined()
})
