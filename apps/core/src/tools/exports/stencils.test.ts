import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { StencilFiles } from '@orvenix/model/outputs'
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'
import { inspectOutputRevision } from '../../../../desktop/data/inspections/output-revisions.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'

const sample = await readFile(new URL('../../../samples/projects/USB timer/board.kicad_pcb', import.meta.url), 'utf8')

test('stencils have an opening for each pad with paste, and say where they lie', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, 'board.kicad_pcb', sample)
  const { folder } = core.projects.get(id)
  const call = async (tool: string, args = {}) =>
    StencilFiles.parse(pcbToolJson(await toolAnswer(client, tool, { projectId: id, ...args })))

  const printed = await call('export_stencil', { thicknessMm: 0.2 })
  expect(printed.path).toBe(join(folder, 'exports/stencil-top.stl'))
  expect(printed.files).toEqual(['exports/stencil-top.stl', 'exports/stencil-top.svg'])
  const pads = sample.split('(layers "F.Cu" "F.Mask" "F.Paste")').length - 1
  expect(printed.apertureCount).toBe(pads)
  const plate = Buffer.from(await (await client.readFileBlob(id, 'exports/stencil-top.stl')).arrayBuffer())
  const triangles = Array.from({ length: plate.readUInt32LE(80) }, (_, index) =>
    [0, 12, 24].map((at) => [0, 4, 8].map((axis) => plate.readFloatLE(84 + index * 50 + 12 + at + axis))),
  )
  // The signed volume is only right for a closed plate whose triangles look outwards.
  const volume = triangles.reduce((sum, [a, b, c]) => sum + volumeOf(a, b, c), 0)
  const [width, height] = [0, 1].map((axis) => Math.max(...triangles.flat().map((corner) => corner[axis] ?? 0)))
  expect(Math.max(...triangles.flat().map((corner) => corner[2] ?? 0))).toBeCloseTo(0.2)
  expect(volume).toBeLessThan((width ?? 0) * (height ?? 0) * 0.2)
  expect(volume).toBeGreaterThan((width ?? 0) * (height ?? 0) * 0.2 * 0.9)

  const cut = await call('export_laser_stencil', { preset: 'kapton', passes: 3 })
  expect(cut.apertureCount).toBe(pads)
  const job = await client.readFile(id, 'exports/laser-stencil-top.lbrn2')
  expect(job.match(/<(speed|numPasses) Value="\d+"/g)?.slice(0, 2)).toEqual([
    '<speed Value="1600"',
    '<numPasses Value="3"',
  ])
  const target = { path: 'exports/laser-stencil-top.dxf', board: { projectId: id, directory: '.' } }
  expect((await inspectOutputRevision(client, target)).state).toBe('inputs-unchanged')

  const refused = await toolAnswer(client, 'export_laser_stencil', { projectId: id, speedMmPerS: 0 })
  expect(refused).toMatchObject({ isError: true, text: 'The speed has to be at least 0.1, not 0.' })
})

const volumeOf = (a: number[] = [], b: number[] = [], c: number[] = []) => {
  const [ax = 0, ay = 0, az = 0] = a
  const [bx = 0, by = 0, bz = 0] = b
  const [cx = 0, cy = 0, cz = 0] = c
  return (ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx)) / 6
}
