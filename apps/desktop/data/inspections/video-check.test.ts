import { expect } from 'vitest'
import {
  assemblyOf,
  boardProject,
  digest,
  type Files,
  generatedAt,
  modelReceipt,
  PCB,
} from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import { inspectVideoInputRevision, type VideoInputState } from './video-check.ts'

const video = 'exports/product-video.mp4'
const model = 'renders/board.glb'
const part = 'models/case.stl'
const revision = (...inputs: [path: string, content: string][]) => ({
  contract: 'tallvine.video-input-revision.v1',
  inputs: inputs.map(([path, content]) => ({ path, sha256: digest(content) })),
  outputs: [{ path: video, sha256: digest('film') }],
})
const saved = {
  'board.kicad_pcb': PCB,
  [model]: 'glTF',
  [`${model}.revision.json`]: modelReceipt(PCB, 'glTF'),
  [part]: 'solid',
  [video]: 'film',
  'exports/product-video.json': { generatedAt, revision: revision([part, 'solid'], [model, 'glTF']) },
}
const dependencies = {
  [`${model}.revision.json`]: {
    ...modelReceipt(PCB, 'glTF'),
    dependencySnapshot: { revision: digest('[]'), files: [{ path: 'lens.wrl', sha256: null }], unresolved: [] },
  },
}

test.for<[string, Files, VideoInputState]>([
  ['as it was made', {}, 'inputs-unchanged'],
  ['whose board model has the same dependencies', dependencies, 'inputs-unchanged'],
  ['whose board model has other dependencies', { ...dependencies, 'lens.wrl': 'solid' }, 'board-source-changed'],
  ['without a manifest', { 'exports/product-video.json': null }, 'untracked'],
  ['that has gone', { [video]: null }, 'missing-artifact'],
  ['that was written again', { [video]: 'film 2' }, 'artifact-changed'],
  ['with one model gone and one changed', { [part]: 'solid 2', [model]: null }, 'missing-input'],
  ['with a model that has changed', { [part]: 'solid 2' }, 'inputs-changed'],
  ['of an older PCB', { 'board.kicad_pcb': `${PCB}\n` }, 'board-source-changed'],
  ['of a model without a receipt', { [`${model}.revision.json`]: null }, 'board-source-unverified'],
])('a product video %s', async ([, changes, state], { core }) => {
  const { client, id } = await boardProject(core, { ...saved, ...changes })
  expect(await inspectVideoInputRevision(client, id, video)).toBe(state)
  expect(await inspectVideoInputRevision(client, id, 'exports/product-video.gif')).toBe('untracked')
})

test("a member's video needs receipts of the same board", async ({ core }) => {
  const manifest = assemblyOf('sensor')
  const { client, id, write } = await boardProject(core, { 'tallvine.assembly.json': manifest })
  const boardSource = { projectId: id, sourceId: 'sensor', manifestSha256: digest(JSON.stringify(manifest)) }
  const member = {
    'sensor/board.kicad_pcb': PCB,
    [`sensor/${model}`]: 'glTF',
    [`sensor/${model}.revision.json`]: { ...modelReceipt(PCB, 'glTF'), boardSource },
    [`sensor/${video}`]: 'film',
    'sensor/exports/product-video.json': { boardSource, revision: revision([model, 'glTF']) },
  }
  const inspect = async (changes: Files) => {
    await write({ ...member, ...changes })
    return inspectVideoInputRevision(client, id, `sensor/${video}`)
  }
  expect(await inspect({})).toBe('inputs-unchanged')
  expect(await inspectVideoInputRevision(client, id, video)).toBe('board-source-unverified')
  expect(await inspect({ [`sensor/${model}.revision.json`]: modelReceipt(PCB, 'glTF') })).toBe(
    'board-source-unverified',
  )
  const withCase = { boardSource, revision: revision([model, 'glTF'], [part, 'solid']) }
  expect(await inspect({ 'sensor/exports/product-video.json': withCase })).toBe('board-source-unverified')
})
