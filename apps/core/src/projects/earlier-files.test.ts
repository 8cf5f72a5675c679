import { expect } from 'vitest'
import { test } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'
import { keepEarlier } from './earlier-files.ts'

test('what a tool has replaced comes back as it was, and so does what has followed', async ({ app }) => {
  const { id } = await app.core.projects.create({ name: 'Timer' })
  const project = app.core.projects.get(id)
  const path = 'board.kicad_pcb'
  const board = async () => String(await project.read(path))
  await project.change((writer) => writer.write(path, 'version 0'))
  const kept: string[] = []
  for (let version = 1; version <= 22; version++) {
    await project.change(async (writer) => {
      kept.push(`${await keepEarlier(project, writer, 'moving', [path])}/${path}`)
      await writer.write(path, `version ${version}`)
    })
    advance(1) // folders are named after the time
  }
  const takeBack = async (earlier: string) =>
    (await app.ask(`/projects/${id}/adopt-board`, { method: 'POST', json: { path: earlier } })).status
  expect([await takeBack(kept[7]!), await board()]).toEqual([204, 'version 7'])
  const followed = (await project.files()).find((file) => file.path.includes('taking-back'))
  expect([await takeBack(followed!.path), await board()]).toEqual([204, 'version 22'])
  const folders = (await project.files()).filter((file) => file.path.startsWith('backups/'))
  expect(folders).toHaveLength(20)
})
