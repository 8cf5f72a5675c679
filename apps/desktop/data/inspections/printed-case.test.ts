/*
 * Follows one enclosure through successive edits, each judged against the board it was generated
 * from.
 */
import { expect } from 'vitest'
import { boardProject } from '../../../../tests/board-project.ts'
import { PLACEMENT_BOARD } from '../../../../tests/placement-board.ts'
import { test } from '../../../../tests/running-core.ts'
import { inspectPrintedCase } from './printed-case.ts'

test('a printed case is asked about by what of its board and its files has changed', async ({ core }) => {
  const { client, id } = await boardProject(core, { 'board.kicad_pcb': PLACEMENT_BOARD })
  const state = () => inspectPrintedCase(client, id)
  expect(await state()).toBe('untracked')
  await client.callTool('cad_enclosure', { projectId: id, action: 'generate' })
  expect(await state()).toBe('unchanged')
  // The file differs, but a resistor's value doesn't touch the case, so a plain "changed" becomes
  // "fits".
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD.replace('10k', '22k'))
  expect(await state()).toBe('fits')
  await client.writeFile(id, 'board.kicad_pcb', PLACEMENT_BOARD.replace('(thickness 1.6)', '(thickness 3.2)'))
  expect(await state()).toBe('changed')
  // The board still has its altered thickness. Foreign files are reported first, since `outerMm`
  // is tested before `stale`.
  await client.writeFile(id, 'exports/enclosure.stl', 'solid of somebody else')
  expect(await state()).toBe('artifact-changed')
})
