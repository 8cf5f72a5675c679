/*
 * Checks how typed laser settings become tool arguments and a combined offset, for the default
 * form and an edited copy.
 */
import { expect, test } from 'vitest'
import { combinedOffset, DEFAULT_LASER_STENCIL_FORM, laserStencilToolArgs } from './laser-stencil.ts'

test('the form goes to the tool as numbers, and what is no number stays out', () => {
  expect(laserStencilToolArgs(DEFAULT_LASER_STENCIL_FORM)).toEqual({
    preset: 'mylar-uv',
    includeFiducials: true,
    apertureOffsetMm: 0.05,
    kerfMm: 0.015,
    powerPct: 100,
    speedMmPerS: 1200,
    frequencyKhz: 30,
    pulseNs: 1,
    passes: 2,
    alignmentHoleMm: 3.2,
  })
  // The empty speed becomes 0 and 2.5 passes round to 3. `1-2` is NaN and `1e999` is Infinity, so
  // both keys are left out.
  const edited = {
    ...DEFAULT_LASER_STENCIL_FORM,
    speedMmPerS: '',
    passes: '2.5',
    apertureOffsetMm: '1-2',
    kerfMm: '1e999',
  }
  const args = laserStencilToolArgs(edited)
  expect(args).toMatchObject({ speedMmPerS: 0, passes: 3 })
  expect(args).not.toHaveProperty('apertureOffsetMm')
  expect(args).not.toHaveProperty('kerfMm')
  expect(combinedOffset(edited)).toBeUndefined()
  expect(combinedOffset(DEFAULT_LASER_STENCIL_FORM)).toBe('0.065')
})
