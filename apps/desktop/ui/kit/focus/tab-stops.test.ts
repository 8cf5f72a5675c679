/*
 * Checks the two pure functions for tab stops on plain objects and numbers, without a page.
 */
import { expect, test } from 'vitest'
import { tabDestination, tabStopIndices, type TabStopItem } from './tab-stops.ts'

const button: TabStopItem = { disabled: false, tabIndex: 0, visible: true, radioGroup: '', checked: false }
const radio = { ...button, radioGroup: 'connector' }

// Disabled items drop out before a group picks its stop, so a disabled choice leaves the stop to
// the first radio still enabled, at 1. Groups are told apart by name, not by position.
test.each<[string, TabStopItem[], number[]]>([
  [
    'hidden, disabled and skipped elements',
    [button, { ...button, visible: false }, { ...button, disabled: true }, { ...button, tabIndex: -1 }, button],
    [0, 4],
  ],
  ['a group without a choice', [button, radio, radio], [0, 1]],
  ['a group with a choice', [radio, { ...radio, checked: true }, button], [1, 2]],
  ['a choice that is disabled', [{ ...radio, checked: true, disabled: true }, radio, radio], [1]],
  ['two groups', [radio, { ...radio, radioGroup: 'side' }, radio], [0, 1]],
])('Tab stops: %s', (_case, items, stops) => expect(tabStopIndices(items)).toEqual(stops))

// Arrows wrap: from 3 of 4, (3 + 1) % 4 is 0.
test.each<[string, number, number, number | undefined]>([
  ['End', 0, 4, 3],
  ['ArrowRight', 3, 4, 0],
  ['ArrowLeft', 0, 4, 3],
  ['Home', 2, 4, 0],
  ['Home', 0, 0, undefined],
  ['ArrowDown', 1, 4, undefined],
])('%s at tab %i of %i leads to %s', (key, index, count, target) => {
  expect(tabDestination(key, index, count)).toBe(target)
})
