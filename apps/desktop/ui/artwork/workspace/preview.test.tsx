/*
 * Checks that `createPreview` keeps drawing during a quick run of changes without drawing each of
 * them.
 */
import { expect, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { type ArtworkState, INITIAL_STATE } from './artwork-state.ts'
import { createPreview } from './preview.ts'

test('the preview follows what is dragged, though each drawing is outdated when it comes', async () => {
  const gray = { width: 40, height: 30, pixels: new Uint8Array(40 * 30) }
  const view = createStore<ArtworkState>(() => ({ ...INITIAL_STATE, gray }))
  const shown = new Set<ImageBitmap>()
  view.subscribe(({ picture }) => picture && shown.add(picture))
  const preview = createPreview({ view, set: (change) => view.setState(change) })
  for (const widthMm of [80, 81, 82, 83]) {
    view.setState({ widthMm })
    preview.update()
  }
  await expect.poll(() => view.getState().converting).toBe(false)
  // The loop leaves no time for an answer: width 80 is drawn at once, 81 to 83 only mark that
  // drawing as outdated, and its arrival starts one more, with 83.
  expect(shown.size).toBe(2)
  preview.close()
  // A transferred buffer would have length 0 here; the worker must have been given a copy.
  expect(gray.pixels).toHaveLength(40 * 30)
})
