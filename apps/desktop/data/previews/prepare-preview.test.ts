import { readFile } from 'node:fs/promises'
import { expect, vi } from 'vitest'
import { rootBoard } from '../connection/board-ref.ts'
import { assemblyOf } from '../../../../tests/board-project.ts'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import type { PreviewKind } from '../connection/preview-cache.ts'
import type { LivePreviewModel } from './board-model.ts'
import { ARTIFACTS, preparePreview } from './prepare-preview.ts'
import { readPreviewInputs, sourcesOf } from './preview-inputs.ts'

const FIXTURES = new URL('../../../core/src/board/fixtures/', import.meta.url)
const pcb = await readFile(new URL('lamp.kicad_pcb', FIXTURES), 'utf8')
const schematic = '(kicad_sch (version 20250114) (uuid "5d7f0c1e-0000-4000-8000-000000000001"))'

/** A project with one board in the directory, and what prepares its previews; `tools` are those that this has run. */
async function lamp({ client }: TestApp, directory = '.') {
  const { id } = await client.createProject('Lamp')
  const prefix = directory === '.' ? '' : `${directory}/`
  await client.writeFile(id, `${prefix}board.kicad_pcb`, pcb)
  await client.writeFile(id, `${prefix}board.kicad_sch`, schematic)
  if (prefix) await client.writeFile(id, 'tallvine.assembly.json', JSON.stringify(assemblyOf(directory)))
  const { manifestSha256 } = await client.inspectBoardSources(id)
  const selection = manifestSha256 ? { sourceId: directory, manifestSha256 } : undefined
  const board = { projectId: id, directory, selection }
  const callTool = client.callTool.bind(client)
  const calls = vi.spyOn(client, 'callTool')
  const tools = () => calls.mock.calls.splice(0).map(([name]) => name)
  const inputs = async () => readPreviewInputs(client, board, (await client.getProject(id)).files)
  async function prepare<Kind extends PreviewKind>(kind: Kind, from = inputs(), isKept = false) {
    return preparePreview(kind, {
      client,
      board,
      sources: sourcesOf(kind, await from, board),
      signal: new AbortController().signal,
      isKept,
      isOnline: true,
      shownModel: () => undefined,
      showLocal: () => {},
      onOutputs: () => {},
    })
  }
  return { id, client, inputs, prepare, tools, callTool }
}

test.for(['.', 'sensor'])(
  'previews of the board in "%s" are made once for each state of it',
  async (directory, { app }) => {
    const { id, client, prepare, tools } = await lamp(app, directory)
    const all = async () => ({
      ...(await prepare('pcb')),
      sheets: (await prepare('schematic')).sheets.length,
      ...(await prepare('layers')),
      ...(await prepare('model')),
    })
    const first = await all()
    expect(first).toMatchObject({ svg: expect.stringContaining('kicad-pcb-mm-v1') as string, sheets: 1 })
    const inspects = directory === '.' ? [] : ['schematic_inspect']
    expect(tools()).toEqual([
      'render_pcb_svg',
      ...inspects,
      'render_schematic_svg',
      'render_board_layers',
      'render_glb',
    ])
    await all()
    expect(tools()).toEqual([])

    const prefix = directory === '.' ? '' : `${directory}/`
    await client.writeFile(id, `${prefix}board.kicad_pcb`, pcb.replace('(at ', '(at 1'))
    expect((await all()).layers.sourceSha256).not.toBe(first.layers.sourceSha256)
    expect(tools()).toEqual(['render_pcb_svg', 'render_board_layers', 'render_glb'])
  },
)

test('a board that is saved meanwhile is not drawn as the one before', async ({ app }) => {
  const { id, client, inputs, prepare, tools } = await lamp(app)
  const before = await inputs()
  await client.writeFile(id, 'board.kicad_pcb', `${pcb}\n`)
  await expect(prepare('pcb', Promise.resolve(before))).rejects.toThrow('Source changed')
  expect(tools()).toEqual([])
})

test('what the user has put into the trash stays there, and layers are drawn again', async ({ app }) => {
  const { id, client, prepare, tools } = await lamp(app)
  for (const kind of ['pcb', 'layers'] as const) {
    await prepare(kind)
    const { files } = await client.reviewOutputTrash(id, [ARTIFACTS[kind]])
    const chosen = files.map(({ path, token }) => ({ path, token: token ?? '' }))
    expect((await client.moveOutputsToTrash(id, chosen)).results).toMatchObject([{ ok: true }])
  }
  tools()
  await expect(prepare('pcb')).rejects.toThrow('PCB drawing is in Trash. Restore it from Outputs.')
  await prepare('layers')
  expect(tools()).toEqual(['render_board_layers'])
})

test('what the user keeps is shown as it was made, without running a tool', async ({ app }) => {
  const { id, client, inputs, prepare, tools } = await lamp(app)
  const before = { ...(await prepare('pcb')), ...(await prepare('model')) }
  await client.writeFile(id, 'board.kicad_pcb', pcb.replaceAll('(at 110', '(at 111'))
  tools()
  expect(await prepare('pcb', inputs(), true)).toEqual({ svg: before.svg })
  expect((await prepare('model', inputs(), true)).model.digest).toBe(before.model.digest)
  expect(tools()).toEqual([])
  expect(await prepare('pcb')).not.toEqual({ svg: before.svg })
})

test('a model shows with the parts found here, and again with all of them', async ({ app }) => {
  const { id, client, inputs, callTool } = await lamp(app)
  const sources = sourcesOf('model', await inputs(), rootBoard(id))
  const receiptPath = 'renders/board.glb.revision.json'
  // This core service finds all models at once.
  vi.spyOn(client, 'callTool').mockImplementation(async (name, args) => {
    const reply = await callTool(name, args)
    if (reply.jobId) await client.waitJob(reply.jobId)
    const receipt = JSON.parse(await client.readFile(id, receiptPath)) as object
    const isLocal = 'localModelsOnly' in (args as object)
    await client.writeFile(id, receiptPath, JSON.stringify({ ...receipt, ...(isLocal && { pendingModels: 2 }) }))
    return reply
  })
  const prepare = async (isOnline: boolean) => {
    const shown: LivePreviewModel[] = []
    const { model } = await preparePreview('model', {
      client,
      board: rootBoard(id),
      sources,
      signal: new AbortController().signal,
      isOnline,
      shownModel: () => shown[0],
      showLocal: (local) => shown.push(local),
      onOutputs: () => {},
    })
    return { model, shown }
  }
  expect(await prepare(false)).toMatchObject({ model: { pendingModels: 2 }, shown: [] })
  const { model, shown } = await prepare(true)
  expect([shown[0]?.pendingModels, model.pendingModels]).toEqual([2, 0])
  expect(model.blob).toBe(shown[0]?.blob) // a 3D view need not load the same bytes again
})
