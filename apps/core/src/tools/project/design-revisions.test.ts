import { execFileSync } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { BOARD_DIFF_PATH, BoardCheckpoint, BoardDiffReport, BoardRevisionList } from '@orvenix/model/board-diff'
import { expect } from 'vitest'
import { assemblyOf } from '../../../../../tests/board-project.ts'
import { hasGit } from '../../../../../tests/program.ts'
import { test, type TestApp } from '../../../../../tests/served-routes.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { savePoint } from '../../revisions/saved-points.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'
import { type DiffTarget, selectDiffGeometry } from '../../../../desktop/ui/review/changes/diff-drawing.ts'

const fixture = (name: string) => readFile(new URL(`../../board/fixtures/${name}`, import.meta.url), 'utf8')
const [pcb, schematic, driver] = await Promise.all(
  ['lamp.kicad_pcb', 'lamp.kicad_sch', 'driver.kicad_sch'].map(fixture),
)

/** A project with the design of a lamp in a folder, and its revisions as the page asks for them. */
async function lampProject({ core, client }: TestApp, folder = '') {
  const { id } = await client.createProject('Lamp')
  const write = (path: string, text = '') => client.writeFile(id, folder + path, text)
  await write('board.kicad_pcb', pcb)
  await write('board.kicad_sch', schematic)
  await write('parts/driver.kicad_sch', driver)
  if (folder) await client.writeFile(id, 'tallvine.assembly.json', JSON.stringify(assemblyOf(folder.slice(0, -1))))
  const { manifestSha256 } = await client.inspectBoardSources(id)
  const board = manifestSha256 ? { sourceId: folder.slice(0, -1), manifestSha256 } : undefined
  const call = async (tool: string, args = {}) =>
    pcbToolJson(await runTool(client, `board_revision_${tool}`, { projectId: id, board, ...args }, 'It has ended.'))
  const read = (path: string) => client.readFile(id, folder + path)
  return {
    id,
    board,
    write,
    folder: core.projects.get(id).folder,
    list: async () => BoardRevisionList.parse(await call('list', { limit: 40 })).revisions,
    save: async (label: string) => BoardCheckpoint.parse(await call('checkpoint', { label })),
    saveInHistory: async () =>
      pcbToolJson(
        await client.callTool('board_revision_save', {
          projectId: id,
          pcbPath: `${folder}board.kicad_pcb`,
          label: 'Saved',
        }),
      ),
    compare: async (from: string, to = 'worktree') => {
      await call('diff', { from, to })
      const report = BoardDiffReport.parse(JSON.parse(await read(BOARD_DIFF_PATH)))
      const drawings = Object.entries(report.files ?? {}).map(async ([key, path]) => [key, await read(path)] as const)
      return { report, drawings: Object.fromEntries(await Promise.all(drawings)) }
    },
  }
}

const higher = (text = '') => text.replaceAll('"Value" "330"', '"Value" "470"')

test.for(['', 'lamp/'])(
  'tells and draws what has changed in a design since a point was saved, in "%s"',
  async (folder, { app }) => {
    const { id, board, write, list, save, saveInHistory, compare } = await lampProject(app, folder)
    expect(await list()).toEqual([{ ref: 'worktree', title: 'Current files' }])
    const { revision, created } = await save('Lamp · before next edit')
    expect(created).toBe(true)
    expect(await save('Again')).toEqual({ revision, created: false })
    expect(await saveInHistory()).toMatchObject({ created: false })
    expect((await list()).map(({ ref }) => ref)).toEqual(['worktree', revision.ref])

    const same = await compare(revision.ref)
    expect(same.report.summary).toEqual({
      added: 0,
      removed: 0,
      changed: 0,
      moved: 0,
      netsAdded: 0,
      netsRemoved: 0,
      netsChanged: 0,
    })
    for (const text of Object.values(same.drawings))
      expect(text).not.toMatch(/<g fill="#(?:16a34a|dc2626|d97706)"[^>]*><g fill/)

    await write('board.kicad_pcb', higher(pcb).replace('(at 110 60 90)', '(at 113 64 90)'))
    await write('board.kicad_sch', higher(schematic))
    const { report, drawings } = await compare(revision.ref)
    expect(report).toMatchObject({
      from: revision,
      to: { ref: 'worktree' },
      documents: { pcb: true, schematic: true },
      summary: { changed: 1, moved: 0 },
      diff: {
        components: { added: [], removed: [], changed: [{ ref: 'R1', reasons: ['moved 5 mm', 'value 330 → 470'] }] },
      },
      problems: ['The file of the sheet "Lost" is missing.'],
    })
    expect(report.boardSource).toEqual(board && { projectId: id, ...board })
    const shown = Object.entries(drawings).filter(([name, drawing]) => {
      const net = name.startsWith('pcb') ? '/LED_A' : '/D1'
      const targets: DiffTarget[] = [
        { kind: 'part', id: 'R1' },
        { kind: 'net', id: net },
      ]
      return targets.every((target) => selectDiffGeometry(drawing, target).found)
    })
    expect(shown).toHaveLength(6)
  },
)

