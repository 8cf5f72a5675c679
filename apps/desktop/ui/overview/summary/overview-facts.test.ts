import type { FileEntry } from '@orvenix/model/projects'
import { expect, test } from 'vitest'
import { designFacts, imageStatus, mainCard, noteAction, overviewSentence } from './overview-facts.ts'

const listed = (...paths: string[]): FileEntry[] => paths.map((path) => ({ path, size: 1, mtime: '' }))

test.each([
  [['board.kicad_pcb', 'sketches/a.png'], 'design', 'Select your board to open its tools.'],
  [['board.kicad_sch', 'rev-b/main.kicad_pcb'], 'design', 'Select your schematic to open its tools.'],
  [['rev-b/main.kicad_pcb', 'exports/copy.kicad_pcb'], 'boards', /^1 saved boards/],
  [['sketches/a.png', 'NOTES.md'], 'reference', /saved reference/],
  [['NOTES.md'], 'start', /^Add a design/],
])('of %j the overview shows the %s', (paths, card, sentence) => {
  const facts = designFacts(listed(...paths))
  expect(mainCard(facts, false)).toBe(card)
  expect(overviewSentence(mainCard(facts, false), facts)).toMatch(sentence)
})

test('a drawing is only said to match a board that is there', () => {
  const drawing = { view: 'pcb', preview: { path: 'renders/pcb.svg' }, checking: false, failed: false } as const
  expect(imageStatus({ ...drawing, hasPcb: true, state: 'matches-source' })).toBe('Preview matches saved PCB')
  expect(imageStatus({ ...drawing, hasPcb: false, state: 'matches-source' })).toBe('PCB source missing · saved drawing')
  expect(imageStatus({ ...drawing, hasPcb: true, state: 'matches-source', preview: { path: 'renders/top.png' } })).toBe(
    'Saved image · source unverified',
  )
})

test.each([
  ['Run DRC before export', 'drc'],
  ['ERC not run', 'drc'],
  ['There is no fabrication ZIP yet.', 'exports'],
  ['Gerbers missing', 'exports'],
  ['There is no board yet.', 'files'],
])('%s: %s', (note, place) => expect(noteAction(note).place).toBe(place))
