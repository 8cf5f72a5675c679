import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { sha256 } from '@orvenix/common/node/sha256'
import { record } from '@orvenix/common/record'
import { EnclosureToolResult } from '@orvenix/model/board-case'
import { StepPreview } from '@orvenix/model/mechanical'
import { expect, vi } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { inspectEnclosureSourceRevision } from '../../../../desktop/data/inspections/board-revisions.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'

const PCB = 'board.kicad_pcb'

/** 50 × 30 mm with one hole for a screw. */
const board = (holeX: number) => `(kicad_pcb (version 20241229) (general (thickness 1.6))
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
  (gr_rect (start 10 10) (end 60 40) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
  (footprint "MountingHole:MountingHole_3.2mm_M3" (layer "F.Cu") (at ${holeX} 15)
    (property "Reference" "H1" (at 0 0) (layer "F.SilkS"))
    (pad "" np_thru_hole circle (at 0 0) (size 3.2 3.2) (drill 3.2) (layers "*.Cu" "*.Mask"))))`

test('a project gets a case, and hears when its board no longer fits', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  const ask = async (action: string, more = {}) => {
    const reply = record(await client.callTool('cad_enclosure', { projectId: id, action, ...more }))
    return EnclosureToolResult.parse(reply?.['json'])
  }
  expect(await ask('status')).toEqual({ exists: false })

  await client.writeFile(id, PCB, board(15))
  expect(await ask('status')).toMatchObject({ exists: false, board: { pcbRevision: sha256(board(15)), holes: 1 } })
  const made = await ask('generate', { clearanceMm: 2 })
  expect(made).toMatchObject({
    exists: true,
    params: { floorMm: 2, standoffMm: 3, clearanceMm: 2 },
    outerMm: { width: 58, depth: 38 },
    alignment: { ok: true, stale: false },
  })
  expect(await inspectEnclosureSourceRevision(client, id)).toBe('unchanged')
  const files = (await client.getProject(id)).files.map(({ path }) => path)
  expect(files).toEqual(expect.arrayContaining([made.stl, made.lidStl, made.step, made.preview]))

  await client.writeFile(id, PCB, board(17))
  expect((await ask('check')).alignment).toEqual({
    ok: false,
    stale: true,
    issues: [{ message: 'H1 lies 2 mm beside its screw post.' }],
  })

  // A draft has a case of its own, which leaves that of the project alone.
  await client.writeFile(id, `placement/draft.kicad_pcb`, board(17))
  const draft = { boardPath: 'placement/draft.kicad_pcb', name: 'placement-case', applyToCad: false }
  expect(await ask('status', draft)).toMatchObject({ exists: false })
  expect(await ask('generate', draft)).toMatchObject({ stl: 'placement/enclosure/placement-case.stl' })
  expect((await ask('status')).alignment?.ok).toBe(false)
  expect(await client.callTool('cad_enclosure', { projectId: id, action: 'generate', clearanceMm: 25 })).toEqual({
    isError: true,
    text: 'Clearance must be between 0 and 20 mm.',
  })
})

test('a STEP file shows its shape, and another file says why it has none', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  await client.writeFile(id, PCB, board(15))
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  const preview = (sourcePath: string) =>
    runTool(client, 'cad_fit', { projectId: id, action: 'model_preview', sourcePath }, 'unfinished')

  const { mesh } = StepPreview.parse(record(await preview('exports/enclosure.step'))?.['json'])
  const stl = Buffer.from(mesh, 'base64')
  expect(stl.length).toBe(84 + 50 * stl.readUInt32LE(80))
  await expect(preview('exports/enclosure.stl')).rejects.toThrow('This is no STEP file, or it is damaged.')
})

test('a project is shown by the CAD bridge, if there is one', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  const ask = (name: string) => client.callTool(name, { projectId: id })
  expect(await ask('cad_view')).toMatchObject({
    isError: true,
    text: expect.stringContaining('No CAD bridge') as string,
  })
  expect(await ask('cad_kernels')).toMatchObject({
    result: { json: { kernels: [{ id: 'freecad', available: false }] } },
  })

  const bridge = createServer((request, answer) => {
    if (request.headers.authorization !== 'Bearer secret') answer.statusCode = 401
    const session = { id: 's 1', state: 'running', path: '/projects/lamp.FCStd' }
    const health = { ok: true, serverCommand: ['freecad'], staticDir: '/web' }
    answer.end(JSON.stringify(request.url === '/health' ? health : session))
  }).listen(0, '127.0.0.1')
  await once(bridge, 'listening')
  const url = `http://127.0.0.1:${(bridge.address() as AddressInfo).port}`
  vi.stubEnv('ORVENIX_QEL_CAD_BRIDGE_URL', url)
  vi.stubEnv('ORVENIX_QEL_CAD_BRIDGE_TOKEN', 'secret')
  try {
    expect(await ask('cad_view')).toMatchObject({ json: { session: 's 1', uiUrl: `${url}/?session=s%201` } })
    expect(await ask('cad_kernels')).toMatchObject({ result: { json: { kernels: [{ available: true }] } } })
  } finally {
    vi.unstubAllEnvs()
    bridge.close()
  }
})
