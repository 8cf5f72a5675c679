import { expect, test } from 'vitest'
import { createSketchRecoveryStore, MAX_EDITABLE_SKETCH_BYTES, type SketchRecoveryRecord } from './recovery-store.ts'

const sceneWith = (elements: unknown, more = {}) =>
  JSON.stringify({ type: 'excalidraw', version: 2, elements, ...more })
const empty = sceneWith([], { name: '' }).length
/** In UTF-8, where "ä" takes two bytes. */
const sceneOf = (bytes: number) => sceneWith([], { name: 'ä'.repeat(10) + 'a'.repeat(bytes - empty - 20) })
const draft = (change = {}): SketchRecoveryRecord => ({ version: 1, scene: sceneWith([{}]), updatedAt: 5, ...change })
const source = { blob: new Blob(['{}']), name: 'Lamp.EXCALIDRAW', lastModified: 1 }

function testStore() {
  const kept = new Map<string, unknown>()
  const store = createSketchRecoveryStore({
    read: async (key) => kept.get(key),
    write: async (key, value) => void kept.set(key, value),
    remove: async (key) => void kept.delete(key),
  })
  return { kept, store }
}

test.each<[string, unknown, boolean]>([
  ['a drawing', draft(), true],
  ['an empty drawing', draft({ scene: sceneWith([]) }), true],
  ['the longest drawing', draft({ scene: sceneOf(MAX_EDITABLE_SKETCH_BYTES) }), true],
  ['one byte more', draft({ scene: sceneOf(MAX_EDITABLE_SKETCH_BYTES + 1) }), false],
  ['too many elements', draft({ scene: sceneWith(Array(10_001).fill({})) }), false],
  ['an element that is a list', draft({ scene: sceneWith([[]]) }), false],
  ['an older kind of drawing', draft({ scene: sceneWith([], { version: 1 }) }), false],
  ['no time', draft({ updatedAt: NaN }), false],
  ['an imported drawing', draft({ source }), true],
  ['an import of another kind', draft({ source: { ...source, name: 'lamp.png' } }), false],
  ['no import where one is named', draft({ source: null }), false],
  ['a text', 'lamp', false],
])('%s is kept and found only when it can be drawn again', async (_case, value, isValid) => {
  const { kept, store } = testStore()
  const outcome = (action: Promise<unknown>) =>
    action.then(
      () => 'done',
      (error: Error) => error.message,
    )
  const writing = await outcome(store.write('lamp', value as SketchRecoveryRecord))
  kept.set('lamp', value)
  const reading = await outcome(store.read('lamp'))
  expect([writing, reading]).toEqual(
    isValid
      ? ['done', 'done']
      : ['This draft exceeds local recovery limits.', 'The local sketch draft could not be recovered.'],
  )
  expect(kept.get('lamp')).toBe(value)
})

test('what is done with one drawing happens in the order of the calls, also after a failure', async () => {
  const { kept, store } = testStore()
  const results = await Promise.allSettled([
    store.write('lamp', draft({ scene: '' })),
    store.write('lamp', draft()),
    store.read('lamp'),
    store.remove('lamp'),
  ])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled', 'fulfilled'])
  expect(results[2]).toMatchObject({ value: draft() })
  expect(kept.size).toBe(0)
})
