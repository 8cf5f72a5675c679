/*
 * Runs `placeOnBoard` on small footprints written as text and measures where the parts end up,
 * mostly as distances with some slack, since the search may settle on any of several good places.
 * Parts with `stays` are fixed: they take room but are missing from `places`. What found no room
 * is named in `beside`.
 */
import { type KicadList, parse } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { type Placeable, placeOnBoard } from './place-parts.ts'

/**
 * Courtyard and body are the same rectangle around the origin, so without `more` a pose is the
 * middle of the room that the part takes.
 */
const footprint = (width: number, height: number, { layer = 'F', more = '' } = {}): KicadList =>
  parse(`(footprint "Test" (layer "${layer}.Cu") (at 0 0)
    (fp_rect (start ${-width / 2} ${-height / 2}) (end ${width / 2} ${height / 2}) (layer "${layer}.CrtYd"))
    (fp_rect (start ${-width / 2} ${-height / 2}) (end ${width / 2} ${height / 2}) (layer "${layer}.Fab"))
    (pad "1" smd rect (at 0 0) (size 1 1) (layers "${layer}.Cu")) ${more})`)

/**
 * Without `keepsOff`, a part that the annealing leaves in a clash goes straight to `beside`: no
 * search for another place follows.
 */
const place = (size: number, ...parts: (Pick<Placeable, 'ref' | 'node'> & Partial<Placeable>)[]) =>
  placeOnBoard(
    parts.map((part) => ({ block: '', nets: new Map(), ...part })),
    [0, 0, size, size],
    new Set(),
    { taken: [], printed: [] },
  )

test('what stands on the back leaves the front free, but for its pins', () => {
  const chip = { ref: 'U1', node: footprint(7, 7) }
  const holder = (more = '') => ({
    ref: 'BT1',
    node: footprint(9, 9, { layer: 'B', more }),
    stays: { x: 5, y: 5, angle: 0 },
  })
  // Wherever 7 mm fit into 10 mm, they cover the middle of the board, so the chip can't get out of
  // the way of the holder, nor of the pin below.
  expect(place(10, chip, holder()).beside).toEqual([])
  const pin = '(pad "2" thru_hole circle (at 0 0) (size 2 2) (drill 1) (layers "*.Cu"))'
  expect(place(10, chip, holder(pin)).beside).toEqual(['U1'])
})

test('an antenna looks over the edge, and what it needs around it stays free', () => {
  const antenna = `(zone (layers "F.Cu" "B.Cu") (keepout (copperpour not_allowed) (footprints not_allowed))
    (polygon (pts (xy -9 -9) (xy 9 -9) (xy 9 -4) (xy -9 -4))))`
  const module = { ref: 'U1', node: footprint(10, 16, { more: antenna }) }
  const others = ['R1', 'R2', 'R3', 'R4'].map((ref) => ({ ref, node: footprint(5, 5) }))
  const { places, beside } = place(30, module, ...others)
  const { x = 0, y = 0, angle = 0 } = places.get('U1') ?? {}
  // The antenna points up without a turn, and each quarter turn takes it on to the left, down and
  // right.
  const way = [
    [0, -1],
    [-1, 0],
    [0, 1],
    [1, 0],
  ][angle / 90] as [number, number]
  // The body ends 8 mm from its origin on the antenna's side; this is how far that end is from the
  // nearer edge, on both axes.
  const edge = [x + way[0] * 8, y + way[1] * 8].map((at) => Math.min(at, 30 - at))
  expect([beside, Math.min(...edge) < 1]).toEqual([[], true])
  for (const { ref } of others) {
    const { x: otherX = 0, y: otherY = 0 } = places.get(ref) ?? {}
    const out = (otherX - x) * way[0] + (otherY - y) * way[1]
    const aside = Math.abs((otherX - x) * way[1]) + Math.abs((otherY - y) * way[0])
    // The kept room begins 4 mm ahead of the origin and reaches 9 mm to each side. Less or plus
    // half of a 5 mm part, that makes 1.5 and 11.5.
    expect(out < 1.5 || aside > 11.5).toBe(true)
  }
})

