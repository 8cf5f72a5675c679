import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { ProjectManifest } from './projects.ts'

const manifest = { schema: 1, id: 'lamp', name: 'Lamp', createdAt: '', updatedAt: '', board: {} }
const receipt = {
  apiOrigin: 'https://api.example',
  projectId: '12345678-1234-4234-8234-123456789abc',
  boardId: 'main',
  revision: '12345678-1234-4234-8234-123456789abc',
}

test('an old manifest gains what it lacks, and nothing is chosen for the user', () => {
  expect(ProjectManifest.parse(manifest)).toEqual({
    ...manifest,
    board: { layers: 2 },
    agent: {},
    allowedDrcWarnings: [],
  })
})

test.each<[string, object, string[]]>([
  ['the longest idea', { ideaDraft: { requestedBuild: 'a'.repeat(12_000) } }, []],
  ['a longer one', { ideaDraft: { requestedBuild: 'a'.repeat(12_001) } }, ['ideaDraft.requestedBuild']],
  ['32 layers', { board: { layers: 32 } }, []],
  ['33 layers', { board: { layers: 33 } }, ['board.layers']],
  ['no clearance', { board: { rules: { clearanceMm: 0 } } }, []],
  ['no trace width', { board: { rules: { traceWidthMm: 0 } } }, ['board.rules.traceWidthMm']],
  ['a published board', { contributions: { main: receipt } }, []],
  [
    'a receipt with more than it may hold',
    { contributions: { main: { ...receipt, token: 'x' } } },
    ['contributions.main'],
  ],
  [
    'an upper-case digest',
    { importedBoard: { path: 'a.kicad_pcb', adoptedAt: '', pcbSha256: 'A'.repeat(64) } },
    ['importedBoard.pcbSha256'],
  ],
])('%s', (_case, change, refused) => {
  const places = issues(ProjectManifest, { ...manifest, ...change }).map((issue) => issue.split(':')[0])
  expect(places).toEqual(refused)
})
