import { fileURLToPath } from 'node:url'
import { KICAD_PROJECT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { expect } from 'vitest'
import { testWith } from '../../../../tests/served-routes.ts'
import { Board } from '../projects/boards.ts'
import { toolNamed } from '../tools/index.ts'
import { boardState } from './board-state.ts'
import { schematicFiles } from './saved-schematic.ts'

const test = testWith({ samples: fileURLToPath(new URL('../../samples', import.meta.url)) })

const OTHER_TEXTS = ['{', '{ "text_variables": { "REVISION": "B" },'] as const
const OTHER_RULE = ['"min_clearance": 0.15', '"min_clearance": 0.16'] as const
/** A longer one each time. */
const ANOTHER_NET = ['GND', 'GND_'] as const

test.for<[tool: string, path: string, edit: readonly [string, string], said: RegExp]>([
  ['render_pcb_svg', PCB_PATH, ANOTHER_NET, /earlier design: renders\//],
  ['render_schematic_svg', SCHEMATIC_PATH, ANOTHER_NET, /earlier design: renders\/schematic/],
  ['render_schematic_svg', KICAD_PROJECT_PATH, OTHER_TEXTS, /earlier design: renders\/schematic/],
  ['verify_drc', PCB_PATH, ANOTHER_NET, /board has changed since the last DRC/],
  ['verify_drc', KICAD_PROJECT_PATH, OTHER_RULE, /rules have changed since the last DRC/],
  ['verify_erc', SCHEMATIC_PATH, ANOTHER_NET, /schematic has changed since the last ERC/],
  ['export_gerbers', PCB_PATH, ANOTHER_NET, /earlier design: exports\/gerbers/],
])('%s tells of what it has read, not of what is saved meanwhile: %s', async ([name, path, edit, said], { app }) => {
  const { client, core } = app
  const { id = '' } = (await client.listProjects()).find((sample) => sample.name === 'USB timer') ?? {}
  const project = core.projects.get(id)
  const { signal } = new AbortController()
  const tool = toolNamed(core, name)
  const read = project.read.bind(project)
  project.read = async (wanted) => {
    const data = await read(wanted)
    if (wanted === path) await client.writeFile(id, path, data.toString().replaceAll(...edit))
    return data
  }
  await tool.run(tool.args.parse({}), { ...core, project, board: new Board(project), signal, progress() {} })
  project.read = read
  expect((await boardState(new Board(project), signal)).join('\n')).toMatch(said)
})

test('a schematic is the same for all who compare a board with it', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, SCHEMATIC_PATH, 'first')
  const { read, hashes } = await schematicFiles(new Board(core.projects.get(id)))
  const first = await read(SCHEMATIC_PATH)
  const known = [...hashes]
  await client.writeFile(id, SCHEMATIC_PATH, 'second')
  expect([await read(SCHEMATIC_PATH), [...hashes]]).toEqual([first, known])
})
