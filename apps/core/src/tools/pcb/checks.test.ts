/*
 * Runs the board and schematic checks through a served app and reads back the reports that they
 * leave in the project. Each test makes a project of its own from the lamp fixtures and rewrites
 * files between the runs, so the order of the steps matters: a report tells of the files as they
 * were at its run, and new errors are measured against the report before it. The last test calls
 * run directly, to hand over a signal that is already aborted.
 */
import { readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { inspectPcbCheckRevision } from '../../../../desktop/data/inspections/board-revisions.ts'
import { normalizeReport } from '../../../../desktop/data/inspections/check-reports.ts'
import { Board } from '../../projects/boards.ts'
import { verifyDrc, verifyErc } from './checks.ts'
import { renderGlb } from './pcb-renders.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const fixture = (name: string) => readFile(new URL(`../../board/fixtures/${name}`, import.meta.url), 'utf8')
const [pcb, schematic] = await Promise.all(['lamp.kicad_pcb', 'lamp.kicad_sch'].map(fixture))

test('reports are about the board as it was checked, and the page reads every finding', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', pcb as string)
  await client.writeFile(id, 'board.kicad_sch', schematic as string)
  // Gives the counts from the tool's answer beside the report that was read from the project at
  // the answer's path, so that the two can be held against each other.
  const check = async (tool: string, args = {}) => {
    const { path, counts } = pcbToolJson(await runTool(client, tool, { projectId: id, ...args }, 'unfinished'))
    return { counts, report: JSON.parse(await client.readFile(id, path as string)) as object }
  }

  const drc = await check('verify_drc')
  const findings = normalizeReport(drc.report, 'drc')
  expect([...new Set(findings.map(({ type }) => type))].toSorted()).toEqual([
    'clearance',
    'hole_clearance',
    'missing_footprint',
    'shorting_items',
    'track_dangling',
    'unconnected_items',
    'via_dangling',
  ])
  // Whatever isn't an error counts as a warning, so both counts together have to make up the
  // number of findings that the page reads.
  const errors = findings.filter(({ severity }) => severity === 'error').length
  expect(drc.counts).toEqual({ errors, warnings: findings.length - errors })
  // Sheets of the schematic are missing: nobody knows whether a part is one too many.
  expect(drc.report).toMatchObject({ schematicParityChecked: true, note: expect.stringMatching(/a part of its schem/) })
  expect((await check('verify_drc', { schematicParity: false })).report).toMatchObject({
    schematicParityChecked: false,
  })
  expect(await inspectPcbCheckRevision(client, id)).toBe('source-unchanged')

  const erc = await check('verify_erc')
  // The list is compared in its order. One file stands in it twice, so findings about the same
  // sheet file aren't merged.
  expect(normalizeReport(erc.report, 'erc').map(({ items }) => items[0]?.description)).toEqual([
    'Symbol #PWR01 pin 1 (GND)',
    'Label OUT/A',
    'Label D1',
    'parts/driver.kicad_sch',
    'parts/driver.kicad_sch',
    'elsewhere.kicad_sch',
  ])
  // Such a sheet can't lie in any project.
  await client.writeFile(id, 'board.kicad_sch', String(schematic).replace('../elsewhere', 'C:/elsewhere'))
  // The missing sheet is still reported, although checkedSheets puts a missing path among the
  // sources only where isProjectPath accepts it.
  expect(normalizeReport((await check('verify_erc')).report, 'erc').at(-1)).toMatchObject({
    description: 'The file of the sheet "Lost" is missing.',
    items: [{ description: 'C:/elsewhere.kicad_sch' }],
  })

  // One more line break changes nothing on the board, but its bytes get another digest than the
  // one in the report.
  await client.writeFile(id, 'board.kicad_pcb', `${pcb}\n`)
  expect(await inspectPcbCheckRevision(client, id)).toBe('source-changed')
})

