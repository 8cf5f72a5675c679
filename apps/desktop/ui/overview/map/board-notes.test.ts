/*
 * Checks the words that describe a board's state: previewCopy for a saved drawing, and boardNote
 * for the single note on a card. Both tables start from facts where all is well and change a few,
 * so the rows also fix which fact wins when several apply.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import type { OverviewImage } from '../../widgets/board-images.ts'
import { boardNote, type PreviewFacts, previewCopy, type SourceFacts } from './board-notes.ts'

const saved: PreviewFacts = { state: 'matches-source', checking: false, failed: false, exists: true }

// Each row is spread over the good facts. That is why the missing preview sets its state to
// undefined explicitly: left out, it would still match the source. The last row shows that a
// running check hides a failed one.
test.each<[Partial<PreviewFacts>, string]>([
  [{}, 'Preview matches saved PCB'],
  [{ state: 'source-changed' }, 'PCB changed since preview'],
  [{ state: 'artifact-changed' }, 'Preview changed · unverified'],
  [{ state: 'untracked' }, 'Saved preview · unverified'],
  [{ exists: false, state: undefined }, 'No saved preview'],
  [{ failed: true }, 'Preview check unavailable'],
  [{ checking: true, failed: true }, 'Checking preview…'],
])('a drawing with %j: %s', (facts, text) => expect(previewCopy({ ...saved, ...facts })).toBe(text))

const facts = (given: { model?: 'source-changed' | 'missing-receipt'; findings?: number } = {}): SourceFacts => ({
  previews: new Map([['a', saved]]),
  models: new Map([['a', { sourceId: 'a', state: given.model ?? 'source-unchanged' }]]),
  checks: new Map([
    ['a', { sourceId: 'a', state: 'source-unchanged', findingCount: given.findings ?? 0, comparesSchematic: false }],
  ]),
})
const image = (kind: OverviewImage['kind']): OverviewImage => ({ path: 'x', mtime: '', kind })

// The first two rows combine troubles to fix the order: a changed model beats findings, and
// findings beat a missing source. A null status stands for a source without a row, a null kind for
// a board without an image.
test.each<[string, InspectedBoardSource['status'] | null, SourceFacts, OverviewImage['kind'] | null, string]>([
  [
    'a model before findings',
    'missing',
    facts({ model: 'source-changed', findings: 3 }),
    null,
    'PCB changed since 3D export',
  ],
  ['findings before all else', 'missing', facts({ findings: 3 }), 'top', 'DRC · 3 findings'],
  ['a board that was never imported', 'unresolved', facts(), null, 'Source not imported'],
  ['a file that is no board', 'blocked', facts(), null, 'Source needs review'],
  ['an undeclared source', null, facts(), null, 'Source missing'],
  ['a render, whatever the drawing', 'available', facts(), 'top', 'Saved image · freshness unverified'],
  [
    'a missing model receipt is no matter',
    'available',
    facts({ model: 'missing-receipt' }),
    'pcb',
    'Preview matches saved PCB',
  ],
])('%s', (_case, status, known, kind, note) => {
  const source = { source: { id: 'a', name: 'A', location: 'project' as const, directory: 'a' } }
  // Spreading null adds nothing, so for a null status the node has no source key at all.
  const node = { instance: { id: 'a1', sourceId: 'a', name: 'A' }, ...(status && { source: { ...source, status } }) }
  expect(boardNote(node, known, kind ? image(kind) : undefined)).toBe(note)
})
