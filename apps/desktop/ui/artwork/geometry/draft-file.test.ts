/*
 * Checks that a draft survives being written and read again, and that altered drafts are refused.
 * The first test goes the whole way: the image is encoded by a task, `draftFile` joins it with the
 * settings, and a second task reads the file back. The refusals go straight to `parseArtDraft`.
 */
import { expect, test } from 'vitest'
import { draftFile, parseArtDraft, runDraftTask } from './draft-file.ts'

const options = { widthMm: 80, heightMm: 50, color: 'green', outline: 'rectangle' } as const
/**
 * Accepted as it stands, so each refusal below is due to the one thing it changes.
 */
const draft = { version: 1, source: null, sourceName: null, options }

test('a draft is read as it was written, with its image', async () => {
  // The quotes in the name would break the file's JSON if they weren't escaped.
  const settings = { version: 1, sourceName: 'sketches/"cat".png', options, view: { zoom: 2, placing: false } } as const
  // These four bytes give base64 with a `+` and with padding.
  const source = new Blob([new Uint8Array([0, 255, 128, 7])])
  const file = draftFile(settings, await runDraftTask({ encode: source }))
  expect(JSON.parse(await file.text())).toEqual({ ...settings, source: 'AP+ABw==' })
  const { source: image, ...others } = await runDraftTask({ read: file })
  expect(others).toEqual(settings)
  expect(new Uint8Array(await image!.arrayBuffer())).toEqual(new Uint8Array([0, 255, 128, 7]))
  // Without an image, `source` is written as a bare `null`.
  expect(await runDraftTask({ read: draftFile(settings, null) })).toEqual({ ...settings, source: null })
})

// `JSON.stringify` drops undefined values, so those fields are missing from the text. Colour and
// size are refused by `resolveArtOptions` with messages of its own, after the checks that answer
// "Unsupported".
test.each([
  ['another version', { ...draft, version: 2 }, 'Unsupported Board Art draft.'],
  ['no name', { ...draft, sourceName: undefined }, 'Unsupported Board Art draft.'],
  ['no settings', { ...draft, options: undefined }, 'Unsupported Board Art draft.'],
  ['a colour that nobody can draw', { ...draft, options: { ...options, color: 'pink' } }, /color/],
  ['a layer that isn’t one', { ...draft, options: { ...options, layers: ['silk', '" onload="'] } }, 'Unsupported'],
  ['a threshold that is no number', { ...draft, options: { ...options, threshold: 'high' } }, 'Unsupported'],
  ['a board without a size', { ...draft, options: { ...options, widthMm: 0 } }, 'widthMm must be a positive number'],
  ['a view beyond its limits', { ...draft, view: { zoom: 9, placing: true } }, 'Unsupported Board Art draft.'],
  ['a lock that is no choice', { ...draft, lockProportions: 'yes' }, 'Invalid Board Art proportion lock.'],
])('a draft with %s is refused', (_case, value, message) => {
  expect(() => parseArtDraft(JSON.stringify(value))).toThrow(message)
})
