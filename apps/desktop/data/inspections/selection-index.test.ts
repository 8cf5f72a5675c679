/*
 * Checks which parts the selection index offers for a board, and on which of its outputs. The
 * first test lets a core service with sample projects render real drawings and a model, then
 * compares the index with the files saved. The second one writes small boards and receipts by
 * hand, so that it can set the revision of each output and change files during the reading.
 */
import { expect, vi } from 'vitest'
import {
  boardProject,
  digest,
  drawingReceipt,
  modelReceipt,
  saveAfterEachLook,
} from '../../../../tests/board-project.ts'
import { startCore } from '../../../../tests/core-process.ts'
import { test } from '../../../../tests/running-core.ts'
import { CoreClient } from '../connection/client.ts'
import { readDesignParts } from './design-parts.ts'
import { inspectSelectionIndex } from './selection-index.ts'
import { runTool } from '../connection/run-tool.ts'

/** Node has no such workers: this one reads large boards where it is called. */
class HereWorker extends EventTarget {
  /**
   * The request brings its own port, and the answer goes back through that instead of an event of
   * the worker.
   */
  postMessage({ request, reply }: { request: Parameters<typeof readDesignParts>[0]; reply: MessagePort }) {
    void readDesignParts(request).then((answer) => reply.postMessage({ answer }))
  }
}

test('finds the parts of a board on the drawings and in the model that were made from it', async () => {
  // Needed before a design of more than 300 000 bytes is read, for which the index creates a
  // `Worker`.
  vi.stubGlobal('Worker', HereWorker)
  const core = await startCore({ samples: true })
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const projects = await client.listProjects()
  const idOf = (name: string) => projects.find((project) => project.name === name)!.id

  const timer = idOf('USB timer')
  for (const tool of ['render_pcb_svg', 'render_schematic_svg', 'render_glb']) {
    await runTool(client, tool, { projectId: timer }, 'The tool has not ended.')
  }
  const index = await inspectSelectionIndex(client, timer)
  expect(index.references).toEqual(expect.arrayContaining(['C1', 'D1', 'R2', 'U1']))
  expect(index.model?.references).toContain('U1')
  // The index takes its digests from the receipts. Comparing them with the files shows that the
  // parts belong to the drawings now saved.
  expect(index.pcb?.sha256).toBe(digest(await client.readFile(timer, 'renders/pcb.svg')))
  expect(index.sheets.map(({ name }) => name)).toEqual(['/', '/Power/'])
  for (const { path, sha256, parts } of index.sheets) {
    expect(sha256).toBe(digest(await client.readFile(timer, path)))
    expect(parts).not.toEqual([])
  }

  const station = idOf('Weather station')
  const { manifestSha256 } = await client.inspectBoardSources(station)
  const board = { sourceId: 'sensor', manifestSha256: manifestSha256! }
  await runTool(client, 'render_schematic_svg', { projectId: station, board }, 'The tool has not ended.')
  // Just the schematic has been drawn for this board, so its sheet is offered without a `pcb`
  // entry.
  expect(await inspectSelectionIndex(client, station, board)).toMatchObject({ pcb: null, sheets: [{ name: '/' }] })
  await expect(inspectSelectionIndex(client, station)).rejects.toThrow('Select a board source first.')
  const outdated = { ...board, manifestSha256: digest('') }
  await expect(inspectSelectionIndex(client, station, outdated)).rejects.toThrow(
    'Board source changed. Select it again.',
  )
  await core.stop()
})

const board = (ref: string) =>
  `(kicad_pcb (footprint "R" (at 0 0) (property "Reference" "${ref}") (fp_line (start 0 0) (end 1 1))))`

test('offers nothing on drawings of another revision, and fails when a file changes meanwhile', async ({ core }) => {
  const { client, id } = await boardProject(core, {
    'board.kicad_pcb': board('R1'),
    'renders/pcb.svg.revision.json': drawingReceipt(board('R0'), '<svg/>'),
    'renders/board.glb.revision.json': modelReceipt(board('R1'), 'model'),
  })
  // The drawing was made from R0 but the board has R1, so `pcb` is null. The model's source
  // matches, and its entry is offered although the test saves no model: sources are compared, and
  // the digest is the receipt's.
  expect(await inspectSelectionIndex(client, id)).toEqual({
    references: ['R1'],
    pcb: null,
    model: { references: ['R1'], sha256: digest('model') },
    sheets: [],
  })

  const busy = await boardProject(core, { 'board.kicad_pcb': board('R1') })
  // With a save after each look the files don't hold still, which ends in the message for a change
  // meanwhile.
  saveAfterEachLook(busy)
  await expect(inspectSelectionIndex(busy.client, busy.id)).rejects.toThrow(
    'Design changed while loading component selection. Try again.',
  )
})
