/*
 * Checks when a difference in the stored form of a part's pads counts as a change.
 */
import { expect, test } from 'vitest'
import { baselineOf, changesSince } from './part-baseline.ts'

const part = {
  ref: 'J1',
  value: '',
  footprint: 'Header',
  uuid: '',
  x: 1,
  y: 2,
  angle: 0,
  flipped: false,
  fitted: true,
  listed: true,
  pads: '1 smd rect',
  pins: [['1', 'SDA']] as [string, string][],
}

test('other pads are told, but not pads that were only written down in another way', () => {
  const baseline = baselineOf({ ...part, pads: '1 smd circle' })
  expect(changesSince(baseline, part)).toEqual(['The pads of J1 have changed'])
  // This hash lacks the version in front, so it can't be compared and nothing is told.
  expect(changesSince({ ...baseline, geometry: 'a'.repeat(64) }, part)).toEqual([])
})
