/*
 * Checks the built-in catalog, its search text, the numbering of new references and the limits of
 * a project's parts file. The catalog is compared with its own parsed form, while the parts file
 * is tried with one changed field per row.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import {
  findOffboardCatalogPart,
  haystack,
  nextOffboardRef,
  OFFBOARD_CATALOG,
  OffboardCatalogPart,
  ProjectPartsFile,
  type OffboardKind,
} from './offboard-parts.ts'

test('the catalog holds 15 sound parts, found by their exact id', () => {
  // Equality shows that the schema accepts each entry and alters nothing in it.
  expect(OFFBOARD_CATALOG.map((part) => OffboardCatalogPart.parse(part))).toEqual(OFFBOARD_CATALOG)
  expect(new Set(OFFBOARD_CATALOG.map((part) => part.id)).size).toBe(15)
  expect(findOffboardCatalogPart('hd44780-16x2')?.name).toBe('16×2 character LCD (HD44780)')
  expect(findOffboardCatalogPart('HD44780-16x2')).toBeUndefined()
})

test('a part is found by all its words', () => {
  expect(haystack(findOffboardCatalogPart('m3-hex-nut')!)).toBe(
    'm3-hex-nut m3 hex nut fastener hex nut for m3 screws and standoffs. nut m3 m3',
  )
})

// The lowest free number is taken, not the one after the highest: M1 and M3 leave M2. Lower-case
// "m2" doesn't occupy it, nor does "DS2" with its other prefix.
test.each<[OffboardKind, string[], string]>([
  ['fastener', [], 'H1'],
  ['motor', ['M3', 'M1', 'm2', 'DS2'], 'M2'],
  ['enclosure', ['ENC1', 'ENC2'], 'ENC3'],
])('the next %s beside %j is %s', (kind, used, next) => expect(nextOffboardRef(kind, used)).toBe(next))

test.each<[string, object, number]>([
  ['a complete line', {}, 0],
  ['half a part', { qty: 1.5 }, 1],
  ['no part', { qty: 0 }, 1],
  ['a part of a board', { kind: 'pcb' }, 1],
  ['a field that is no text', { fields: { length: 12 } }, 1],
])('a parts file with %s', (_case, change, problems) => {
  // The change is spread last so that it overrides the valid value.
  const line = { id: 'line_1', ref: 'M1', name: 'Motor', kind: 'motor', qty: 1, ...change }
  expect(issues(ProjectPartsFile, { schema: 1, parts: [line] })).toHaveLength(problems)
})
