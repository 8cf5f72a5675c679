/*
 * Checks how boards and saved sessions are read, refused and stored again, and where the limits of
 * the settings lie. Boards are put together from short texts such as `PART` and `RECTANGLE`. To
 * get a bad session, `changed` stores a good board, edits the parsed JSON and loads it, and
 * `outcome` turns a thrown error into its message, so that success and refusal can be compared
 * alike.
 */
import { expect, test } from 'vitest'
import { importBoard } from './import-board.ts'
import { loadSession, readPlacement } from './load-session.ts'
import { copySession, type PlacementSession } from './session.ts'
import { sessionText } from './session-text.ts'
import { validatePlacementSettings } from './settings.ts'

const PART = '(footprint "R" (layer "F.Cu") (at 10 20 90) (pad "1" smd rect (at 1 0 90) (size 2 1)))'
const board = (items: string) => importBoard(`(kicad_pcb (version 20241229) ${items})`)
const RECTANGLE = '(gr_rect (start 0 0) (end 40 30) (layer "Edge.Cuts"))'

// The arc from (0, 5) over (5, 0) to (10, 5) has radius 5, so its box is 10 by 5. A line has no
// height and gets 1, since a board's sides must be positive. Without an outline, the turned part's
// pad spans 9.5 to 10.5 by 18 to 20, and 3 mm on each side make 7 by 8 from (6.5, 15).
test.each([
  ['a rectangle', RECTANGLE, { x: 0, y: 0, w: 40, h: 30 }],
  ['a circle', '(gr_circle (center 50 50) (end 60 50) (layer "Edge.Cuts"))', { x: 40, y: 40, w: 20, h: 20 }],
  ['a half circle', '(gr_arc (start 0 5) (mid 5 0) (end 10 5) (layer "Edge.Cuts"))', { x: 0, y: 0, w: 10, h: 5 }],
  ['one line', '(gr_line (start 3 4) (end 9 4) (layer Edge.Cuts))', { x: 3, y: 4, w: 6, h: 1 }],
  ['nothing: 3 mm around the parts', '', { x: 6.5, y: 15, w: 7, h: 8 }],
  [
    'a text beside the outline',
    '(gr_rect (start 5 5) (end 9 9) (layer "Edge.Cuts")) (gr_text "cut here" (at 7 7) (layer "Edge.Cuts"))',
    { x: 5, y: 5, w: 4, h: 4 },
  ],
])('a board’s rectangle follows from %s', (_case, items, rectangle) => {
  const session = board(PART + items)
  // Rounded, because curves may leave tiny errors. The values are compared in the order x, y, w,
  // h.
  expect(Object.values(session.board).map((value) => Math.round(value * 100) / 100)).toEqual(Object.values(rectangle))
  expect(session.outlineInferred).toBe(items === '')
})

test('keeps only what an edit or the new board needs, and takes the name of the file', () => {
  const text = `(kicad_pcb (net 1 "GND") ${PART} (segment (start 0 0)) (zone (net 1)) ${RECTANGLE})`
  const session = readPlacement(text, 'main.v2.kicad_pcb')
  // Footprint, track and zone are gone from the tree; the net and the outline's drawing remain.
  expect(session.root.slice(1).map((item) => item[0])).toEqual(['net', 'gr_rect'])
  expect(session).toMatchObject({ name: 'main.v2', parts: [{ id: '0', x: 10, y: 20, angle: 90 }] })
})

// Messages are compared whole, to show which check refused. The 1,501 parts are counted before
// their details are looked at, and the oversized text is nothing but spaces, as its length is
// tested before any parsing.
test.each([
  ['a footprint', PART, 'Open a .kicad_pcb board, or a saved Vurodizav Odi JSON.'],
  [
    'a board of long ago',
    '(kicad_pcb (module R (at 1 1)))',
    'No footprints found. Legacy module boards are not supported. Save the board once in KiCad 6 or later to arrange it here.',
  ],
  ['a part without a place', '(kicad_pcb (footprint R (at here 1)))', 'Invalid part in session.'],
  [
    'a pad without a size',
    `(kicad_pcb ${RECTANGLE} (footprint R (pad 1 smd rect (at 0 0) (size ? 1))))`,
    'The board contains invalid footprint geometry.',
  ],
  ['an outline without places', `(kicad_pcb ${PART} ${RECTANGLE.replace('40', 'wide')})`, 'Invalid board in session.'],
  ['1,501 parts', `(kicad_pcb ${PART.repeat(1501)})`, 'Placement currently supports up to 1,500 parts per board.'],
  [
    'more than 20 MB',
    ' '.repeat(20 * 1024 * 1024 + 1),
    'This board is larger than 20 MB. Open a smaller board for placement editing.',
  ],
])('refuses %s', (_case, text, message) => expect(() => readPlacement(text)).toThrow(new Error(message)))

