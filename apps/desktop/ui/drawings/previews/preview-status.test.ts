/*
 * Checks the words and tones that the two status functions give for PCB and schematic drawings.
 * Each table starts from facts that yield a full match, and each row overrides just those that
 * matter to its case.
 */
import { expect, test } from 'vitest'
import {
  type PcbPreviewFacts,
  pcbPreviewStatus,
  type SchematicPreviewFacts,
  schematicPreviewStatus,
} from './preview-status.ts'

const pcb: PcbPreviewFacts = {
  busy: false,
  scopeReady: true,
  coordinatesVerified: true,
  state: 'matches-source',
  checking: false,
  failed: false,
}

// Label and tone are decided separately: `checking` alone turns a match into 'unverified', but
// together with 'source-changed' the tone stays 'changed' under the same words.
test.each<[Partial<PcbPreviewFacts>, string]>([
  [{}, 'matches: Preview matches PCB'],
  [{ coordinatesVerified: false }, 'unverified: Preview origin unverified'],
  [{ scopeReady: false }, 'unverified: Board source scope unverified'],
  [{ checking: true }, 'unverified: Checking preview…'],
  [{ failed: true }, 'unverified: Could not verify preview'],
  [{ busy: true, state: 'source-changed' }, 'changed: Updating preview…'],
  [{ checking: true, state: 'source-changed' }, 'changed: Checking preview…'],
  [{ state: 'untracked' }, 'unverified: Saved preview · unverified'],
  [{ state: undefined }, 'unverified: Saved preview · unverified'],
])('a PCB drawing with %j', (facts, expected) => {
  // The row is spread last, so even an explicit `state: undefined` replaces the matching state.
  const { label, tone } = pcbPreviewStatus({ ...pcb, ...facts })
  expect(`${tone}: ${label}`).toBe(expected)
})

const schematic: SchematicPreviewFacts = {
  busy: false,
  scopeReady: true,
  hasSource: true,
  state: 'source-unchanged',
  updated: true,
}

// Unlike for a PCB, an uncertain scope takes the 'changed' tone away: with `scopeReady: false`,
// 'source-changed' gives 'unverified'. A missing schematic outweighs a state of
// 'source-unchanged'.
test.each<[Partial<SchematicPreviewFacts>, string]>([
  [{}, 'matches-source: Saved native sheets match this drawing'],
  [{ state: 'source-changed' }, 'changed: Schematic changed · Showing an earlier drawing'],
  [{ state: 'source-changed', busy: true }, 'changed: Updating schematic drawing…'],
  [{ state: 'source-changed', scopeReady: false }, 'unverified: Board source scope unverified'],
  [{ state: 'missing-preview' }, 'unverified: Drawing updated · Source unverified'],
  [{ state: 'missing-preview', updated: false }, 'unverified: Saved preview · Source unverified'],
  [{ hasSource: false }, 'changed: Saved drawing · Native schematic missing'],
])('a schematic drawing with %j', (facts, expected) => {
  const { label, tone } = schematicPreviewStatus({ ...schematic, ...facts })
  expect(`${tone}: ${label}`).toBe(expected)
})
