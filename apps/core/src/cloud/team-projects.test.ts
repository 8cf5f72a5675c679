/*
 * Runs the served app with the sample projects and signs in as one sample account after another,
 * to see what each may list, copy and choose. The expected roles and names come from the samples
 * that the first listing puts into the cloud.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import { type TestApp, testWith } from '../../../../tests/served-routes.ts'

const test = testWith({ authMode: 'tallvine', samples: join(import.meta.dirname, '../../samples') })

/**
 * Begins a sign-in and approves its code directly, without the page. Called again, it changes to
 * another account.
 */
function signIn({ core: { signIn: session } }: TestApp, subject: string): void {
  session.approve(session.begin().pending?.userCode ?? '', subject)
}

test('each account reaches what is shared with it, and copies boards that it may edit', async ({ app }) => {
  const { client, core } = app
  await expect(client.listTeamProjects()).rejects.toMatchObject({ status: 401, code: 'cloud_signed_out' })
  expect(await client.cloudStatus()).toMatchObject({ available: true, signedIn: false, orgs: [], activeOrgId: null })

  signIn(app, 'acc_jonas')
  const { projects } = await client.listTeamProjects()
  expect(projects.map(({ name, role }) => `${name}: ${role}`)).toEqual([
    'Weather station: contributor',
    'Weather sensor: owner',
  ])
  const [station = '', sensor = ''] = projects.map(({ id }) => id)
  const { boards } = await client.listTeamBoards(station)
  expect(boards.map(({ name, publishedBy }) => [name, publishedBy])).toEqual([
    ['Controller', 'Mira Holm'],
    ['Sensor', 'Mira Holm'],
    ['Display', null],
  ])
  // The display has no revision yet, so there are no files to copy.
  await expect(client.importTeamBoard(station, 'display')).rejects.toMatchObject({ status: 409 })

  // One after the other, so that the second copy finds the name of the first taken.
  const copies = [await client.importTeamBoard(station, 'sensor'), await client.importTeamBoard(station, 'sensor')]
  expect(copies.map(({ name }) => name)).toEqual(['Sensor', 'Sensor 2'])
  const { files, manifest } = await client.getProject(copies[0]?.id ?? '')
  expect(files.map(({ path }) => path).toSorted()).toEqual([
    'board.kicad_pcb',
    'board.kicad_pro',
    'board.kicad_sch',
    'orvenix.json',
  ])
  const source = { projectId: station, boardId: 'sensor', revision: boards[1]?.revision }
  expect(manifest).toMatchObject({ contributionSource: source, contributions: { main: source } })

  signIn(app, 'acc_mira')
  // Mira is only a viewer of this project: she can see it, but not copy from it.
  await expect(client.importTeamBoard(sensor, 'weather-sensor')).rejects.toMatchObject({ status: 403 })
  // Windows has no such rights: a user's folder is closed to others.
  const { mode } = await stat(join(core.home, 'cloud/team-projects.json'))
  // The mask keeps the rights of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  if (process.platform !== 'win32') expect(mode & 0o077).toBe(0)
})

test('the organisation in use is the chosen one, or else the personal one', async ({ app }) => {
  signIn(app, 'acc_mira')
  expect(await app.client.cloudStatus()).toMatchObject({ signedIn: true, activeOrgId: 'acc_mira' })
  await app.client.patchSettings({ cloudOrgId: 'org_garden' })
  expect(await app.client.cloudStatus()).toMatchObject({ activeOrgId: 'org_garden' })
  // The setting is accepted although the account isn't in that organisation; the status then falls
  // back to the personal one.
  await app.client.patchSettings({ cloudOrgId: 'org_of_others' })
  expect(await app.client.cloudStatus()).toMatchObject({ activeOrgId: 'acc_mira' })
})
