/*
 * Holds the keeping and taking back of replaced files to their promises, partly through real tools
 * and partly by calling `replaceFiles` directly. Each test makes a project with `newProject`,
 * changes it and compares snapshots from `now` or the listed files. Taking back goes through the
 * client's call for adopting a board, given the path of a kept board, so the way from there to the
 * restored files is tested too.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { CadFitAnswers } from '@orvenix/model/enclosure-fit'
import { ReplacedBoard } from '@orvenix/model/tools'
import { expect } from 'vitest'
import { type TestApp, test } from '../../../../tests/served-routes.ts'
import { runTool } from '../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../desktop/data/inspections/tool-reply.ts'
import { defaultEnclosureDesign } from '../../../desktop/ui/enclosure/geometry/default-design.ts'
import { replaceFiles } from './earlier-files.ts'

const PCB = 'board.kicad_pcb'

async function newProject({ core, client }: TestApp, files: Record<string, string> = {}) {
  const { id } = await client.createProject('Lamp')
  for (const [path, text] of Object.entries(files)) await client.writeFile(id, path, text)
  const project = core.projects.get(id)
  /** All that tools work on. */
  const now = async () => {
    const paths = (await project.files()).map(({ path }) => path)
    // Taking something back adds a folder under `backups/`, so with that in the snapshot before
    // and after could never be equal.
    const own = paths.filter((path) => !/^(?:backups|renders|reports)\/|^orvenix\.json$/.test(path))
    return Object.fromEntries(await Promise.all(own.map(async (path) => [path, String(await project.read(path))])))
  }
  const takeBack = (path: string) => client.adoptImportedBoard(id, path)
  return { id, project, now, takeBack }
}

/** The newest board that was kept. */
const lastKept = async ({ project }: Awaited<ReturnType<typeof newProject>>) =>
  (await project.files()).findLast(({ path }) => path.startsWith('backups/') && path.endsWith(PCB))?.path ?? ''

test('whatever tools do to a board is taken back byte for byte, and comes again', async ({ app }) => {
  const lamp = await newProject(app, { 'other/tag.kicad_pcb': '(kicad_pcb (version 20241229))' })
  const call = async (tool: string, args: object = {}) =>
    pcbToolJson(await runTool(app.client, tool, { projectId: lamp.id, ...args }, 'unfinished'))
  const parts = [
    {
      ref: 'J1',
      value: '5 V',
      footprint: 'Connector_PinHeader_2.54mm:PinHeader_1x02_P2.54mm_Vertical',
      pins: ['+5V', 'GND'],
    },
    { ref: 'R1', value: '1k', pins: ['+5V', 'LAMP'] },
    { ref: 'D1', value: 'red LED', pins: ['GND', 'LAMP'] },
  ]
  await call('circuit_build', { parts, size: { width: 40, height: 30 } })
  // Gives a function, so the status is asked for only when the change's turn comes: the edit names
  // the board revision it expects, and every earlier change may have made a new one.
  const hole = (x: number) => async () => {
    const { board } = CadFitAnswers.status.parse(await call('cad_fit', { action: 'status' }))
    const edit = { holes: [{ x, y: 105, diameter: 2 }] }
    const [design, expectedPcbRevision] = [defaultEnclosureDesign(board!), board?.pcbRevision]
    return call('cad_fit', { action: 'edit_board', design, expectedPcbRevision, edit })
  }
  const route = async () => call('route_apply', { runId: (await call('route_run'))['runId'] })
  const edit = (tool: string, args: object) => () => call(tool, args)
  // The order matters, as each change starts from what the one before has left: `C1` has to be
  // built before its footprint can be changed or it can be removed.
  const changes = [
    route,
    edit('pcb_edit', { widths: [{ net: 'LAMP', width: 0.5 }] }),
    edit('pcb_edit', { unroute: ['LAMP'] }),
    edit('pcb_edit', { unroute: ['+5V'] }),
    route,
    edit('pcb_edit', { size: { width: 50, height: 35 } }),
    edit('schematic_edit', { parts: [{ ref: 'R1', value: '2k2' }] }),
    edit('schematic_edit', { parts: [{ ref: 'R1', fields: { MPN: 'RC0603' } }] }),
    edit('schematic_edit', { remove: ['D1'] }),
    edit('circuit_build', { parts: [{ ref: 'D2', value: 'green LED', pins: ['GND', 'LAMP'] }] }),
    edit('circuit_build', { parts: [{ ref: 'C1', value: '100n', pins: ['+5V', 'GND'] }] }),
    route,
    edit('circuit_build', { size: { width: 60, height: 40 }, arrange: true }),
    edit('pcb_footprint', { parts: [{ reference: 'R1', side: 'back' }] }),
    edit('pcb_footprint', { parts: [{ reference: 'C1', footprint: 'Capacitor_SMD:C_0805_2012Metric' }] }),
    edit('circuit_build', { remove: ['C1'] }),
    hole(105),
    hole(110),
    edit('board_adopt', { path: 'other/tag.kicad_pcb' }),
    edit('circuit_build', { parts }),
  ]
  for (const [index, change] of changes.entries()) {
    const before = await lamp.now()
    const { kept = '' } = ReplacedBoard.parse(await change())
    const after = await lamp.now()
    expect(after, `change ${index}`).not.toEqual(before)
    await lamp.takeBack(kept)
    expect(await lamp.now(), `change ${index}`).toEqual(before)
    // Taking back keeps what it replaces, so the newest kept board is now the one from after the
    // change. Going back to that restores `after`, from which the next change starts.
    await lamp.takeBack(await lastKept(lamp))
    expect(await lamp.now(), `change ${index}`).toEqual(after)
  }
})

