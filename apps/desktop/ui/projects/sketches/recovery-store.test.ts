/*
 * Gives parseSketchRecovery one value per case and expects an equal record or null, never an
 * error. The values range from whole drawings to a bare text, with the length tried on both sides
 * of its limit.
 */
import { expect, test } from 'vitest'
import { MAX_EDITABLE_SKETCH_BYTES, parseSketchRecovery, type SketchRecoveryRecord } from './recovery-store.ts'

const sceneWith = (elements: unknown, more = {}) =>
  JSON.stringify({ type: 'excalidraw', version: 2, elements, ...more })
/**
 * The bare length, from which sceneOf works out its filling. Ten "ä" take 20 bytes, so bytes -
 * empty - 20 letters "a" reach the wanted size exactly. The string has ten characters fewer than
 * bytes, so a check by characters would let the case of one byte more pass.
 */
const empty = sceneWith([], { name: '' }).length
/** In UTF-8, where "ä" takes two bytes. */
const sceneOf = (bytes: number) => sceneWith([], { name: 'ä'.repeat(10) + 'a'.repeat(bytes - empty - 20) })
const draft = (change = {}): SketchRecoveryRecord => ({ version: 1, scene: sceneWith([{}]), updatedAt: 5, ...change })
/**
 * The ending in capitals is deliberate: this import must be accepted, while 'lamp.png' is refused.
 */
const source = { blob: new Blob(['{}']), name: 'Lamp.EXCALIDRAW', lastModified: 1 }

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
])('%s is kept and found only when it can be drawn again', (_case, value, isValid) => {
  expect(parseSketchRecovery(value)).toEqual(isValid ? value : null)
})