test('a design without one of its files is another one', async ({ app }) => {
  const { id, write, save } = await lampProject(app)
  await write('board.kicad_dru', '(version 1)')
  await save('With rules')
  await app.core.projects.get(id).change((writer) => writer.remove('board.kicad_dru'))
  expect([await save('Without'), await save('Again')]).toMatchObject([{ created: true }, { created: false }])
})

test('says what a point lacks, and leaves no drawing of an earlier comparison', async ({ app }) => {
  const { id, save, write, list, compare } = await lampProject(app)
  const { revision } = await save('Both')
  await compare(revision.ref)
  await write('board.kicad_pcb', higher(pcb))
  await savePoint(app.core.projects.get(id), 'PCB', ['board.kicad_pcb'])
  const [, boardOnly] = await list()
  const { report, drawings } = await compare(boardOnly!.ref)
  expect(report.documents).toEqual({ pcb: true, schematic: false })
  expect(report.problems).toEqual([`The schematic can't be compared: "${boardOnly!.title}" was saved without it.`])
  expect(Object.keys(drawings)).toEqual(['pcbStructured', 'pcbOverlay', 'pcbSideBySide'])
  await expect(app.client.readFile(id, 'renders/diff/schematic.svg')).rejects.toMatchObject({ status: 404 })

  await write('board.kicad_sch', schematic?.replace('../elsewhere', 'C:/elsewhere'))
  expect((await compare(revision.ref)).report.problems?.at(-1)).toBe('The file of the sheet "Lost" is missing.')

  await write('board.kicad_pcb', pcb?.slice(0, 2000))
  await expect(compare(boardOnly!.ref)).rejects.toThrow(
    'The PCB of "Current files" can\'t be read: Incomplete KiCad file.',
  )
})

test.runIf(hasGit)('compares with commits, also of the files from which the design was copied', async ({ app }) => {
  const { id, folder, write, list, compare } = await lampProject(app)
  await expect(compare('HEAD')).rejects.toThrow('This board has no commits yet.')
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Mira', '-c', 'user.email=mira@example.com', ...args], {
      cwd: folder,
    }).toString()
  git('init', '--quiet')
  await write('hardware/lamp.kicad_pcb', pcb)
  await write('hardware/lamp.kicad_sch', schematic)
  await write('hardware/parts/driver.kicad_sch', driver)
  git('add', 'hardware')
  git('commit', '--quiet', '--message', 'Use 330 Ω')
  await expect(compare('HEAD')).rejects.toThrow("doesn't have this board")
  const importedBoard = {
    path: 'hardware/lamp.kicad_pcb',
    adoptedAt: '2026-03-02T09:00:00Z',
    pcbSha256: 'a'.repeat(64),
  }
  await app.core.projects.update(app.core.projects.get(id), { importedBoard })

  await write('board.kicad_sch', higher(schematic))
  const { report } = await compare('HEAD')
  const sha = git('rev-parse', 'HEAD').trim()
  expect((await list())[1]).toEqual({ ref: sha, title: 'Use 330 Ω' })
  expect(report).toMatchObject({
    from: { ref: sha },
    diff: {
      components: {
        added: [],
        removed: [],
        changed: [{ ref: 'R1', reasons: ['value 330 → 470 in the schematic only'] }],
      },
    },
  })
  await expect(compare('0123abcd')).rejects.toThrow('has no revision "0123abcd"')
  await expect(compare('--output=stolen')).rejects.toThrow('has no revision "--output=stolen"')
})