test('an older change is taken back with the later ones of its board, and with no others', async ({ app }) => {
  // The first change keeps board 0 and power 0, the second board 1 and logic 0, and notes
  // `names.json` as added. Taking back the first uses the oldest copy of each file, so board 0
  // wins over board 1, logic 0 comes from the second, and `names.json` goes. The third folder
  // holds no `board.kicad_pcb` at its top, so the knob stays at 3.
  const files = { [PCB]: 'board 0', 'power.kicad_sch': 'power 0', 'logic.kicad_sch': 'logic 0' }
  const lamp = await newProject(app, { ...files, 'boards/knob/board.kicad_pcb': 'knob 0' })
  const change = (next: Record<string, string>) =>
    lamp.project.change((writer) => replaceFiles(lamp.project, writer, 'changing-parts', next))
  const kept = await change({ [PCB]: 'board 1', 'power.kicad_sch': 'power 1' })
  await change({ [PCB]: 'board 2', 'logic.kicad_sch': 'logic 2', 'names.json': '{}' })
  await change({ 'boards/knob/board.kicad_pcb': 'knob 3' })
  await lamp.takeBack(kept ?? '')
  expect(await lamp.now()).toEqual({ ...files, 'boards/knob/board.kicad_pcb': 'knob 3' })
})

test('the files before the last twenty changes stay', async ({ app }) => {
  const lamp = await newProject(app, { [PCB]: 'version 0' })
  const kept: string[] = []
  // `kept[n]` holds version n, so 22 changes keep versions 0 to 21, and the oldest two folders are
  // dropped.
  for (let version = 1; version <= 22; version++) {
    await lamp.project.change(async (writer) => {
      kept.push((await replaceFiles(lamp.project, writer, 'moving', { [PCB]: `version ${version}` })) ?? '')
    })
  }
  const left = (await lamp.project.files()).map(({ path }) => path).filter((path) => path.endsWith(PCB))
  // The folders are named by time and `backups/` sorts before `board.kicad_pcb`, which gives this
  // order.
  expect(left).toEqual([...kept.slice(2), PCB])
  await expect(lamp.takeBack(kept[1] ?? '')).rejects.toThrow('Only the last 20 changes')
})

test('a change is whole or isn’t made', async ({ app }) => {
  const files = { [PCB]: 'old board', 'board.kicad_sch': 'old sheet' }
  const lamp = await newProject(app, files)
  // A folder lies where the last file of the change is to go, which makes that file fail.
  await mkdir(join(lamp.project.folder, 'sub.kicad_sch'))
  // Covers a replaced, a removed and an added file ahead of the failing one, so none of the three
  // may show afterwards.
  const next = { [PCB]: 'new board', 'board.kicad_sch': null, 'new.kicad_sch': 'new', 'sub.kicad_sch': 'in the way' }
  const change = lamp.project.change((writer) => replaceFiles(lamp.project, writer, 'moving', next))
  await expect(change).rejects.toThrow('is a folder')
  expect(await lamp.now()).toEqual(files)
  // The folder begun for the old files has to go as well, or it would offer a change that was
  // never made.
  expect((await lamp.project.files()).filter(({ path }) => path.startsWith('backups/'))).toEqual([])
})
