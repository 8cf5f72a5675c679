/*
 * Checks which steps are open, and where somebody goes on who can't stay at a step. Both tables
 * start from the same progress, with two boards that are read and confirmed but no preview, and
 * each row changes only what its case is about.
 */
import { expect, test } from 'vitest'
import { correctedStep, enclosureSelectionKey, enclosureWorkflow } from './workflow.ts'

const paths = ['b', 'a']
/**
 * Confirmed as a, b, a while the paths are b, a: neither order nor duplicates may make it another
 * selection.
 */
const progress = {
  paths,
  readyPaths: paths,
  confirmedSelection: enclosureSelectionKey(['a', 'b', 'a']),
  hasPreview: false,
}

// Only the fields that a row names are compared. The first row has a preview as well, to show that
// a waiting draft still locks it.
test.each<[string, Partial<Parameters<typeof enclosureWorkflow>[0]>, object]>([
  [
    'a draft waits',
    { recovering: true, hasPreview: true },
    { canContinue: false, caseHint: 'Resolve the saved draft first.', previewUnlocked: false },
  ],
  ['there are no boards', { paths: [] }, { canContinue: false, boardsHint: 'Choose at least one board to continue.' }],
  ['a board is being read', { readyPaths: ['a'] }, { canContinue: false, boardsHint: 'Reading the selected boards…' }],
  [
    'nobody has confirmed the boards',
    { confirmedSelection: null },
    {
      canContinue: true,
      caseUnlocked: false,
      caseHint: 'Confirm your boards to unlock case setup.',
      previewHint: 'Complete Boards and Case first.',
    },
  ],
  [
    'they are confirmed in another order',
    {},
    {
      caseUnlocked: true,
      caseHint: null,
      previewUnlocked: false,
      previewHint: 'Create a case preview to unlock this step.',
    },
  ],
  ['there is a preview', { hasPreview: true }, { previewUnlocked: true }],
])('what is open when %s', (_case, changes, state) => {
  expect(enclosureWorkflow({ ...progress, ...changes })).toMatchObject(state)
})

// The start is always "Review". Without a preview it falls back to "Start", but a changed or empty
// selection leads to "PCB" even when there is a preview.
test.each<[string, Partial<typeof progress>, string]>([
  ['the preview has gone', {}, 'Start'],
  ['there is a preview', { hasPreview: true }, 'Review'],
  ['other boards were chosen', { paths: ['a'], hasPreview: true }, 'PCB'],
  ['no board is left', { paths: [], confirmedSelection: '[]', hasPreview: true }, 'PCB'],
])('where somebody with a preview goes on when %s', (_case, changes, step) => {
  expect(correctedStep('Review', { ...progress, ...changes })).toBe(step)
})