test('the socket of a module looks out of the board, rather than its antenna at the other end', () => {
  const more = [
    '(fp_rect (start -4 10) (end 4 21.5) (layer "F.Fab"))',
    ...Array.from({ length: 14 }, (_, pin) => `(pad "${pin + 2}" smd rect (at 8 ${pin}) (size 1 0.5) (layers "F.Cu"))`),
    '(zone (layers "F.Cu" "B.Cu") (keepout (copperpour not_allowed) (footprints not_allowed))',
    '(polygon (pts (xy -10 -20) (xy 10 -20) (xy 10 -12) (xy -10 -12))))',
  ]
  const node = footprint(18, 40, { more: more.join(' ') })
  const { x = 0, y = 0, angle = 0 } = place(80, { ref: 'U1', node }).places.get('U1') ?? {}
  // The socket looks down without a turn, so the edge to measure from is the bottom, right, top or
  // left one. It ends at 21.5; with 0.1 for the printed line, rounded up to a quarter, the edge is
  // 21.75 away.
  expect(Math.floor([80 - y, 80 - x, y, x][angle / 90]!)).toBe(21)
})

test.each([
  ['with more pins in a row than it is deep', 'Plug_Horizontal', 6, 6],
  ['whose name does not tell that it lies', 'Socket', 25, 25],
  ['that is made to reach over the edge', 'Plug_Horizontal', 12, 6],
])('a plug looks out of the board: one %s', (_which, name, depth, printed) => {
  // The pads average to the origin. From there the body reaches 10 mm to both sides, which cancels
  // out when opposite sides are compared, so only `depth` against the 1 mm behind decides the way.
  const pads = [-8, -4, 4, 8].map((x) => `(pad "${x}" thru_hole circle (at ${x} 0) (size 1 1) (drill 0.6))`)
  const node = parse(`(footprint "${name}" (layer "F.Cu") (at 0 0) ${pads.join(' ')}
    (fp_rect (start -10 -1) (end 10 ${depth}) (layer "F.Fab"))
    (fp_rect (start -10 -1) (end 10 ${printed}) (layer "F.SilkS")))`)
  const { x = 0, y = 0, angle = 0 } = place(60, { ref: 'J1', node }).places.get('J1') ?? {}
  const edge = [60 - y, 60 - x, y, x][angle / 90]!
  // The edge lies just past what is printed, at 6.25 for 6. In the last case the body stands out 6
  // mm farther than the print, more than `OVER`, so the print counts and not the body.
  expect([edge >= printed, edge < printed + 1]).toEqual([true, true])
})

test('keys leave each other the room for their caps', () => {
  // The cap is 19 mm wide and the courtyard only 13. The shared net pulls the keys together, so
  // nothing but the caps keeps them 19 mm apart.
  const cap = '(fp_rect (start -9.5 -9.5) (end 9.5 9.5) (layer "Dwgs.User"))'
  const keys = ['SW1', 'SW2'].map((ref) => {
    const node = footprint(13, 13, { more: cap })
    // Both the reference and the "1.00u" in the name are needed for the drawn cap to count as
    // room.
    return { ref, node: node.with(1, '"SW_1.00u"'), nets: new Map([['1', 'ROW']]) }
  })
  const [one, other] = [...place(60, ...keys).places.values()]
  expect(Math.max(Math.abs(one!.x - other!.x), Math.abs(one!.y - other!.y))).toBeGreaterThanOrEqual(19)
})

