/*
 * Checks which rows an assembly's boards give and in what order. One fixture holds a source used
 * once, one used twice, one blocked and one unresolved; `rows` adds the preview states and the
 * sources that need attention, which differ between the tests.
 */
import { ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import { assemblyReviewRows } from './assembly-review-rows.ts'

const HASH = 'a'.repeat(64)
const provenance = { path: 'board.kicad_pcb' }
const at = (id: string) => ({ id, name: id, location: 'project', directory: id })
/**
 * Gives the ids 'sensor-0', 'main-1' and 'main-2'. 'lost' and 'far' get no instance.
 */
const instances = ['sensor', 'main', 'main'].map((sourceId, index) => ({
  id: `${sourceId}-${index}`,
  sourceId,
  name: index === 0 ? 'sensor' : `Copy ${index}`,
}))
const declared = [at('sensor'), at('main'), at('lost'), { id: 'far', name: 'far', location: 'unresolved', provenance }]
const boards = ProjectBoardSources.parse({
  projectId: 'p',
  mode: 'assembly',
  manifestSha256: HASH,
  assembly: { contract: 'tallvine.assembly.v1', sources: declared, instances },
  sources: [
    { source: declared[0], status: 'available', previewPath: 'sensor/renders/pcb.svg', pcbSha256: HASH },
    { source: declared[1], status: 'available', previewPath: 'main/renders/pcb.svg', pcbSha256: HASH },
    { source: declared[2], status: 'blocked', reason: 'lost/board.kicad_pcb is no KiCad board.' },
    { source: declared[3], status: 'unresolved' },
  ],
  observedAt: '2026-01-01T00:00:00.000Z',
  editing: 'explicit-source-tools',
})

/**
 * Wraps each state as a finished check without an error; sources left out of `previews` count as
 * not asked.
 */
const rows = (previews: Record<string, PcbPreviewState>, attention: string[] = []) =>
  assemblyReviewRows(
    boards,
    new Map(Object.entries(previews).map(([id, data]) => [id, { data, isFetching: false, isError: false }])),
    new Set(attention),
  )

test('each board design is told with its places in the product, those that need a look first', () => {
  const found = rows({ sensor: 'matches-source', main: 'source-changed' })
  // The three rows with a warning keep the order of the sources, and 'sensor' moves from first to
  // last. The reason given for 'lost' takes precedence over the note on its use, while 'sensor'
  // reads “1 board” because its one instance has the same name.
  expect(found.map(({ sourceId, status, warning, note }) => [sourceId, status, warning, note])).toEqual([
    ['main', 'PCB changed since preview', true, 'Shared source · 2 boards'],
    ['lost', 'Source needs review', true, 'lost/board.kicad_pcb is no KiCad board.'],
    ['far', 'Source not imported', true, 'No board instance uses this source'],
    ['sensor', 'Preview matches saved PCB', false, '1 board'],
  ])
  // 'main' is used twice, and its first instance is the one selected. Sources that can't be read
  // have neither board nor selection.
  expect(
    found.map(({ board, selection, previewCurrent }) => [board?.sourceId, selection?.instanceId, previewCurrent]),
  ).toEqual([
    ['main', 'main-1', false],
    [undefined, undefined, false],
    [undefined, undefined, false],
    ['sensor', 'sensor-0', true],
  ])
})

test('a board whose saved check needs a look comes before sound ones', () => {
  // 'main' has no warning here, so its place comes from the attention set alone; without that, it
  // would stand last, after 'sensor'.
  const order = rows({ sensor: 'matches-source', main: 'matches-source' }, ['main']).map(({ sourceId }) => sourceId)
  expect(order).toEqual(['main', 'lost', 'far', 'sensor'])
})
