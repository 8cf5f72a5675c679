/*
 * Takes one board through the life of its checks and its 3D model: nothing saved, both made from
 * the saved PCB, the PCB changed, then both outputs overwritten. It runs once for a board at the
 * root and once for a member of an assembly. The steps share one project and build on each other,
 * so their order counts.
 */
import { readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { test } from '../../../../tests/served-routes.ts'
import { runTool } from '../../../desktop/data/connection/run-tool.ts'

const lamp = await readFile(new URL('../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')

const assembly = {
  contract: 'tallvine.assembly.v1',
  sources: [
    { id: 'lamp', name: 'Lamp', location: 'project', directory: 'lamp' },
    { id: 'base', name: 'Base', location: 'unresolved', provenance: { path: 'base.kicad_pcb' } },
  ],
  instances: [{ id: 'lamp-1', sourceId: 'lamp', name: 'Lamp' }],
}

test.for<[string, string, object | null]>([
  ['the only board', '', null],
  ['one of several boards', 'lamp/', assembly],
])(
  '%s: its checks and its model are those of the saved PCB, until that changes',
  async ([, folder, manifest], { app }) => {
    const { client } = app
    const { id } = await client.createProject('Lamp')
    // Looks at the first board of the status, so the expectations need the lamp to come before the
    // unresolved base.
    const look = async () => {
      const [board] = (await client.getProjectStatus(id)).boards
      return [board?.sourceState, board?.modelState, board?.checks.state]
    }
    expect(await look()).toEqual(['missing', 'no-model', 'no-report'])

    if (manifest) await client.writeFile(id, 'tallvine.assembly.json', JSON.stringify(manifest))
    await client.writeFile(id, `${folder}board.kicad_pcb`, lamp)
    const { manifestSha256 } = await client.inspectBoardSources(id)
    const board = manifestSha256 ? { sourceId: 'lamp', manifestSha256 } : undefined
    for (const tool of ['verify_drc', 'render_glb']) await runTool(client, tool, { projectId: id, board }, 'unfinished')
    expect(await look()).toEqual(['pcb', 'source-unchanged', 'source-unchanged'])

    // The added line break leaves the design as it was but changes the file's digest, which is
    // enough.
    await client.writeFile(id, `${folder}board.kicad_pcb`, `${lamp}\n`)
    expect(await look()).toEqual(['pcb', 'source-changed', 'source-changed'])
    await client.writeFile(id, `${folder}renders/board.glb`, 'glTF')
    await client.writeFile(id, `${folder}reports/drc.json`, '{')
    // The PCB is still the changed one, so this also shows that a replaced model outranks a
    // changed source.
    expect(await look()).toEqual(['pcb', 'artifact-changed', 'unverified'])
  },
)
