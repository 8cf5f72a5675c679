/*
 * Checks how the hardware file is read, judged, edited and written, and how the library is
 * searched. The small builders below make lines and files, so that each case names only what
 * matters to it. States are compared as whole results or by their message, since the message is
 * what explains why editing is paused.
 */
import type { ProjectPartLine } from '@orvenix/model/offboard-parts'
import { expect, test } from 'vitest'
import { NoAnswerError } from '../../../data/connection/http-error.ts'
import { searchOffboardCatalog } from './catalog-search.ts'
import {
  bomPartsState,
  emptyParts,
  parsePartsFile,
  partsFileText,
  planAddOffboard,
  withQuantity,
} from './parts-file.ts'

/**
 * The id equals the ref, so two calls with the same ref also make a duplicate id.
 */
const line = (ref: string, more: Partial<ProjectPartLine> = {}): ProjectPartLine => ({
  id: ref,
  ref,
  name: ref,
  kind: 'motor',
  qty: 1,
  ...more,
})
const holding = (...parts: ProjectPartLine[]) => ({ schema: 1 as const, parts })
/**
 * What the query gives before the first answer; the cases lay their changes over it.
 */
const answer = { data: undefined, error: null, parseError: null }

// The first case has valid data as well, which shows that a failed reading wins over it. Where a
// message ends in a colon, the rest comes from the schema check and is left open.
test.each<[string, Partial<Parameters<typeof bomPartsState>[0]>, string]>([
  ['a failed reading', { data: holding(), error: new Error('gone') }, 'Could not read project.parts.json: gone'],
  ['no JSON', { data: null, parseError: 'Unexpected end' }, 'project.parts.json is not valid JSON: Unexpected end'],
  [
    'a later schema',
    { data: { schema: 2, parts: [] } },
    'project.parts.json uses unsupported schema 2; this version edits schema 1.',
  ],
  ['a quantity of 0', { data: holding(line('M1', { qty: 0 })) }, 'project.parts.json does not match schema 1: '],
  [
    'a line that was copied by hand',
    { data: holding(line('M1'), line('M1', { qty: 9 })) },
    'project.parts.json does not match schema 1: two lines have the id "M1"',
  ],
])('%s pauses editing', (_case, change, message) => {
  const state = bomPartsState({ ...answer, ...change })
  expect(state).toMatchObject({ status: 'error', parts: emptyParts, message: expect.stringContaining(message) })
})

test('a missing file can be edited, and one that was read stays so while the core service is away', () => {
  expect(bomPartsState(answer).status).toBe('loading')
  expect(bomPartsState({ ...answer, data: null })).toEqual({ status: 'ok', parts: emptyParts, exists: false })
  const data = holding(line('M1'))
  // The table above pauses editing for a plain error with data; this kind of error leaves the data
  // editable.
  const away = bomPartsState({ ...answer, data, error: new NoAnswerError(new TypeError('Failed to fetch')) })
  expect(away).toEqual({ status: 'ok', parts: data, exists: true })
})

test('a part of the library gets the first free reference, and only once', () => {
  // M1 and M3 are taken, so the gap M2 is filled before M4 would be used.
  const added = planAddOffboard(holding(line('M1'), line('H1', { kind: 'fastener' }), line('M3')), 'sg90-servo')!
  expect(added.parts.at(-1)).toEqual({
    id: expect.stringMatching(/^line_[0-9a-f]{12}$/),
    catalogId: 'sg90-servo',
    ref: 'M2',
    name: 'SG90 micro servo',
    kind: 'motor',
    qty: 1,
    mpn: 'SG90',
    manufacturer: 'Tower Pro',
  })
  expect(planAddOffboard(added, 'sg90-servo')).toBeNull()
  expect(planAddOffboard(added, 'no such part')).toBeNull()
  // The keys are looked at because toEqual would also accept an mpn that is present but undefined.
  expect(Object.keys(planAddOffboard(emptyParts, 'dc-gearmotor-12v')!.parts[0]!)).not.toContain('mpn')
})

test('the file stays as people write it, with all that a line may hold', () => {
  const text = `{
  "schema": 1,
  "parts": [
    {
      "id": "a",
      "ref": "DS1",
      "name": "16×2 LCD",
      "kind": "display",
      "qty": 2,
      "notes": "blue",
      "fields": {
        "shelf": "4"
      }
    }
  ]
}
`
  // Reading and writing must give back the same text, with its order of keys, indentation and
  // final line break, so that an edit changes nothing but its own value.
  expect(partsFileText(parsePartsFile(text))).toBe(text)
  expect(partsFileText(withQuantity(parsePartsFile(text), 'a', 25))).toBe(text.replace('"qty": 2', '"qty": 25'))
})

// The query is trimmed, lowercased and looked for as one piece, not word by word: "m3 screw" finds
// only the nut, though the library has an M3 screw. Empty text matches everything, so there the
// limit alone cuts the list to two.
test.each<[string, Parameters<typeof searchOffboardCatalog>[1], string[]]>([
  ['STEPPER', {}, ['nema-17-stepper', 'nema-23-stepper']],
  ['i2c', {}, ['ssd1306-oled-128x64']],
  ['m3 screw', {}, ['m3-hex-nut']],
  [' m3 ', { kind: 'fastener' }, ['m3-screw-ph-8', 'm3-hex-nut', 'm3-washer']],
  ['', { limit: 2 }, ['nema-17-stepper', 'nema-23-stepper']],
])('the library is searched for "%s"', (query, options, ids) => {
  expect(searchOffboardCatalog(query, options).map(({ id }) => id)).toEqual(ids)
})
