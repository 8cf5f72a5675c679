import { execFileSync } from 'node:child_process'
import { readdir, readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { test } from '../../../../tests/served-routes.ts'
import { runTool } from '../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../desktop/data/inspections/tool-reply.ts'

const lamp = await readFile(new URL('../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')

test('a board on a read-only drive can be looked at, and nothing else is said to be saved', async ({
  app: { client },
  skip,
}) => {
  const { id: projectId, path: folder } = await client.createProject('Lamp')
  await client.writeFile(projectId, 'board.kicad_pcb', lamp)
  const render = async (tool: string) => pcbToolJson(await runTool(client, tool, { projectId }, 'unfinished'))
  const files = async () => (await client.getProject(projectId)).files.map(({ path }) => path)
  const mount = (...args: string[]) => execFileSync('mount', [...args, folder], { stdio: 'ignore' })
  try {
    mount('--bind', folder)
  } catch {
    skip('the tests may not mount a drive')
  }
  try {
    mount('-o', 'remount,ro,bind')
    await render('render_pcb_svg')
    expect(await client.readFile(projectId, 'renders/pcb.svg')).toContain('<svg')
    expect(await files()).toContain('renders/pcb.svg')
    await expect(render('render_board')).rejects.toThrow('Copy the project to a folder in which you may save')
    expect(await readdir(folder)).not.toContain('renders')
  } finally {
    execFileSync('umount', ['--lazy', folder])
  }
  await render('render_pcb_svg')
  expect(await readdir(`${folder}/renders`)).toContain('pcb.svg')
  expect((await files()).filter((path) => path === 'renders/pcb.svg')).toHaveLength(1)
})
