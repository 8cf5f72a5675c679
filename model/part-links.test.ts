/*
 * Checks that a link between parts of two boards is refused at exactly the field that is wrong.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { PartLink } from './part-links.ts'

/**
 * The leading "./" and the upper-case ending are deliberate: both must stay acceptable in a link.
 */
const part = { boardPath: './left/board.KICAD_PCB', ref: 'J1' }
const link = {
  id: 'lnk_0123456789ab',
  a: part,
  b: { ...part, boardPath: 'right.kicad_pcb' },
  createdAt: '2026-05-04T12:30:00Z',
  reviewedAt: '2026-05-04T12:30:00Z',
  baseline: { a: { pads: [] }, b: { pads: ['1'] } },
}

test.each<[string, object, string[]]>([
  ['a complete link', {}, []],
  ['an id in upper case', { id: 'lnk_0123456789AB' }, ['id']],
  ['a part outside the project', { a: { ...part, boardPath: '../board.kicad_pcb' } }, ['a.boardPath']],
  ['an unknown key of a part', { a: { ...part, side: 'top' } }, ['a']],
  ['an unknown key of a pin pair', { pins: [{ a: '1', b: '2', net: 'GND' }] }, ['pins.0']],
  ['a baseline without pads', { baseline: { a: {}, b: { pads: [] } } }, ['baseline.a.pads']],
])('%s', (_case, change, wrongFields) => {
  // Keeps what stands before the first colon, so rewording a message breaks nothing. An unknown
  // key is reported at the object that holds it.
  const found = issues(PartLink, { ...link, ...change }).map((issue) => issue.slice(0, issue.indexOf(':')))
  expect(found).toEqual(wrongFields)
})
