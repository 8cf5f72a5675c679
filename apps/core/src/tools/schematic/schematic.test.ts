import { readFile } from 'node:fs/promises'
import { sha256 } from '@orvenix/common/node/sha256'
import { AssemblySchematicPreviewRevision } from '@orvenix/model/receipts'
import { SchematicFocus, SchematicFocusChoices } from '@orvenix/model/schematic-focus'
import { doubtsAbout, proofOfSheets } from '@orvenix/model/standing'
import { expect } from 'vitest'
import { assemblyOf } from '../../../../../tests/board-project.ts'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'
import type { CoreClient } from '../../../../desktop/data/connection/client.ts'
import {
  captureAssemblySchematicInspection,
  inspectAssemblySchematicPreview,
  inspectRootSchematicPreview,
} from '../../../../desktop/data/inspections/schematic-inspection.ts'
import { Board, boardCalled, boardOf } from '../../projects/boards.ts'
import { savedSchematic } from '../../design/saved-schematic.ts'
import { sheetSvg } from '../../board/schematic/schematic-svg.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'
import {
  schematicFocusFilesMatch,
  schematicFocusHierarchyMatches,
  schematicFocusScope,
} from '../../../../desktop/ui/state/schematic-focus.ts'

const fixture = (name: string) => readFile(new URL(`../../board/fixtures/${name}`, import.meta.url), 'utf8')
const [lamp, driver, pcb] = await Promise.all(['lamp.kicad_sch', 'driver.kicad_sch', 'lamp.kicad_pcb'].map(fixture))

async function writeLamp(client: CoreClient, id: string, prefix = '') {
  await client.writeFile(id, `${prefix}board.kicad_pcb`, pcb as string)
  await client.writeFile(id, `${prefix}board.kicad_sch`, lamp as string)
  await client.writeFile(id, `${prefix}parts/driver.kicad_sch`, driver as string)
}

test('the schematic of an old board is taken in once it has been saved anew', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'hw/lamp.kicad_pcb', pcb as string)
  await client.writeFile(id, 'hw/lamp.sch', 'EESchema Schematic File Version 4')
  await client.adoptImportedBoard(id, 'hw/lamp.kicad_pcb')
  const inspect = () => client.callTool('schematic_inspect', { projectId: id })
  const edit = () => toolAnswer(client, 'schematic_edit', { projectId: id, parts: [{ ref: 'R1', value: '1k' }] })
  for (const ask of [inspect, edit])
    expect(JSON.stringify(await ask())).toContain(
      'hw/lamp.sch is from KiCad 5 or older. Save it once in a newer KiCad.',
    )
  await client.writeFile(id, 'hw/lamp.kicad_sch', lamp as string)
  await client.writeFile(id, 'hw/parts/driver.kicad_sch', driver as string)
  expect(pcbToolJson(await inspect())).toMatchObject({ hierarchy: { counts: { sheets: 3 } } })
})

test('the page trusts the drawings of a schematic until one of its files changes', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await writeLamp(client, id)
  const draw = async () => pcbToolJson(await client.callTool('render_schematic_svg', { projectId: id, circuit: true }))
  const state = async () => (await inspectRootSchematicPreview(client, id)).state

  expect(await state()).toBe('missing-preview')
  await draw()
  const { sheets, svg, state: drawn } = await inspectRootSchematicPreview(client, id)
  expect([drawn, sheets.map(({ nativeSheet }) => nativeSheet?.hierarchyPath)]).toEqual([
    'source-unchanged',
    ['/', '/Right/', '/Left/'],
  ])
  expect(svg).toContain('data-tallvine-schematic-view="circuit')
  for (const path of ['parts/driver.kicad_sch', 'board.kicad_pro']) {
    await client.writeFile(id, path, `${driver}\n`)
    expect(await state()).toBe('source-changed')
    await draw()
    expect(await state()).toBe('source-unchanged')
  }

  // A sheet without a file is drawn once that has come.
  await client.writeFile(id, 'board.kicad_sch', String(lamp).replaceAll('driver.kicad_sch', 'other.kicad_sch'))
  await draw()
  expect(await state()).toBe('source-unchanged')
  await client.writeFile(id, 'parts/other.kicad_sch', driver as string)
  expect(await state()).toBe('source-changed')

  await client.writeFile(id, 'board.kicad_sch', '(kicad_sch (uuid root))')
  await draw()
  const files = (await client.getProject(id)).files.map(({ path }) => path)
  expect(files.filter((path) => path.startsWith('renders/schematic/'))).toEqual(['renders/schematic/page-1.svg'])
})

