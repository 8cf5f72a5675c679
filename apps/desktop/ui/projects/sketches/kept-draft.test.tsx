/*
 * Tests how a sketch survives until it is saved, and what the scene loader lets in. A new
 * KeptDraft stands for a new opening of the pad: with a fresh Map it has only the device to draw
 * on, as after a reload, and with a shared Map it also has the memory of the page.
 */
import { convertToExcalidrawElements } from '@excalidraw/excalidraw'
import { expect, test } from 'vitest'
import { KeptDraft, type SketchMemory } from './kept-draft.ts'
import type { Scene } from './scene.ts'
import { sceneTools } from './scene-tools.ts'
import { sketchRecoveryKey } from './sketch-files.ts'

/**
 * Excalidraw would otherwise replace the ids, and the tests tell shapes apart by them.
 */
const shape = (id: string) =>
  convertToExcalidrawElements([{ type: 'ellipse', id, x: 0, y: 0 }], { regenerateIds: false })
const drawn = (...ids: string[]): Scene => ({ elements: ids.flatMap(shape), appState: {}, files: {} })
const shapes = (scene: Scene | null) => scene?.elements.filter(({ isDeleted }) => !isDeleted).map(({ id }) => id)

/** The sketch of an idea on this device, which any number of pages open one after another. */
function sketch() {
  // The random id gives each test a recovery key of its own. It sits in an object because a test
  // changes it while a draft is open, and currentKey reads it anew on each call.
  const place = { projectId: crypto.randomUUID() }
  const openPage = (memory: SketchMemory = new Map()) =>
    new KeptDraft({
      memory,
      loadTools: async () => sceneTools,
      currentKey: () => sketchRecoveryKey('http://core', place.projectId, null),
      onStatus() {},
    })
  return { place, openPage }
}

test('a drawing comes back in the next page, until it is saved', async () => {
  const { openPage } = sketch()
  const first = openPage()
  first.changed(drawn('lens'))
  await first.persist()

  const next = openPage()
  expect(await next.recover()).toBe(true)
  expect(shapes(next.scene)).toEqual(['lens'])
  expect(await next.complete()).toBe(true)
  // The canvas may still report a change after saving. Once completed, the draft neither keeps nor
  // persists anything, so the copy doesn't come back and the next page finds none.
  next.changed(drawn('late'))
  await next.persist()
  expect(await openPage().recover()).toBe(false)
})

test('a drawing goes along when saving has made a project for it, and another takes its place', async () => {
  const { openPage, place } = sketch()
  const { projectId: idea } = place
  const memory: SketchMemory = new Map()
  const draft = openPage(memory)
  draft.changed(drawn('lens'))
  await draft.persist()
  // From here the draft belongs elsewhere, though it still holds the old key. The next persist
  // moves the memory entry to the new key and ends the old copy once the new one is written.
  place.projectId = crypto.randomUUID()
  draft.replace(drawn('bulb'), null)
  await draft.persist()
  const again = openPage(memory)
  // Answers from the shared memory alone; the page opened after it has an empty Map and must
  // recover from the device.
  expect(again.recall()).toBe(true)
  expect(shapes(again.scene)).toEqual(['bulb'])
  const next = openPage()
  await next.recover()
  expect(shapes(next.scene)).toEqual(['bulb'])
  // Under its first key the drawing must be gone, or it would turn up in two places.
  place.projectId = idea
  expect(await openPage().recover()).toBe(false)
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
  // Only the ellipse and the picture that carries its data in its own URL are left. The iframe,
  // the embeddable and the picture on another host would each need a request.
  expect([shapes(scene), Object.keys(scene.files)]).toEqual([['lens'], ['data:image/png;base64,AA==']])
})
