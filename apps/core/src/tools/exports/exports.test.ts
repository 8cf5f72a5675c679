import { readFile } from 'node:fs/promises'
import { inflateRawSync } from 'node:zlib'
import { sha256 } from '@orvenix/common/node/sha256'
import { MadeExports, PackedFiles } from '@orvenix/model/outputs'
import { expect, vi } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'
import { inspectOutputRevision } from '../../../../desktop/data/inspections/output-revisions.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const lamp = await readFile(new URL('../../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const names = (paths: string[]) => paths.map((path) => path.slice(path.lastIndexOf('/') + 1))

test('a package holds what was exported of the saved board, until the board changes', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', lamp)
  const call = async (tool: string, args = {}) =>
    pcbToolJson(await toolAnswer(client, tool, { projectId: id, ...args }))
  const expectedSourceSha256 = sha256(lamp)

  const gerbers = MadeExports.parse(await call('export_gerbers', { expectedSourceSha256 }))
  const drills = MadeExports.parse(await call('export_drill', { expectedSourceSha256 }))
  const gerberFiles = names([...gerbers.files, ...drills.files])
  const packed = PackedFiles.parse(
    await call('export_zip', { filename: 'Lamp-gerbers.zip', gerberFiles, expectedSourceSha256 }),
  )
  expect(packed.files).toEqual(gerberFiles.map((name) => `gerbers/${name}`))
  const archive = Buffer.from(await (await client.readFileBlob(id, 'exports/Lamp-gerbers.zip')).arrayBuffer())
  for (const name of packed.files) {
    const content = inflateRawSync(archive.subarray(archive.indexOf(name) + name.length)).toString()
    expect(content).toBe(await client.readFile(id, `exports/${name}`))
  }

  const state = async (path: string) =>
    (await inspectOutputRevision(client, { path, board: { projectId: id, directory: '.' } })).state
  const outputs = ['exports/gerbers/board-F_Cu.gbr', 'exports/Lamp-gerbers.zip']
  await call('export_drill') // of the same board: the package is still right
  expect(await Promise.all(outputs.map(state))).toEqual(['inputs-unchanged', 'inputs-unchanged'])
  await client.writeFile(id, 'board.kicad_pcb', lamp.replace('330', '470'))
  expect(await Promise.all(outputs.map(state))).toEqual(['input-changed', 'input-changed'])
  const late = await toolAnswer(client, 'export_drill', { projectId: id, expectedSourceSha256 })
  expect(late).toMatchObject({ isError: true })

  await call('export_drill')
  const { warnings } = PackedFiles.parse(await call('export_zip'))
  const count = gerbers.files.length + drills.files.length
  expect(warnings).toEqual([
    {
      message: `The board has changed since ${gerbers.files.length} of these ${count} files were made. Export them again.`,
    },
  ])
  expect(await state('exports/Lamp-fabrication.zip')).toBe('inputs-unchanged') // it only packs what there is
})

test('an export says that the board was saved while it was made', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', lamp)
  const project = core.projects.get(id)
  const read = project.read.bind(project)
  vi.spyOn(project, 'read').mockImplementation(async (path) => {
    const data = await read(path)
    if (path === 'board.kicad_pcb') await client.writeFile(id, path, `${data.toString()}\n`)
    return data
  })
  for (const tool of ['export_gerbers', 'export_dxf', 'export_stencil']) {
    const { warnings } = pcbToolJson(await toolAnswer(client, tool, { projectId: id }))
    expect(warnings).toContainEqual({
      message: expect.stringMatching(/^board\.kicad_pcb has been saved since/) as string,
    })
  }
})

test('a new export takes the place of the last one, and leaves the files of others alone', async ({
  app: { client },
}) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', lamp)
  const run = (tool: string, args = {}) => toolAnswer(client, tool, { projectId: id, ...args })
  await client.writeFile(id, 'exports/gerbers/board-job.gbrjob', '{}')
  expect(await run('export_zip')).toMatchObject({ isError: true }) // no layers, no package
  await client.writeFile(id, 'exports/gerbers/panel.gbr', 'made by hand')
  await run('export_gerbers')
  await run('export_drill')
  // The board has two layers now.
  await client.writeFile(id, 'board.kicad_pcb', lamp.replace(/\t\t\(\d "In\d.Cu".*\n/g, ''))
  const { files } = MadeExports.parse(pcbToolJson(await run('export_gerbers')))
  const saved = (await client.getProject(id)).files.map(({ path }) => path)
  const layers = saved.filter((path) => /^exports\/gerbers\/.*\.gbr(job)?$/.test(path))
  expect(layers.toSorted()).toEqual([...files, 'exports/gerbers/panel.gbr'].toSorted())
  expect(saved).toContain('exports/gerbers/board-PTH.drl')

  const packed = PackedFiles.parse(pcbToolJson(await run('export_zip')))
  expect(packed.missing).toEqual(['placements', 'bill of materials'])
  const message = 'With exports/gerbers/panel.gbr in it, nobody can tell which board this package is of.'
  expect(packed.warnings).toContainEqual({ message })
})

test('who goes on with the imported board learns that the project works on its copy, and can take it over', async ({
  app: { client },
}) => {
  const { id } = await client.createProject('Lamp')
  const run = async (tool: string) => pcbToolJson(await toolAnswer(client, tool, { projectId: id }))
  const told = async () => {
    const [{ changedOriginal }, { warnings }] = await Promise.all([client.getProject(id), client.projectOrder(id)])
    return [changedOriginal, ...warnings].filter((line) => line?.includes('kicad/'))
  }
  const original = 'kicad/lamp.kicad_pcb'
  await client.writeFile(id, original, lamp)
  await client.writeFile(id, 'kicad/lamp.kicad_sch', '(kicad_sch (version 20250114))')
  await client.adoptImportedBoard(id, original)
  const { warnings } = await run('export_gerbers')
  expect(await told()).toEqual([])

  await client.writeFile(id, original, lamp.replace('330', '470'))
  const notice = `${original} has been saved since it was imported. This project works on board.kicad_pcb.`
  expect(await told()).toEqual([original, notice])
  expect((await run('export_gerbers'))['warnings']).toEqual([...(warnings as object[]), { message: notice }])
  await client.adoptImportedBoard(id, original)
  expect(await told()).toEqual([])
  expect(await client.readFile(id, 'board.kicad_pcb')).toContain('470')

  await client.writeFile(id, 'kicad/lamp.kicad_sch', '(kicad_sch (version 20250114) (paper "A4"))')
  expect((await told())[0]).toBe('kicad/lamp.kicad_sch')
})