test('only sheets that look different are drawn anew, whatever it is that has changed', async ({
  app: { client, core },
}) => {
  const { id } = await client.createProject('Lamp')
  await writeLamp(client, id)
  const board = new Board(core.projects.get(id))
  const pages = ['page-1', 'page-2', 'page-3'].map((page) => `renders/schematic/${page}.svg`)
  const saved = async () => (await board.project.files()).filter(({ path }) => pages.includes(path))
  /** Draws the sheets, and gives the numbers of those that have been saved anew. */
  const draw = async () => {
    const before = new Map((await saved()).map(({ path, mtime }) => [path, mtime]))
    pcbToolJson(await client.callTool('render_schematic_svg', { projectId: id }))
    const { schematic } = await savedSchematic(board)
    expect(await Promise.all(pages.map((path) => board.text(path)))).toEqual(schematic.sheets.map(sheetSvg))
    expect(await board.text('renders/schematic.svg')).toBe(await board.text(pages[0]!))
    return (await saved()).flatMap(({ path, mtime }) => (before.get(path) === mtime ? [] : pages.indexOf(path) + 1))
  }
  const replace = async (path: string, old: string, text: string) =>
    client.writeFile(id, path, String(await board.text(path)).replace(old, text))
  const quoting = '(text "${aaaaaaaa-0000-4000-8000-000000000010:VALUE} ${CASE}" (at 50 50 0)) (lib_symbols'
  const settings = (variable: string, frame = '') =>
    JSON.stringify({ text_variables: { CASE: variable }, schematic: { page_layout_descr_file: frame } })

  expect(await draw()).toEqual([1, 2, 3])
  expect(await draw()).toEqual([])
  await replace('board.kicad_sch', '(xy 60 50)', '(xy 60 52)')
  expect(await draw()).toEqual([1])
  // Somebody replaces the drawing of one sheet while another is made.
  await replace('board.kicad_sch', '(xy 60 52)', '(xy 60 54)')
  const read = board.project.read.bind(board.project)
  board.project.read = async (path) => {
    board.project.read = read
    await client.writeFile(id, pages[1]!, 'something else')
    return read(path)
  }
  expect(await draw()).toEqual([1, 2])
  await replace('board.kicad_sch', '"Left"', '"Links"')
  expect(await draw()).toEqual([1, 3])
  await replace('parts/driver.kicad_sch', '(lib_symbols', quoting)
  expect(await draw()).toEqual([2, 3])
  await replace('board.kicad_sch', '"330"', '"470"')
  expect(await draw()).toEqual([1, 2, 3])
  await client.writeFile(id, 'board.kicad_pro', settings('Wood'))
  expect(await draw()).toEqual([2, 3])
  await client.writeFile(id, 'own.kicad_wks', '(kicad_wks (tbtext "One" (pos 50 50)))')
  await client.writeFile(id, 'board.kicad_pro', settings('Wood', 'own.kicad_wks'))
  expect(await draw()).toEqual([1, 2, 3])
  await client.writeFile(id, 'own.kicad_wks', '(kicad_wks (tbtext "Two" (pos 50 50)))')
  expect(await draw()).toEqual([1, 2, 3])
  await client.writeFile(id, pages[1]!, 'something else')
  expect(await draw()).toEqual([2])
})

test('drawings of a member are old once a sheet has come that was missing', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'lamp/board.kicad_sch', lamp as string)
  await client.writeFile(id, 'tallvine.assembly.json', JSON.stringify(assemblyOf('lamp')))
  const board = await boardOf(core.projects.get(id), await boardCalled(core.projects.get(id), 'lamp'))
  pcbToolJson(await client.callTool('render_schematic_svg', { projectId: id, board: board.selection }))
  const { boardSource: _, ...content } = AssemblySchematicPreviewRevision.parse(
    JSON.parse((await board.text('renders/schematic.revision.json')) ?? ''),
  )
  expect(await doubtsAbout(board, proofOfSheets(content))).toEqual([])
  await client.writeFile(id, 'lamp/parts/driver.kicad_sch', driver as string)
  expect(await doubtsAbout(board, proofOfSheets(content))).toEqual([{ why: 'changed', path: 'parts/driver.kicad_sch' }])
})

test('a part is shown on its sheet, which the user chooses when there are several', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamps')
  const manifest = JSON.stringify(assemblyOf('left', 'right'))
  await client.writeFile(id, 'tallvine.assembly.json', manifest)
  await writeLamp(client, id, 'right/')
  // The same reference on both sheets that share a file.
  await client.writeFile(id, 'right/parts/driver.kicad_sch', (driver as string).replaceAll('"R3"', '"R2"'))
  const board = { sourceId: 'right', manifestSha256: sha256(manifest) }
  const ask = async (args: object) =>
    pcbToolJson(await client.callTool('schematic_focus', { projectId: id, board, ...args }))

  const { sheets, expectedHierarchyRevision } = SchematicFocusChoices.parse(
    (await ask({ reference: 'R2' })).focusChoices,
  )
  expect(sheets.map(({ hierarchyPath }) => hierarchyPath)).toEqual(['/Right/', '/Left/'])
  const chosen = { reference: 'R2', sheetIdentity: sheets[1]?.identity, expectedHierarchyRevision }
  const focus = SchematicFocus.parse((await ask(chosen)).focus)
  expect(focus).toMatchObject({ sheet: { hierarchyPath: '/Left/' }, sourcePath: 'right/parts/driver.kicad_sch' })

  const read = (path: string) => client.readFile(id, path)
  const [source, svg] = await Promise.all([read(focus.sourcePath), read(focus.svgPath)])
  expect(await schematicFocusFilesMatch(focus, source, svg)).toBe(true)
  expect(await schematicFocusHierarchyMatches(focus, read)).toBe(true)
  expect(schematicFocusScope(focus, await client.inspectBoardSources(id))).toMatchObject({ board: board })
  expect((await inspectAssemblySchematicPreview(client, id, board)).state).toBe('source-unchanged')

  const inspection = await client.callTool('schematic_inspect', { projectId: id, board, detail: 'summary' })
  const { hierarchy } = captureAssemblySchematicInspection(inspection, id, board)
  expect(hierarchy).toMatchObject({ complete: false, aggregateRevision: expectedHierarchyRevision })

  await client.writeFile(id, 'right/board.kicad_sch', `${lamp}\n`)
  await expect(ask(chosen)).rejects.toThrow('The schematic has changed in the meantime.')
})
