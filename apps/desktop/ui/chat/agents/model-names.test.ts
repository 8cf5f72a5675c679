/*
 * Checks how model ids become display names, by running a table of ids and expected names through
 * one assertion.
 */
import { expect, test } from 'vitest'
import { modelDisplayName } from './model-names.ts'

test.each([
  ['claude-opus-5-2-20310704', 'Opus 5.2'],
  ['claude-sonnet-5-1', 'Sonnet 5.1'],
  ['claude-sonnet-5-20310704', 'Sonnet 5'],
  ['claude-opus-5-2[1m]', 'Opus 5.2 (1M)'],
  ['claude-5-sonnet', 'claude-5-sonnet'],
  ['opus', 'Opus'],
  ['opus[1m]', 'opus[1m]'],
  ['gpt-7', 'GPT-7'],
  ['gpt-7-mini', 'GPT-7-mini'],
  ['gpt-7-sol', 'GPT-7 Sol'],
  ['grok-9', 'Grok-9'],
  ['grok-fast-2', 'grok-fast-2'],
  ['opus-5.2', 'Opus 5.2'],
  ['sonnet-5-1', 'Sonnet 5-1'],
  ['x1', 'x1'],
  ['constructor', 'constructor'],
  ['best', 'Opus 5.2'],
])('%s is shown as %s', (id, name) => {
  // The alias map applies to every row: `best` resolves to `claude-opus-5-2` and then reads Opus
  // 5.2, while `constructor` is no own key of the map and stays unchanged.
  expect(modelDisplayName(id, { best: 'claude-opus-5-2' })).toBe(name)
})
