/*
 * Compares what the worker finds with the result of calling `layoutChoices` directly on the same
 * 40 × 20 mm board, and checks how a search ends that is cancelled or can't find a layout.
 */
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { expect, test } from 'vitest'
import { defaultEnclosureDesign } from '../geometry/default-design.ts'
import { layoutChoices } from '../geometry/layout/layout-choices.ts'
import { LayoutComparison } from './layout-comparison.ts'

const features: EnclosureBoardInput['features'] = {
  pcbRevision: '1',
  thicknessMm: 1.6,
  outline: { minX: 0, minY: 0, maxX: 40, maxY: 20, widthMm: 40, heightMm: 20 },
  holes: [],
}
const design = defaultEnclosureDesign(features)
const boards = [{ placement: design.boards[0]!, features }]

test('a worker finds the layouts, and a new search cancels the one before', async () => {
  const comparison = new LayoutComparison()
  const first = comparison.compare(design, boards, 'ports')
  // Started before the first one is awaited, so it cancels a search that is still running.
  const second = comparison.compare(design, boards)
  await expect(first).rejects.toMatchObject({ name: 'AbortError', message: 'Layout comparison cancelled.' })
  const choices = await second
  // The goal of the cancelled search has no effect on this one: without a goal there is a choice
  // for each, in this order.
  expect(choices.map(({ goal }) => goal)).toEqual(['compact', 'assembly', 'ports'])
  expect(choices).toEqual(layoutChoices({ design, boards }))
})

test('the choice for one goal says why it has no layout', async () => {
  const error = 'Load every board before arranging the enclosure.'
  // A missing layout is an entry with an error; the promise itself doesn't fail.
  expect(await new LayoutComparison().compare(design, [], 'assembly')).toEqual([{ goal: 'assembly', error }])
})
