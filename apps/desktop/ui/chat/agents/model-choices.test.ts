/*
 * Tests modelChoices through short strings of label, detail and check mark, so that order, wording
 * and marking are compared together.
 */
import type { AgentInfo } from '@orvenix/model/agents'
import { expect, test } from 'vitest'
import { modelChoices } from './model-choices.ts'

const agent: AgentInfo = { id: 'claude', displayName: 'Claude', installed: true, installHint: '', models: [] }

/** What the menu shows, with the chosen entries marked. */
const shown = (given: Partial<Parameters<typeof modelChoices>[0]>) =>
  modelChoices({ agent, current: null, configured: '', pickerModels: [], ...given }).map(
    ({ label, detail, isChosen }) => [label, detail && `(${detail})`, isChosen && '✓'].filter(Boolean).join(' '),
  )

test('a model is listed once, and the configured one is the default', () => {
  const models = ['gpt-7', 'opus', 'haiku']
  const aliases = { opus: 'claude-opus-5-2' }
  // Five mentions make three rows: gpt-7 is configured and leads, opus is both picked and
  // reported, and haiku, without an alias, has no version to show.
  const given = { agent: { ...agent, models, modelAliases: aliases }, configured: 'gpt-7', pickerModels: ['opus'] }
  expect(shown({ ...given, current: 'gpt-7' })).toEqual([
    'GPT-7 (Default) ✓',
    'Opus 5.2',
    'Haiku (Version not reported by agent)',
  ])
})

// Null marks no row, an empty model marks the default row, and the unreported x1 gets a marked row
// of its own.
test('an agent that tells nothing is left to itself, and keeps a model that it no longer tells', () => {
  const untold = 'Agent setting (Model not reported; choose one below)'
  expect(shown({})).toEqual([untold])
  expect(shown({ current: '' })).toEqual([`${untold} ✓`])
  expect(shown({ current: 'x1' })).toEqual([untold, 'x1 ✓'])
  expect(modelChoices({ agent, current: null, configured: '', pickerModels: [] })[0]?.model).toBe('')
})