test('a stored session comes back as it was, with what its footprints say', () => {
  const session = copySession(board(PART + RECTANGLE))
  // The node still says x 10, so getting 1 back shows that the stored place wins over the
  // footprint's.
  Object.assign(session.parts[0]!, { x: 1, group: 'a', anchor: { edge: 'left', offset: 1 }, overhang: true })
  session.reservedAreas = [{ id: 'a', name: 'Battery', side: 'both', x: 1, y: 1, w: 2, h: 2, margin: 0.25 }]
  session.netWeights = { GND: 0 }
  // Pads and bounds aren't in the text and have to come back from the node. The line break in
  // front checks that a session is recognised after white space.
  expect(readPlacement(`\n${sessionText(session)}`)).toEqual(session)
})

type Stored = Record<string, unknown> & Pick<PlacementSession, 'parts'>
/** What comes of it, or the message with which it is refused. */
function outcome<T>(work: () => T): T | string {
  try {
    return work()
  } catch (error) {
    return (error as Error).message
  }
}

function changed(change: (stored: Stored) => void) {
  const stored = JSON.parse(sessionText(board(PART + PART + RECTANGLE))) as Stored
  change(stored)
  // Writing it again turns NaN into `null`, so that is what the loader sees of a part that stands
  // nowhere.
  return outcome(() => loadSession(JSON.stringify(stored)))
}

test.each<[string, (stored: Stored) => void, string]>([
  ['another schema', (stored) => (stored['schema'] = 'placement-lab/v3'), 'Not a Vurodizav Odi session.'],
  ['numbers in a tree', (stored) => (stored['root'] = ['kicad_pcb', 1]), 'Not a Vurodizav Odi session.'],
  ['a part that stands nowhere', ({ parts }) => (parts[1]!.x = NaN), 'Invalid part in session.'],
  ['a flat board', (stored) => (stored['board'] = { x: 0, y: 0, w: 1, h: 0 }), 'Invalid board in session.'],
  ['two parts of one id', ({ parts }) => (parts[1]!.id = '0'), 'Duplicate part IDs.'],
  ['a third side', ({ parts }) => Object.assign(parts[1]!, { side: 'both' }), 'Invalid part metadata.'],
  [
    'an unknown edge',
    ({ parts }) => Object.assign(parts[1]!, { anchor: { edge: 'up', offset: 1 } }),
    'Invalid anchor.',
  ],
  [
    'an outline of two points',
    (stored) =>
      (stored['contours'] = [
        [
          [0, 0],
          [1, 1],
        ],
      ]),
    'Invalid outline contours.',
  ],
  ['roles without contours', (stored) => (stored['contourRoles'] = []), 'Invalid contour roles.'],
  ['too much clearance', (stored) => (stored['clearance'] = 11), 'Invalid clearance.'],
])('refuses a session with %s', (_case, change, message) => expect(changed(change)).toBe(message))

test('distances that older sessions enforced become guidelines', () => {
  const enforced = { clearance: 0.5, edgeClearance: 1 }
  // The imported board's own guidelines are stored too, but in a v4 session the enforced distances
  // replace them.
  const older = changed((stored) => Object.assign(stored, { ...enforced, schema: 'placement-lab/v4' }))
  const zero = { schema: 'placement-lab/v5', clearance: 0, edgeClearance: 0 }
  expect(older).toMatchObject({ ...zero, spacingGuidelines: { enabled: false, courtyard: 0.5, edge: 1 } })
  // The same distances in a v5 session are dropped instead of becoming guidelines.
  const now = changed((stored) => Object.assign(stored, enforced))
  expect(now).toMatchObject({ ...zero, spacingGuidelines: { courtyard: 0, edge: 0 } })
})

const area = { id: 'a', name: 'Battery', side: 'F', x: 0, y: 0, w: 1, h: 1, margin: 0 }
// `undefined` means accepted, as the validator returns nothing. The 1,001 equal areas also repeat
// an ID, but the count is checked first, so the message is the one for the list. Weights may be
// missing but not `null`.
test.each<[string, object, string | undefined]>([
  ['nothing', {}, undefined],
  [
    'the widest values',
    { netWeights: { GND: 100 }, spacingGuidelines: { enabled: true, courtyard: 10, edge: 0 } },
    undefined,
  ],
  ['1,001 areas', { reservedAreas: Array.from({ length: 1001 }, () => area) }, 'Invalid reserved areas.'],
  ['an area twice', { reservedAreas: [area, area] }, 'Invalid reserved area.'],
  ['a long name', { reservedAreas: [{ ...area, name: 'a'.repeat(121) }] }, 'Invalid reserved area.'],
  ['an area without width', { reservedAreas: [{ ...area, w: 0 }] }, 'Invalid reserved area.'],
  ['a wide target', { spacingGuidelines: { enabled: true, courtyard: 10.01, edge: 0 } }, 'Invalid spacing guidelines.'],
  ['a heavy net', { netWeights: { GND: 100.5 } }, 'Invalid net weights.'],
  ['a net without a name', { netWeights: { '': 1 } }, 'Invalid net weights.'],
  ['weights that are null', { netWeights: null }, 'Invalid net weights.'],
])('settings: %s', (_case, settings, message) => {
  expect(outcome(() => validatePlacementSettings(settings as PlacementSession))).toBe(message)
})