test('a check tells which errors the one before it had not found', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  // Each call leaves a report that the next one is compared with, so the calls can't change places
  // or run side by side.
  const found = async (text: string) => {
    await client.writeFile(id, 'board.kicad_pcb', text)
    return pcbToolJson(await runTool(client, 'verify_drc', { projectId: id }, 'unfinished'))['newErrors']
  }
  const board = String(pcb)
  // The first run finds no earlier report, so the answer has no newErrors at all. The second finds
  // the same errors again, which gives an empty list.
  expect([await found(board), await found(board)]).toEqual([undefined, []])
  const short = '(segment (start 110 59.2) (end 110 62) (width 0.25) (layer "F.Cu") (net 2))'
  // Without a g flag only the first segment is matched, so the short is added once. A new error
  // comes as its type and the sorted descriptions of its items, joined by " | ", hence the pattern
  // below.
  const added = await found(board.replace(/\(segment /, `${short} (segment `))
  expect(added).toContainEqual(expect.stringMatching(/^shorting_items \| /))
})

test('rules that can’t be read are no rules that were kept, and a damaged schematic is named', async ({
  app: { client },
}) => {
  const { id: projectId } = await client.createProject('Lamp')
  // The merge marker in front of {} keeps the project file from being read as JSON, while the file
  // itself is there.
  const files = { 'board.kicad_pcb': pcb, 'board.kicad_sch': schematic, 'board.kicad_pro': '<<<<<<< HEAD\n{}' }
  for (const [path, text = ''] of Object.entries(files)) await client.writeFile(projectId, path, text)
  for (const tool of ['verify_drc', 'verify_erc']) {
    const { note } = pcbToolJson(await runTool(client, tool, { projectId }, 'unfinished'))
    expect(note).toMatch(/^board\.kicad_pro is damaged/)
  }
  const refusal = async (tool: string) => {
    const ended = runTool(client, tool, { projectId }, 'unfinished')
    const { text } = (await ended.catch(({ message }: Error) => ({ text: message }))) as { text: string } // as a job
    return text
  }
  // Routing refuses the very project file that both checks only mention in their notes.
  expect(await refusal('route_run')).toMatch(/^board\.kicad_pro can't be read/)
  // The bracket is never closed. The board check reads the schematic too, since schematicParity is
  // true by default, and so it fails on it.
  await client.writeFile(projectId, 'board.kicad_sch', '(kicad_sch')
  expect(await refusal('verify_drc')).toBe("board.kicad_sch can't be read: Incomplete KiCad file.")
})

test('who reads what a check has found hears that the board has no rules of its own', async ({ app: { client } }) => {
  const { id: projectId } = await client.createProject('Lamp')
  // Gives the note of the answer, after making sure that the report has none. The project has no
  // schematic, so nothing is said about a comparison left out either.
  const noteOn = async (board: string) => {
    await client.writeFile(projectId, 'board.kicad_pcb', board)
    const { note, path } = pcbToolJson(await runTool(client, 'verify_drc', { projectId }, 'unfinished'))
    // There it would say that something is still to be checked.
    expect(JSON.parse(await client.readFile(projectId, path as string))).not.toHaveProperty('note')
    return note
  }
  expect(await noteOn(String(pcb))).toMatch(/^board\.kicad_pro is missing: the usual rules were taken/)
  // The project file is still missing here, but "(net_class " in the board's text is enough to
  // count as rules of its own.
  const ofKicad5 = '(net_class Default "" (clearance 0.1) (trace_width 0.1))'
  expect(await noteOn(String(pcb).replace(/\(segment /, `${ofKicad5} (segment `))).toBeUndefined()
  // Even an empty object will do: it is the presence of the file that counts, not what it sets.
  await client.writeFile(projectId, 'board.kicad_pro', '{}')
  expect(await noteOn(String(pcb))).toBeUndefined()
})

test('a cancelled job writes nothing', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, 'board.kicad_pcb', pcb as string)
  await client.writeFile(id, 'board.kicad_sch', schematic as string)
  const project = core.projects.get(id)
  const before = await project.files()
  // Aborted before the start, each tool has to reject, and the list of files must be the same
  // afterwards. A report or a model written too early would show up in it.
  for (const tool of [verifyDrc, verifyErc, renderGlb]) {
    const at = { ...core, project, board: new Board(project), signal: AbortSignal.abort(), progress: () => {} }
    await expect(tool.run(tool.args.parse({}), at)).rejects.toThrow('aborted')
  }
  expect(await project.files()).toEqual(before)
})
