import { expect, test } from 'vitest'
import { principalInitials, principalLabel } from './account-label.ts'

test.each([
  [{ subject: 'acc_1', displayName: '  ', handle: ' mira ', email: 'm@example.com' }, 'mira'],
  [{ subject: ' acc_1 ' }, ' acc_1 '],
  [undefined, 'Signed in'],
])('%o is called "%s"', (principal, label) => expect(principalLabel(principal, 'tallvine')).toBe(label))

test.each([
  ['Mira Holm', 'MH'],
  ['anna_maria-weber', 'AW'],
  ['jonas.weber@example.com', 'JW'],
  ['x', 'X'],
  ['@example.com', '?'],
  [' . ', '?'],
])('%s has the initials %s', (label, initials) => expect(principalInitials(label)).toBe(initials))
