/*
 * Covers the four outcomes of privacyScreenRequired: the flag in an answer decides by itself, a
 * question still pending gives null, and a failed one counts as required.
 */
import { expect, test } from 'vitest'
import { privacyScreenRequired } from './privacy.ts'

test('without an answer about the privacy choice it is asked for', () => {
  const answered = (firstInstallScreen: boolean) => ({ data: { firstInstallScreen } as never, isError: false })
  expect(privacyScreenRequired(answered(false))).toBe(false)
  expect(privacyScreenRequired(answered(true))).toBe(true)
  expect(privacyScreenRequired({ isError: false })).toBeNull()
  expect(privacyScreenRequired({ isError: true })).toBe(true)
})
