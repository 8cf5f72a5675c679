/*
 * Checks the order of model gaps and that only bare pads get the hint about having no separate
 * body.
 */
import type { PcbModelGap } from '@orvenix/model/pcb-display'
import { expect, test } from 'vitest'
import { gapHint, sortedGaps } from './model-gaps.ts'

test('pads without a body come after the parts that need one', () => {
  const gap = (footprint: string, reason: PcbModelGap['reason'] = 'unassigned') => ({
    ref: footprint,
    footprint,
    reason,
    models: [],
  })
  // Weights are 0, 1 and 2: the partial SolderJumper comes first, then the unassigned parts in
  // their given order, then bare pads. `My_TestPoint_Pad_1` isn't one, as the name must start the
  // footprint or follow a colon.
  const gaps = sortedGaps([
    gap('TestPoint:TestPoint_Pad_D1.0mm'),
    gap('Jumper:soldERjumper-2'),
    gap('My_TestPoint_Pad_1'),
    gap('SolderJumper', 'partial'),
    gap('R_0603'),
  ])
  expect(gaps.map(({ ref }) => ref)).toEqual([
    'SolderJumper',
    'My_TestPoint_Pad_1',
    'R_0603',
    'TestPoint:TestPoint_Pad_D1.0mm',
    'Jumper:soldERjumper-2',
  ])
  expect(gaps.map((each) => gapHint(each).startsWith('No separate body'))).toEqual([false, false, false, true, true])
})
