/*
 * Tries each field type with values on both sides of its limits.
 */
import { expect, test } from 'vitest'
import { dateTime, Hash, Id, text, uuid } from './fields.ts'

// The emoji takes two UTF-16 units, so it just fits into `text(1, 2)`, and one more letter is too
// much. In the UUIDs, 9 is no valid version and 7 no valid variant.
test.each([
  ['Id', Id, ['a', '7', 'a'.repeat(80), 'Left_board-2'], ['', '-a', '_a', 'a.b', 'a'.repeat(81), 'a\n']],
  ['Hash', Hash, ['0f'.repeat(32)], ['0F'.repeat(32), 'a'.repeat(63), 'a'.repeat(65)]],
  ['text of UTF-16 units', text(1, 2), ['a', '😀'], ['', '😀a']],
  [
    'date-time',
    dateTime,
    ['2026-05-04T12:30:00Z', '2024-02-29T23:59:59.123456789Z'],
    ['2026-05-04T12:30Z', '2026-02-29T12:30:00Z', '2026-05-04T12:30:00+00:00', '2026-05-04 12:30:00Z'],
  ],
  [
    'UUID',
    uuid,
    ['12345678-1234-8234-B234-123456789abc', '00000000-0000-0000-0000-000000000000'],
    ['12345678-1234-9234-9234-123456789abc', '12345678-1234-4234-7234-123456789abc'],
  ],
])('%s', (_name, field, good, bad) => {
  // Filtering first makes a failure list the offending values.
  expect(good.filter((value) => !field.safeParse(value).success)).toEqual([])
  expect(bad.filter((value) => field.safeParse(value).success)).toEqual([])
})
