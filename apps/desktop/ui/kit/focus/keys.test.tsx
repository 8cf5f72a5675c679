/*
 * Puts one element at a time into the page and compares what `isEditable` and `takesText` say of
 * it.
 */
import { expect, test } from 'vitest'
import { isEditable, takesText } from './keys.ts'

test.each<[string, boolean, boolean]>([
  ['<input>', true, true],
  ['<div contenteditable="true"></div>', true, true],
  ['<button></button>', true, false], // Space presses it
  ['<summary></summary>', true, false],
  ['<a href="#"></a>', true, false],
  ['<p></p>', false, false],
])('%s keeps keys to itself: %s, and letters: %s', (html, keys, letters) => {
  // Appended last, so `lastElementChild` is this row's element; it is removed again below.
  document.body.insertAdjacentHTML('beforeend', html)
  const element = document.body.lastElementChild
  expect([isEditable(element), takesText(element)]).toEqual([keys, letters])
  element?.remove()
})
