import { execFileSync } from 'node:child_process'
import { mkdir, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import { BoardTimeline, BoardView, RevisionComparison } from '@orvenix/model/board-workspace'
import { expect, vi } from 'vitest'
import { hasGit } from '../../../../../tests/program.ts'
import { test, type TestApp } from '../../../../../tests/served-routes.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import { savePoint } from '../../revisions/saved-points.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const lamp = await readFile(new URL('../../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const pcbPath = 'board.kicad_pcb'

/** A project with the board of a lamp, and its history as the page asks for it. */
async function lampProject({ core, client }: TestApp) {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, pcbPath, lamp)
  const call = async (tool: string, args = {}) =>
    pcbToolJson(await client.callTool(`board_revision_${tool}`, { projectId: id, pcbPath, ...args }))
  const project = core.projects.get(id)
  return {
    project,
    folder: project.folder,
    change: (text: string) => client.writeFile(id, pcbPath, text),
    save: (label: string) => call('save', { label }),
    view: async () =>
      BoardView.parse(pcbToolJson(await client.callTool('board_view', { projectId: id, pcbPath, drawing: true }))),
    timeline: async (limit?: number) => BoardTimeline.parse(await call('timeline', { limit })),
    compare: async (from: string, to: string) =>
      RevisionComparison.parse(await call('compare', { from, to, drawings: true })),
  }
}

test('tells what has changed since a point that was saved', async ({ app }) => {
  const { save, change, timeline, compare, view } = await lampProject(app)
  expect((await timeline()).entries).toEqual([{ ref: 'worktree', kind: 'worktree', title: 'Current files' }])
  // Nothing else: the files themselves would be a hundred times as much.
  expect([await save('First'), await save('Again')]).toEqual([{ created: true }, { created: false }])
  expect((await view()).baseline).toBeUndefined()

  await change(lamp.replace('(at 110 60 90)', '(at 113 64 90)').replace('"Value" "330"', '"Value" "470"'))
  const { entries } = await timeline()
  expect(entries).toMatchObject([
    { kind: 'saved', title: 'First' },
    { kind: 'worktree', changes: { added: 0, removed: 0, moved: 0, changed: 1, renamed: 0 } },
  ])
  const { changes, from, to } = await compare(entries[0]!.ref, 'worktree')
  expect(changes).toEqual([
    {
      kind: 'changed',
      fromRef: 'R1',
      toRef: 'R1',
      distance: 5,
      places: { from: [110, 60], to: [113, 64] },
      reasons: ['moved', 'value 330 → 470'],
    },
  ])
  expect([from.label, from.size, to.size]).toEqual(['First', { width: 40, height: 20 }, { width: 40, height: 20 }])
  expect(to.parts.find(({ ref }) => ref === 'R1')).toMatchObject({ value: '470', nets: ['GND', '/LED_A'] })
  const marked = '<g class="bp-part" data-ref="R1" data-role="changed">'
  expect(to.drawing).toContain(marked)
  expect(await view()).toMatchObject({ baseline: { label: 'First' }, drawing: expect.stringContaining(marked) })
})

test('what a tool has kept can be compared, unless it was saved as well', async ({ app }) => {
  const { project, save, timeline, compare, view } = await lampProject(app)
  await save('First')
  for (const x of [112, 114]) {
    const next = { [pcbPath]: lamp.replace('(at 110 60 90)', `(at ${x} 60 90)`) }
    const kept = await project.change((writer) => replaceFiles(project, writer, 'another-board', next))
    await utimes(join(project.folder, kept!), 0, 0) // copies of a project have files of another time
  }
  const { entries } = await timeline()
  expect(entries).toMatchObject([
    { title: 'First' },
    { title: 'Before another board', changes: { moved: 1 } },
    { ref: 'worktree', changes: { moved: 1 } },
  ])
  expect(await compare(entries[1]!.ref, 'worktree')).toMatchObject({ changes: [{ toRef: 'R1', distance: 2 }] })
  expect((await view()).baseline?.label).toBe('First')
})

test.runIf(hasGit)('lists the commits of a repository, for a copied board those of the original', async ({ app }) => {
  const { project, folder, timeline, compare } = await lampProject(app)
  const original = 'hardware/lamp.kicad_pcb'
  const commit = async (value: number) => {
    await writeFile(join(folder, original), lamp.replace('"Value" "330"', `"Value" "${value}"`))
    execFileSync('git', ['add', original], { cwd: folder })
    const who = ['-c', 'user.name=Mira', '-c', 'user.email=mira@example.com']
    execFileSync('git', [...who, 'commit', '--quiet', '--message', `Use ${value} Ω`], { cwd: folder })
  }
  await mkdir(join(folder, 'hardware'))
  execFileSync('git', ['init', '--quiet'], { cwd: folder })
  for (const value of [100, 220, 330]) await commit(value)
  const importedBoard = { path: original, adoptedAt: '2026-03-02T09:00:00Z', pcbSha256: sha256(lamp) }
  await app.core.projects.update(project, { importedBoard })

  const { entries, truncated } = await timeline(3)
  expect(truncated).toBe(true)
  expect(entries).toMatchObject([
    { kind: 'git', title: 'Use 220 Ω', changes: { changed: 1 } }, // not the first one of the board
    { kind: 'git', title: 'Use 330 Ω', changes: { changed: 1 } },
    { ref: 'worktree', changes: { changed: 0 } },
  ])
  expect(await compare(entries[0]!.ref, entries[1]!.ref)).toMatchObject({ from: { label: 'Use 220 Ω' }, changes: [{}] })
  await expect(compare('0123abcd', 'worktree')).rejects.toThrow('has no revision "0123abcd"')
  const listed = pcbToolJson(await app.client.callTool('board_list', { projectId: project.id }))
  expect(listed).toMatchObject({ boards: [{ path: pcbPath }] }) // and not the original as well

  // As on a stick that another computer has written.
  vi.stubEnv('GIT_TEST_ASSUME_DIFFERENT_OWNER', '1')
  const distrusted = [expect.stringMatching(/^Git can't read the commits: .*dubious ownership.* safe\.directory/)]
  expect(await timeline()).toMatchObject({ entries: [{ ref: 'worktree' }], problems: distrusted })
  const changes = await app.client.callTool('board_revision_list', { projectId: project.id })
  expect(pcbToolJson(changes)).toMatchObject({ revisions: [{ ref: 'worktree' }], problems: distrusted })
})

test('a point that can’t be saved whole leaves nothing', async ({ app }) => {
  const { project, folder } = await lampProject(app)
  const long = `${'a'.repeat(250)}.txt` // packed, it has a longer name
  await writeFile(join(folder, long), 'Lamp')
  await expect(savePoint(project, 'Cut off', ['board.kicad_pcb', long])).rejects.toThrow('is no path')
  expect(await readdir(join(folder, '.orvenix/revisions'))).toEqual([])
})

test('goes on without damaged points, and leaves them as they are', async ({ app }) => {
  const { folder, change, save, timeline, compare } = await lampProject(app)
  const points = join(folder, '.orvenix/revisions')
  await save('Whole')
  const [whole = ''] = await readdir(points)
  const known = [whole]
  const damage = async (name: string) => {
    await change(lamp.replace('330', name.length.toString()))
    await save(name)
    const id = (await readdir(points)).find((name) => !known.includes(name)) ?? ''
    known.push(id)
    return id
  }
  const [first, second] = [await damage('Torn'), await damage('Unreadable')]
  const damaged = [join(points, first, 'files/board.kicad_pcb.gz'), join(points, second, 'point.json')]
  for (const file of damaged) await writeFile(file, 'damaged')

  const { entries, problems } = await timeline()
  expect(entries.map(({ ref }) => ref)).toEqual([`saved:${whole}`, 'worktree'])
  expect(problems).toEqual([
    expect.stringMatching(/^\.orvenix\/revisions\/.*\/point\.json can't be read: /),
    expect.stringMatching(/^The saved point "Torn" is damaged: /),
  ])
  await expect(compare(`saved:${first}`, 'worktree')).rejects.toThrow('The saved point "Torn" is damaged')
  expect(await save('After')).toEqual({ created: true })
  for (const file of damaged) expect(await readFile(file, 'utf8')).toBe('damaged')

  await change(lamp.slice(0, 2000))
  const damagedBoard = 'board.kicad_pcb: Incomplete KiCad file.'
  await expect(save('Cut off')).rejects.toThrow(damagedBoard)
  expect((await timeline()).problems?.at(-1)).toBe(damagedBoard)
})
