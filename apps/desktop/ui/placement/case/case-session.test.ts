/*
 * Runs case sessions against a running core, one after another in the same project, so that each
 * later session finds what the earlier one saved. The board text handed to each session stands for
 * the draft's board and is varied to see which changes make the saved case stale.
 */
import { expect, vi } from 'vitest'
import { boardProject } from '../../../../../tests/board-project.ts'
import { PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { test } from '../../../../../tests/running-core.ts'
import { createCaseSession } from './case-session.ts'

test('a case is made for the draft beside that of the board, and told as it is saved', async ({ core }) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const opened = async (board = PLACEMENT_BOARD) => {
    const session = createCaseSession({ core: client, projectId: id, exportBoard: async () => board })
    session.open()
    // open() doesn't return its run, so the test waits for the flag to fall.
    await vi.waitUntil(() => !session.store.getState().isRunning)
    return { ...session, state: session.store.getState }
  }
  const first = await opened()
  expect(first.state()).toMatchObject({ error: null, view: { exists: false, summary: 'No enclosure yet.' } })
  // The emptied clearance goes to the tool as 1 and comes back in the saved draft as '1'.
  first.edit({ clearanceMm: '', snapFit: true, ventPattern: 'grid' })
  await first.run('generate')
  const made = first.state().view!
  expect(made).toMatchObject({ exists: true, ok: true, stale: false, draft: { clearanceMm: '1', snapFit: true } })
  expect(made.sizeLabel).toMatch(/^[\d.]+ × [\d.]+ × [\d.]+ mm$/)
  expect(made.previewSvg).toContain('<svg')
  expect(made.files).toEqual(
    ['.json', '.stl', '-lid.stl', '.step', '.svg'].map((end) => `placement/enclosure/placement-case${end}`),
  )

  const moved = await opened(PLACEMENT_BOARD.replace('(at 110 110)', '(at 112 110)'))
  expect(moved.state()).toMatchObject({ draft: { snapFit: true, ventPattern: 'grid' }, view: { ok: true } })
  // Moving the outline's corner from 140 to 145 makes the case stale, unlike the move before.
  const grown = await opened(PLACEMENT_BOARD.replace('(end 140 130)', '(end 145 130)'))
  expect(grown.state().view).toMatchObject({ stale: true, ok: false })
  // A refused run sets only the error, so the earlier view stays.
  grown.edit({ clearanceMm: '25' })
  await grown.run('generate')
  expect(grown.state()).toMatchObject({ error: 'Clearance must be between 0 and 20 mm.', view: { exists: true } })
  const ofBoard = await client.callTool('cad_enclosure', { projectId: id, action: 'status' })
  expect(ofBoard).toMatchObject({ json: { exists: false } })
})
