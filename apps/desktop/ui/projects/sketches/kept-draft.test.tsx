import { convertToExcalidrawElements } from '@excalidraw/excalidraw'
import { expect, test, vi } from 'vitest'
import { createSketchMemory, KeptDraft } from './kept-draft.ts'
import { createSketchRecoveryStore } from './recovery-store.ts'
import type { Scene } from './scene.ts'
import { sceneTools } from './scene-tools.ts'

const shape = (id: string) =>
  convertToExcalidrawElements([{ type: 'ellipse', id, x: 0, y: 0 }], { regenerateIds: false })
const drawn = (...ids: string[]): Scene => ({ elements: ids.flatMap(shape), appState: {}, files: {} })
const shapes = (scene: Scene | null) => scene?.elements.filter(({ isDeleted }) => !isDeleted).map(({ id }) => id)

/** A device, on which any number of windows open the same sketch. */
function device() {
  const kept = new Map<string, unknown>()
  const store = createSketchRecoveryStore({
    read: async (key) => kept.get(key),
    write: async (key, value) => void kept.set(key, value),
    remove: async (key) => void kept.delete(key),
  })
  const openWindow = (memory = createSketchMemory()) =>
    new KeptDraft({
      memory,
      store,
      loadTools: async () => sceneTools,
      currentKey: () => 'lamp',
      onStatus() {},
      onMerged() {},
    })
  return { kept, openWindow }
}

test('a drawing comes back in the next window, until it is saved', async () => {
  const { openWindow, kept } = device()
  const first = openWindow()
  first.changed(drawn('lens'))
  await first.persist()

  const next = openWindow()
  expect(await next.recover()).toBe(true)
  expect(shapes(next.scene)).toEqual(['lens'])
  await next.complete()
  expect(kept.size).toBe(0)
  next.changed(drawn('late'))
  await next.persist()
  expect(kept.size).toBe(0)
})

test('two windows on one sketch keep what is drawn in both', async () => {
  let now = 1
  vi.spyOn(Date, 'now').mockImplementation(() => now++)
  const { openWindow } = device()
  const [left, right] = [openWindow(), openWindow()]
  left.changed(drawn('lens'))
  await left.persist()
  right.changed(drawn('bulb'))
  await right.persist()
  expect(shapes(right.scene)?.toSorted()).toEqual(['bulb', 'lens'])

  // What the left window draws while the right one saves isn't in the picture: it stays.
  left.changed(drawn('lens', 'switch'))
  await left.persist()
  await right.complete()
  const next = openWindow()
  await next.recover()
  expect(shapes(next.scene)?.toSorted()).toEqual(['bulb', 'lens', 'switch'])
})

test('a drawing that takes the place of another stays without it', async () => {
  const { openWindow } = device()
  const memory = createSketchMemory()
  const draft = openWindow(memory)
  draft.changed(drawn('lens'))
  await draft.persist()
  draft.replace(drawn('bulb'), null)
  await draft.persist()
  const again = openWindow(memory)
  expect(again.recall()).toBe(true)
  await again.persist()
  expect(shapes(again.scene)).toEqual(['bulb'])
})

test('a stroke without a rest is kept while it is drawn', async () => {
  vi.useFakeTimers()
  const { openWindow, kept } = device()
  const draft = openWindow()
  for (let moves = 0; moves < 20; moves++) {
    draft.changed(drawn(`stroke ${moves}`))
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(kept.size).toBe(1)
})

test('a sketch that somebody else has made calls on no other computer', async () => {
  const picture = (dataURL: string) => ({ id: dataURL, mimeType: 'image/png', created: 1, dataURL })
  const pictures = ['data:image/png;base64,AA==', 'https://elsewhere.example/a.png'].map(picture)
  const elements = [
    ...shape('lens'),
    ...['iframe', 'embeddable'].map((type) => ({ ...shape(type)[0], type, link: 'https://elsewhere.example/' })),
  ]
  const files = Object.fromEntries(pictures.map((file) => [file.id, file]))
  const sketch = { type: 'excalidraw', version: 2, source: '', elements, appState: {}, files }
  const scene = await sceneTools.loadScene(new Blob([JSON.stringify(sketch)], { type: 'application/json' }))
  expect([shapes(scene), Object.keys(scene.files)]).toEqual([['lens'], ['data:image/png;base64,AA==']])
})