test('a module that is longer than the board turns along it, rather than reach over both edges', () => {
  const node =
    parse(`(footprint "ESP32-Long" (layer "F.Cu") (at 0 0) (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu"))
    (fp_rect (start -5 -20) (end 5 20) (layer "F.Fab")) (fp_rect (start -5 -20) (end 5 20) (layer "F.CrtYd")))`)
  const { places, beside } = placeOnBoard(
    [{ ref: 'U1', block: '', node, nets: new Map() }],
    [0, 0, 50, 30],
    new Set(),
    {
      taken: [],
      printed: [],
    },
  )
  // Upright, 40 mm on a board 30 mm high would also reach over the edge opposite the antenna,
  // which is not allowed; along the 50 mm they fit.
  expect([beside, places.get('U1')!.angle % 180]).toEqual([[], 90])
})

test('an upright plug stands inside of a board whose edges are taken', () => {
  const bar = (ref: string, x: number, y: number, angle: number) => {
    return { ref, block: '', nets: new Map<string, string>(), node: footprint(26, 4), stays: { x, y, angle } }
  }
  const edges = [bar('U1', 15, 2, 0), bar('U2', 15, 28, 0), bar('U3', 2, 15, 90), bar('U4', 28, 15, 90)]
  const plug = { ref: 'J1', block: '', nets: new Map<string, string>(), node: footprint(5, 5) }
  const marks = { taken: [], printed: [] }
  // The last argument allows every place, but passing it turns on the search after the annealing,
  // which tries places inside the board for upright plugs too.
  const { places, beside } = placeOnBoard([...edges, plug], [0, 0, 30, 30], new Set(), marks, () => true)
  const { x, y } = places.get('J1')!
  // The bars leave 4 to 26 free, so the middle of a 5 mm plug can be at most 8.5 from 15.
  expect([beside, Math.max(Math.abs(x - 15), Math.abs(y - 15)) < 9]).toEqual([[], true])
})

test('a board has room for a part as long as there is some anywhere', () => {
  const [nets, marks] = [new Map([['1', 'A']]), { taken: [], printed: [] }]
  const chip = { ref: 'U1', block: '', node: footprint(5, 5), nets, stays: { x: 10, y: 10, angle: 0 } }
  const parts = [chip, { ref: 'R1', block: '', node: footprint(3, 3), nets }]
  // The wire draws R1 to the chip at x = 10, while the fine search covers 20 mm around its best
  // place. Only the coarse grid over the rest of the board gets past x = 80.
  expect(placeOnBoard(parts, [0, 0, 100, 20], new Set(), marks, (_ref, { x }) => x > 80).beside).toEqual([])
})

test('a part stands beside one that leans, not on it', () => {
  const nets = new Map([['1', 'A']])
  const leaning = { ref: 'U1', node: footprint(20, 2), nets, stays: { x: 15, y: 15, angle: 45 } }
  const { x, y } = place(30, leaning, { ref: 'R1', node: footprint(3, 3), nets }).places.get('R1')!
  // Along its middle line, x + y stays the same.
  expect(Math.abs(x + y - 30)).toBeGreaterThan(4.4)
})

test('a test point of a supply goes where the board already has that', () => {
  const chip = footprint(5, 5, { more: '(pad "2" smd rect (at 2 0) (size 1 1) (layers "F.Cu"))' })
  const nets = (...names: string[]) => new Map(names.map((net, index) => [`${index + 1}`, net]))
  const parts = [
    { ref: 'U1', block: '', node: chip, nets: nets('GND', 'SDA'), stays: { x: 52, y: 8, angle: 0 } },
    { ref: 'TP1', block: 'Test points', node: footprint(2, 2), nets: nets('GND') },
  ]
  // As a supply, GND adds nothing to the length of wires, and TP1 is alone in its block. What
  // draws it to the chip is the partner that it gets because a fixed part has its net.
  const { x, y } = placeOnBoard(parts, [0, 0, 60, 60], new Set(['GND']), { taken: [], printed: [] }).places.get('TP1')!
  expect(Math.hypot(x - 52, y - 8)).toBeLessThan(8)
})
