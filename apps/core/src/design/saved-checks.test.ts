/*
 * Changes one saved file at a time after the checks and exports have run, and compares what the
 * order, the project status and the board list for agents say of it. `said` makes the edits, asks
 * all three, puts the old text back and returns the answers. So one run of the tools serves every
 * case, and no case sees the edit of another.
 */
import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { expect } from 'vitest'
import { testWith } from '../../../../tests/served-routes.ts'
import { projectBoards } from './project-boards.ts'
import { boardList } from '../tools/project/boards.ts'
import { runTool } from '../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../desktop/data/inspections/tool-reply.ts'

const test = testWith({ samples: fileURLToPath(new URL('../../samples', import.meta.url)) })
/** As KiCad 9 has saved it, with everything that it takes for granted. */
const savedByKicad = await readFile(new URL('../board/fixtures/usb-timer.kicad_pro', import.meta.url), 'utf8')

const PCB = 'board.kicad_pcb'
const PROJECT = 'board.kicad_pro'
/**
 * Object.assign replaces whole groups: passing `rules` with one entry drops the other rules of the
 * sample, while groups that aren't passed stay.
 */
const withDesign = (settings: object) => ({
  [PROJECT]: (text: string) => {
    const project = JSON.parse(text) as { board: { design_settings: object } }
    Object.assign(project.board.design_settings, settings)
    return JSON.stringify(project)
  },
})

type Edits = Record<string, (text: string) => string>
/**
 * Another digest for the same design, as a line break at the end means nothing to KiCad.
 */
const again = (text: string) => `${text}\n`

test('whoever is asked about a check says the same, whatever has changed since', async ({ app: { client, core } }) => {
  const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
  const run = async (tool: string) => pcbToolJson(await runTool(client, tool, { projectId: id }, 'unfinished'))
  for (const tool of ['verify_drc', 'verify_erc', 'export_gerbers', 'export_drill', 'export_zip']) await run(tool)
  const said = async (edits: Edits) => {
    const before = new Map<string, string>()
    for (const [path, edit] of Object.entries(edits)) {
      before.set(path, await client.readFile(id, path))
      await client.writeFile(id, path, edit(before.get(path)!))
    }
    const { checks, reasons } = await client.projectOrder(id)
    const [board] = (await client.getProjectStatus(id)).boards
    const project = core.projects.get(id)
    const listed = await boardList.forAgents!(
      { boards: await projectBoards(project, await core.projects.manifest(project)) },
      { args: {}, project },
    )
    // With the old text the digests match the receipts again, so the next case starts from passed
    // checks without running them anew. This has to wait until all three have answered.
    for (const [path, text] of before) await client.writeFile(id, path, text)
    // Comparing the reasons that are left over with an empty list makes a failure print those that
    // agents don't hear.
    expect(reasons.filter((reason) => !listed.includes(reason))).toEqual([])
    // The state from the project status is about the DRC alone. That is why a changed severity of
    // the ERC leaves it at source-unchanged while the ERC is stale.
    return [checks.drc, checks.erc, board?.checks.state, ...reasons]
  }
  const changed = (what: string, check: string) => `The ${what} changed since the last ${check}.`
  const zip = 'The fabrication ZIP exports/USB-timer-fabrication.zip is out of date.'
  // The awaits in this object run one after another, in the order written. Started together, the
  // cases would overwrite each other's files.
  expect({
    nothing: await said({}),
    'what KiCad takes for granted': await said({ [PROJECT]: () => savedByKicad }),
    'the PCB': await said({ [PCB]: again }),
    'a rule': await said(withDesign({ rules: { min_clearance: 0.16 } })),
    'a severity': await said(withDesign({ rule_severities: { clearance: 'ignore' } })),
    'an accepted finding': await said(withDesign({ drc_exclusions: ['clearance|1|2|a|b'] })),
    'a severity of the ERC': await said({
      // withDesign reaches only the board's design settings, and these lie beside them. Only the
      // first brace is replaced, so the group lands at the top level. JSON.parse keeps the last of
      // two equal keys, so the sample must have no `erc` of its own there.
      [PROJECT]: (text) => text.replace('{', '{ "erc": { "rule_severities": { "pin_not_driven": "ignore" } },'),
    }),
    'a sheet': await said({ 'power.kicad_sch': again }),
  }).toEqual({
    nothing: ['pass', 'pass', 'source-unchanged'],
    'what KiCad takes for granted': ['pass', 'pass', 'source-unchanged'],
    'the PCB': ['stale', 'pass', 'source-changed', changed('board has', 'DRC'), zip],
    'a rule': ['stale', 'pass', 'unverified', changed('design rules have', 'DRC')],
    'a severity': ['stale', 'pass', 'unverified', changed('design rules have', 'DRC')],
    'an accepted finding': ['stale', 'pass', 'unverified', changed('design rules have', 'DRC')],
    'a severity of the ERC': ['pass', 'stale', 'source-unchanged', changed('design rules have', 'ERC')],
    'a sheet': ['stale', 'stale', 'unverified', changed('schematic has', 'DRC'), changed('schematic has', 'ERC')],
  })
})
