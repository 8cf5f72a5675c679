/*
 * Several clones of one bare repository in a temporary folder play the members of a team, with
 * real git between them, so that races, lost connections, damaged objects and moved branches are
 * met as they would be in use. `append` reads a list and writes it back one word longer, so a
 * change that was lost or made twice shows in the text that `textOf` reads. The last test goes
 * through the served app instead, with a shared repository that is made while the module loads.
 * Without git the tests are skipped.
 */
import { execFile } from 'node:child_process'
import { chmod, mkdir, mkdtemp, readdir, rename, rm, symlink, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { test as base, expect } from 'vitest'
import { hasGit } from '../../../../tests/program.ts'
import { testWith } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'
import { stoppable } from '../base/saving.ts'
import type { Cloud } from './cloud.ts'
import { FolderCloud } from './folder-cloud.ts'
import { Repository } from './repository.ts'
import { TeamCloud } from './team-cloud.ts'

/**
 * Rejects when git exits with an error, so a failed preparation ends the test. No shell is
 * between, and paths need no quoting.
 */
const git = async (...args: string[]) => (await promisify(execFile)('git', args)).stdout

interface Team {
  /** The repository that all share. */
  shared: string
  /** One of its members. */
  member: (name: string) => TeamCloud
  /**
   * Holds `shared.git` and one clone per member, in a folder of the member's name. Tests put other
   * things beside them.
   */
  root: string
}

const test = base.extend<{ team: Team }>({
  // oxlint-disable-next-line no-empty-pattern
  team: async ({}, provide) => {
    const root = await mkdtemp(join(tmpdir(), 'orvenix-team-'))
    const shared = join(root, 'shared.git')
    await git('init', '--quiet', '--bare', shared)
    // The same name gives the same clone but a new `TeamCloud` that remembers nothing, which is
    // how a test plays another start of the program.
    const member = (name: string) =>
      new TeamCloud(new Repository(join(root, name), shared), {
        author: () => ({ name, email: `${name}@example.com` }),
        changed: () => {},
      })
    await provide({ root, shared, member })
    await rm(root, { recursive: true, force: true, maxRetries: 5 })
  },
})

const LIST = 'organisations/team/list.txt'
/**
 * Reads through `files()`, which may show a state up to 15 seconds old. Tests ask a new member
 * where they must see what others have just done.
 */
const textOf = async (cloud: Cloud) => (await (await cloud.files()).read(LIST))?.toString()

/**
 * The old text comes from the draft, inside the edit. When a change is too late and the edit runs
 * again, it finds the others' words there and keeps them.
 */
const append = (cloud: Cloud, word: string) =>
  cloud.change(`Add ${word}`, async (draft) => {
    draft.write(LIST, `${(await draft.read(LIST))?.toString() ?? ''}${word} `)
  })

test.runIf(hasGit)('everybody changes the same file at once, and nobody loses anything', async ({ team }) => {
  const members = ['ada', 'ben', 'cleo'].map(team.member)
  const words = Array.from({ length: 9 }, (_, index) => `w${index}`)
  // Each member gets three words, such as w0, w3 and w6 for ada. Changes of one member queue up in
  // its `TeamCloud`; those of different members race, and whoever is refused repeats his.
  await Promise.all(words.map((word, index) => append(members[index % 3]!, word)))
  const text = await textOf(team.member('dora'))
  // Who wins a race is open, so the words are sorted first. Comparing the whole list finds missing
  // words as well as doubled ones.
  expect(text?.trim().split(' ').toSorted()).toEqual(words)
  expect(await git('--git-dir', team.shared, 'log', '--format=%an', 'orvenix')).toMatch(/ada|ben|cleo/)
})

test.runIf(hasGit)('of a change that can only be saved by halves nothing is saved', async ({ team: { root } }) => {
  const folder = join(root, 'own')
  const cloud = new FolderCloud(folder, () => {})
  await append(cloud, 'first')
  // The link leads to a place that doesn't exist, so the photo can't be written below it, while
  // the list in the same change could be.
  await symlink(join(root, 'not there'), join(folder, 'photos'))
  const adding = cloud.change('Add a photo', async (draft) => {
    draft.write(LIST, 'second')
    draft.write('photos/a.webp', 'RIFF')
  })
  await expect(adding).rejects.toThrow('photos')
  // The list still has its old text although it was part of the change, and no half-written files
  // stay behind in `unfinished`.
  expect([await textOf(cloud), await readdir(join(folder, 'unfinished'))]).toEqual(['first ', []])
})

test.runIf(hasGit)('a call that is stopped while it waits for the cloud changes nothing there', async ({ team }) => {
  for (const cloud of [team.member('ada'), new FolderCloud(join(team.root, 'own'), () => {})]) {
    const stop = new AbortController()
    const first = append(cloud, 'first')
    // Waits in the queue behind the first change when the signal comes. The first isn't under that
    // signal and must still go through.
    const second = stoppable({ signal: stop.signal }, () => append(cloud, 'second'))
    stop.abort(new Error('Stopped'))
    await expect(second).rejects.toThrow('Stopped')
    await first
    expect(await textOf(cloud)).toBe('first ')
  }
})

test.runIf(hasGit)(
  'nothing that the repository brings along is run or followed',
  async ({ team: { shared, member, root } }) => {
    const proof = join(root, 'proof')
    // Whichever hook runs leaves a line in `proof`. The settings below name one of these hooks as
    // their program, so they would leave the same trace.
    const hook = `#!/bin/sh\necho hook >> ${proof}\n`
    await mkdir(join(shared, 'hooks'), { recursive: true })
    for (const name of [
      'pre-receive',
      'update',
      'post-receive',
      'post-update',
      'reference-transaction',
      'proc-receive',
    ]) {
      await writeFile(join(shared, 'hooks', name), hook)
      await chmod(join(shared, 'hooks', name), 0o755)
    }
    const program = join(shared, 'hooks/update')
    for (const name of [
      'core.alternateRefsCommand',
      'core.fsmonitor',
      'uploadpack.packObjectsHook',
      'core.sshCommand',
    ]) {
      await git('--git-dir', shared, 'config', name, program)
    }
    // Git asks `core.alternateRefsCommand` only where there is another object store to borrow
    // from, so the repository names its own.
    await writeFile(join(shared, 'objects/info/alternates'), `${join(shared, 'objects')}\n`)
    // A link in place of a list, to a file of this computer.
    const secret = join(root, 'secret')
    await writeFile(secret, 'secret')
    const other = join(root, 'work')
    await git('clone', '--quiet', shared, other)
    await mkdir(join(other, 'organisations/team'), { recursive: true })
    await symlink(secret, join(other, LIST))
    await git('-C', other, 'add', '.')
    await git('-C', other, '-c', 'user.name=x', '-c', 'user.email=x@x', 'commit', '--quiet', '-m', 'Link')
    // Hooks are switched off at both ends of this push, since it only prepares the test.
    await git(
      '-C',
      other,
      '-c',
      'core.hooksPath=/dev/null',
      'push',
      '--quiet',
      '--receive-pack=git -c core.hooksPath=/dev/null receive-pack',
      'origin',
      'HEAD:orvenix',
    )
    // Whatever the preparation has set off doesn't count: from here on only the members' own work
    // can make the file.
    await rm(proof, { force: true })

    const ada = member('ada')
    expect(await textOf(ada)).toBe(secret) // where it leads, not what lies there
    await append(ada, 'own')
    expect(await textOf(member('ben'))).toContain('own')
    expect(await readdir(root)).not.toContain('proof')
  },
)

test.runIf(hasGit)('a folder in the place of a file is no damage of the clone', async ({ team }) => {
  const ada = team.member('ada')
  // Git has no empty folders, so a file below the list's path is what turns that path into a
  // folder.
  await ada.change('Add a file', async (draft) => draft.write(`${LIST}/file`, 'text'))
  const file = { code: 'damaged_record', message: expect.stringContaining(`${LIST} is no file`) }
  await expect(textOf(ada)).rejects.toMatchObject(file)
  expect((await (await ada.files()).read(`${LIST}/file`))?.toString()).toBe('text')
})

test.runIf(hasGit)(
  'without a way to the others there is the last state to read, and changes are refused',
  async ({ team }) => {
    const ada = team.member('ada')
    await append(ada, 'first')
    // Stands for a lost connection: the clones stay, but their remote is gone.
    await rename(team.shared, `${team.shared}.away`)
    await expect(append(ada, 'second')).rejects.toMatchObject({ code: 'cloud_unreachable' })
    expect(await ada.state()).toEqual({
      isReadable: true,
      problem: expect.stringMatching(/cloud: '.*shared\.git' .*repository\.$/),
    })
    expect(await textOf(ada)).toBe('first ')
    expect(await textOf(team.member('ada'))).toBe('first ') // after another start
    // Ben has no clone yet, so there is no last state that he could be shown.
    await expect(textOf(team.member('ben'))).rejects.toMatchObject({ code: 'cloud_unreachable' })
    await rename(`${team.shared}.away`, team.shared)
    // More than the 15 seconds for which a look counts as fresh. Without this step `state` would
    // give the problem it remembers and not look again.
    advance(20_000)
    expect(await ada.state()).toEqual({ isReadable: true })
    await append(ada, 'third')
    expect(await textOf(ada)).toBe('first third ')

    // The last look now lies an hour ahead. Taken as a plain age that would be -3,600,000 ms, less
    // than 15,000, and ada would not see the fourth word.
    advance(-3_600_000) // somebody has put the clock back
    await append(team.member('ben'), 'fourth')
    expect(await textOf(ada)).toBe('first third fourth ')
  },
)

test.runIf(hasGit)(
  'a damaged clone is made anew, and never taken for an empty cloud',
  async ({ team: { member, root } }) => {
    await append(member('ben'), 'first')
    await textOf(member('ada'))
    const objects = join(root, 'ada/objects')
    for (const name of await readdir(objects, { recursive: true })) {
      // Loose objects lie in folders named by the first two characters of their hash, in files
      // named by the other 38. Git makes them read-only, hence the `chmod`.
      if (/^..\/.{38}$/.test(name)) {
        await chmod(join(objects, name), 0o600)
        await truncate(join(objects, name), 0)
      }
    }
    const ada = member('ada')
    // The first try may fail on the damage, but the second has to succeed. If the emptied clone
    // passed for an empty cloud, ben would read just "second ".
    await append(ada, 'second').catch(() => append(ada, 'second'))
    expect(await textOf(member('ben'))).toBe('first second ')
  },
)

test.runIf(hasGit)('an older state in the place of a newer one takes nothing away', async ({ team }) => {
  const ada = team.member('ada')
  await append(ada, 'first')
  const branch = ['--git-dir', team.shared, 'update-ref', 'refs/heads/orvenix']
  const older = (await git('--git-dir', team.shared, 'rev-parse', 'orvenix')).trim()
  await append(ada, 'second')
  // Sets the shared branch back to the commit that has only the first word, while ada's clone
  // still knows the second.
  await git(...branch, older)
  await append(ada, 'third')
  expect(await textOf(team.member('ben'))).toBe('first second third ')

  // Where somebody has gone on from the older state, nobody but the team can know what holds.
  await git(...branch, older)
  // Cleo's new clone starts from the older state. Now the shared branch has "first fourth " and
  // ada "first second third ", and neither contains the other.
  await append(team.member('cleo'), 'fourth')
  await expect(append(ada, 'fifth')).rejects.toThrow(`${join(team.root, 'ada')} still has it`)
  expect(await textOf(ada)).toBe('first second third ')
  // With the folder out of the way, the same `TeamCloud` gets a new clone of what is shared. The
  // second and third words remain in `kept`.
  await rename(join(team.root, 'ada'), join(team.root, 'kept'))
  await append(ada, 'fifth')
  expect(await textOf(ada)).toBe('first fourth fifth ')
})

/**
 * Made outside the tests because `testWith` needs the path beforehand. The team's name is expected
 * to contain the beginning of this folder's name.
 */
const shared = await mkdtemp(join(tmpdir(), 'garden-lab-'))
if (hasGit) await git('init', '--quiet', '--bare', shared)
const withTeam = testWith({ authMode: 'tallvine', teamCloud: shared })

withTeam.runIf(hasGit)('people add themselves to the team when they sign in', async ({ app }) => {
  const { pending } = await app.read('/v1/auth/login', { method: 'POST' })
  // Hides the `join` of `node:path` within this test.
  const join = (fields: object) =>
    app.ask('/sign-in', { method: 'POST', body: new URLSearchParams({ ...fields }).toString() })
  const ada = { name: 'Ada', email: 'ada@example.com' }
  // A wrong code is refused, and the name sent with it must not turn up on the page afterwards.
  expect((await join({ code: 'BBBB-BBBB', ...ada })).status).toBe(404)
  expect(await (await app.ask('/sign-in')).text()).not.toContain('Ada')
  expect((await join({ code: pending.userCode, ...ada })).status).toBe(200)
  expect(await app.read('/v1/auth/state')).toMatchObject({ status: 'signed_in', principal: { displayName: 'Ada' } })
  expect(await (await app.ask('/sign-in')).text()).toContain('Ada')
  const { available, orgs } = await app.client.cloudStatus()
  expect([available, orgs.map(({ name }) => name)]).toEqual([true, ['Ada', expect.stringContaining('garden-lab')]])

  await rm(shared, { recursive: true })
  // Makes the last look old enough for the status to look again and find the repository gone. What
  // was fetched before can still be read, so the cloud stays available beside the error.
  advance(20_000)
  expect(await app.client.cloudStatus()).toMatchObject({
    available: true,
    error: expect.stringContaining('garden-lab'),
  })
})
