/*
 * Renders the findings in a real browser page with a store cut down to what the section reads, and
 * checks that equal findings can be passed one by one with the keys.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { createStore } from 'zustand/vanilla'
import type { PlacementFinding } from '../geometry/collisions/findings.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { INITIAL_STATE } from '../workspace/workspace-state.ts'
import { FindingsSection } from './findings-section.tsx'

test('findings in the same words are rows of their own, and keys lead past them', async () => {
  const cutout: PlacementFinding = { ids: [], kind: 'outline', text: 'A cutout no longer fits.' }
  const overlap: PlacementFinding = { ids: ['R1', 'R2'], kind: 'overlap', text: 'R1 courtyard overlaps R2' }
  // The same finding stands twice on purpose: keys made from the text would collide here.
  const analysis = { ...INITIAL_STATE.analysis, findings: [cutout, cutout, overlap] }
  const focusParts = vi.fn<PlacementController['focusParts']>()
  const workspace = { view: createStore(() => ({ ...INITIAL_STATE, analysis })), focusParts }
  await render(<FindingsSection workspace={workspace as unknown as PlacementController} />)
  await page.getByText(cutout.text).first().click()
  // The click leaves the focus on the first row, so two steps down pass the second cutout and
  // reach the overlap.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  // Only the last call counts, as the click may have caused one of its own.
  expect(focusParts.mock.lastCall).toEqual([overlap.ids])
})
