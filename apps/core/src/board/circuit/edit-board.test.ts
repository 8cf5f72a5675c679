/*
 * Runs `editBoard` on small boards written out as KiCad text and reads the result back with
 * `readBoard`, so the checks are mostly about parts, tracks and areas rather than how the text is
 * laid out. `board` puts the text together from the helpers before it, and `edit` hands it over
 * through a `read` that knows only a board and a project. The text that comes out of one edit can
 * be the input of the next, which is how a part goes to the back and returns.
 */
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { bounds } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { flatten } from '../shapes.ts'
import { type BoardEdit, editBoard } from './edit-board.ts'

/**
 * The number also picks the net: pad 1 is on net 1, "A", and pad 2 on net 2, "B". `x` counts from
 * the middle of the part, not from the corner of the board.
 */
const pad = (number: number, x: number, layer: string) =>
  `(pad "${number}" smd rect (at ${x} 0) (size 1 1) (layers ${layer} "F.Mask") (net ${number} "${'AB'[number - 1]}"))`
/**
 * Each part sits at y = 5, half way down the board, and its pads are placed relative to it. R1 at
 * 15 with a pad at -2 therefore has that pad at 13, just where the track from P1 ends.
 */
const part = (ref: string, x: number, layer: string, ...pads: string[]) =>
  `(footprint "Test:Pad" (layer ${layer}) (at ${x} 5) (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS")) ${pads.join(' ')})`
/**
 * These tracks carry no id; a test that checks ids has to add them itself.
 */
const track = (from: string, to: string, layer: string, net: number) =>
  `(segment (start ${from}) (end ${to}) (width 0.25) (layer ${layer}) (net ${net}))`
/**
 * The outline covers the whole board of 30 x 10 mm. `fill` goes in as it stands, so it may bring
 * filled polygons along. Tests that want a smaller area replace the left corners in the finished
 * text.
 */
const ground = (layer: string, fill: string) =>
  `(zone (net 3) (net_name "GND") (layer ${layer}) (min_thickness 0.25) (connect_pads (clearance 0.2)) ${fill}
    (polygon (pts (xy 0 0) (xy 30 0) (xy 30 10) (xy 0 10))))`

/** P1 and P2 at the ends of a board of 30 x 10 mm, and R1 between them. */
const board = ({ version = 20241229, names = ['F.Cu', 'B.Cu'], more = '' } = {}) => {
  // The quotes are added here because the helpers insert a layer as it is given. Whoever calls
  // them directly has to pass the quotes, too.
  const [front = '', back = ''] = names.map((name) => `"${name}"`)
  return `(kicad_pcb (version ${version}) (layers (0 ${front} signal) (31 ${back} signal) (44 "Edge.Cuts" user))
    (net 0 "") (net 1 "A") (net 2 "B") (net 3 "GND")
    (gr_rect (start 0 0) (end 30 10) (layer "Edge.Cuts") (stroke (width 0.1)))
    ${part('P1', 3, front, pad(1, 0, front))} ${part('P2', 27, front, pad(2, 0, front))}
    ${part('R1', 15, front, pad(1, -2, front), pad(2, 2, front))}
    ${track('3 5', '13 5', front, 1)} ${track('17 5', '27 5', front, 2)} ${more})`
}

/**
 * The defaults ask for no change at all, so a test names only what it is about. `rules` become the
 * design rules of the project file.
 */
const edit = async (text: string, changes: Partial<BoardEdit>, rules = {}) => {
  // Any other path gives undefined, so these boards have no file of net names.
  const saved: Record<string, string> = {
    [PCB_PATH]: text,
    [KICAD_PROJECT_PATH]: JSON.stringify({ board: { design_settings: { rules } } }),
  }
  const { files, notes, left } = await editBoard(
    { widths: [], unroute: [], deadEnds: false, sides: [], ...changes },
    (path) => Promise.resolve(saved[path]),
  )
  // An edit that changes nothing has no board among its files, and then the given text stands for
  // the result.
  return { files, notes, left, text: files[PCB_PATH] ?? text }
}

test.each([
  ['a board', { version: 20241229, names: ['F.Cu', 'B.Cu'] }],
  ['an old board that calls its copper otherwise', { version: 20171130, names: ['Top', 'Bottom'] }],
])('a part of %s goes to the other side and back, and its tracks stay', async (_what, kind) => {
  const given = board(kind)
  const padsOf = (text: string) =>
    readBoard(text)
      .parts.flatMap(({ pads }) => pads)
      .map(({ x, y, layers, net }) => [x, y, layers[0], net])
  // The first two pads belong to P1 and P2, so those of R1 start at index 2: 15 - 2 = 13 and 15 +
  // 2 = 17. They are expected on 'B.Cu' even where the board calls that layer "Bottom". The tracks
  // stay on the front and no longer reach them, which opens both nets.
  const back = await edit(given, { sides: [{ reference: 'R1', side: 'back' }] })
  expect(padsOf(back.text).slice(2)).toEqual([
    [13, 5, 'B.Cu', 'A'],
    [17, 5, 'B.Cu', 'B'],
  ])
  expect(back.notes).toEqual(['R1 is on the back.', 'Open now: A, B. Route the board.'])
  // Back on the front, the pads meet the tracks that stayed, so no note about open nets follows.
  const front = await edit(back.text, { sides: [{ reference: 'R1', side: 'front' }] })
  expect(front.notes).toEqual(['R1 is on the front.'])
  expect(padsOf(front.text)).toEqual(padsOf(given))
  expect(readBoard(front.text).tracks).toHaveLength(2)
})

test('one of several parts with the same reference goes to the other side', async () => {
  // P1 and P2 now share a reference, and the number in brackets picks the second of them in the
  // order of the file, which is P2.
  const { text } = await edit(board().replaceAll(/"P[12]"/g, '"REF**"'), {
    sides: [{ reference: 'REF** (2)', side: 'back' }],
  })
  expect(readBoard(text).parts.map(({ flipped }) => flipped)).toEqual([false, true, false])
})

/**
 * Lies on net 3 inside the ground areas and touches no track, so only the areas can give it a
 * purpose.
 */
const via = '(via (at 15 8) (size 0.6) (drill 0.3) (layers "F.Cu" "B.Cu") (net 3))'
/**
 * Both areas have settings for filling but no filled polygon, so whatever joins the via has to
 * come from their outlines.
 */
const unfilled = ['"F.Cu"', '"B.Cu"'].map((layer) => ground(layer, '(fill (thermal_gap 0.3))')).join(' ')

test('a via between areas that nobody has filled leads somewhere, and what has nothing to lose stays unwritten', async () => {
  const { files, notes } = await edit(board({ more: `${via} ${unfilled}` }), { deadEnds: true })
  expect([files, notes]).toEqual([{}, ['No track leads nowhere.']])
  // Runs from x = 5 to 9 at y = 2, while the pad of P1 ends at 3.5 and y = 5.5, so neither end
  // touches anything. It goes; the two tracks of the board and the via remain, and the areas are
  // still unfilled.
  const dead = track('5 2', '9 2', '"F.Cu"', 1)
  const { text } = await edit(board({ more: `${via} ${unfilled} ${dead}` }), { deadEnds: true })
  const { tracks, vias, zones } = readBoard(text)
  expect([tracks.length, vias.length, zones.flatMap(({ fills }) => fills)]).toEqual([2, 1, []])
})

/**
 * Keeps 0.5 mm from the outline on both sides, which makes 29.5 its greatest x.
 */
const copper = '(filled_polygon (layer "F.Cu") (pts (xy 0.5 7) (xy 29.5 7) (xy 29.5 9.5) (xy 0.5 9.5)))'
const filled = ground('"F.Cu"', `(fill yes) (filled_areas_thickness no) ${copper}`)

test('filled areas follow the edge, but those of boards before KiCad 6 stay, which is told', async () => {
  const right = (text: string) =>
    Math.max(...readBoard(text).zones.flatMap(({ fills }) => fills.flatMap(({ points }) => points.map(([x]) => x))))
  const larger = { size: { width: 40, height: 10 } }
  // The edge moves from 30 to 40 and the copper with it, from 29.5 to about 39.5. A precision of 0
  // lets the result differ by less than 0.5.
  const now = await edit(board({ more: `${via} ${filled}` }), larger)
  expect([now.notes.slice(0, 1), right(now.text)]).toEqual([
    ['The board measures 40 x 10 mm.'],
    expect.closeTo(39.5, 0),
  ])
  const old = await edit(board({ version: 20171130, more: `${via} ${filled}` }), larger)
  expect([old.notes.at(-1), right(old.text)]).toEqual([expect.stringMatching(/areas of GND .* only KiCad/), 29.5])
})

test('an area that fills the board follows its edge, and one that lies beside it stays where it is', async () => {
  // Moves only the left corners of the outline, so the strip reaches from 25 to 30. The space in
  // the pattern spares "xy 0.5" of the filled copper. At a width of 29, the full area follows to
  // 29 and the strip still ends at 30.
  const strip = filled.replaceAll('xy 0 ', 'xy 25 ')
  const { text } = await edit(board({ more: `${filled} ${strip}` }), { size: { width: 29, height: 10 } })
  const rights = readBoard(text).zones.map(({ outlines }) => Math.max(...outlines.flat().map(([x]) => x)))
  expect(rights).toEqual([29, 30])
})

test.each([
  ['by its ends', '(start 28 0) (mid 29.414214 0.585786) (end 30 2)'],
  ['by its middle, as in older boards', '(start 28 2) (end 28 0) (angle 90)'],
])('a rectangle may have a round corner whose arc is written %s', async (_how, arc) => {
  // Four straight lines that leave the upper right corner open between (28, 0) and (30, 2). The
  // arc closes it with a radius of 2 about (28, 2). In the older form `start` is that centre and
  // `end` the first point of the arc.
  const ends = ['0 0) (end 28 0', '30 2) (end 30 10', '30 10) (end 0 10', '0 10) (end 0 0']
  const edge = [...ends.map((places) => `(gr_line (start ${places})`), `(gr_arc ${arc}`]
    .map((line) => `${line} (layer "Edge.Cuts") (width 0.1))`)
    .join(' ')
  // A dot doesn't match a line break, so only the line with the rectangle is replaced.
  const given = board().replace(/\(gr_rect.*/, edge)
  const { outline, box } = readBoard((await edit(given, { size: { width: 40, height: 12 } })).text)
  expect([outline.open, box.maxX, box.maxY]).toEqual([0, 40, 12])
})

test('an edge takes tracks away that nothing needs, and is refused where it would cut through others', async () => {
  const label = '(gr_text "Lamp" (at 27 8) (layer "F.SilkS") (effects (font (size 1 1) (thickness 0.15))))'
  const { text, notes } = await edit(board({ more: `${track('25 2', '29 2', '"F.Cu"', 1)} ${label}` }), {
    size: { width: 28, height: 10 },
  })
  expect([readBoard(text).tracks.length, ...notes.slice(1)]).toEqual([
    2,
    expect.stringContaining('no part needed are gone: 1.'),
    'Its new edge cuts off what is printed there: Lamp. Move it in KiCad.',
  ])
  // The track from 17 to 27 crosses the new edge at 20 and P2 needs it, so without `arrange` the
  // size is refused.
  await expect(edit(board(), { size: { width: 20, height: 10 } })).rejects.toThrow('cut off 1 tracks and vias (B)')
  // Spans 19 to 21 and so straddles the edge at 20. Moving parts can't help here, which is why
  // `arrange` is refused as well.
  const slot = '(gr_rect (start 19 1) (end 21 2) (layer "Edge.Cuts") (stroke (width 0.1)))'
  await expect(edit(board({ more: slot }), { size: { width: 20, height: 10 }, arrange: true })).rejects.toThrow(
    'cut off 1 cut-outs of the board. Choose a size',
  )
})

test('of tracks that the edge cuts off, the rest is known to lead nowhere', async () => {
  const corners = ['3 5', '3 9', '15 9', '28 9', '28 1', '15 1', '13 5']
  // Gives each track its own end as id, so the expected list can be read as places on the way.
  const way = corners
    .slice(1)
    .map((to, index) => track(corners[index]!, to, '"F.Cu"', 1).replace(/\)$/, ` (uuid "${to}"))`))
  // The three tracks that touch x = 28 go. That leaves '15 9' and '13 5' each without the
  // neighbour they led to. '3 9' still joins the pad of P1 to '15 9' and isn't listed.
  const { left } = await edit(board({ more: way.join(' ') }), { size: { width: 20, height: 10 }, arrange: true })
  expect(left).toEqual(['15 9', '13 5'])
})

test('no half of a track stays outside where copper may come up to the edge', async () => {
  // With a width of 0.25 this track covers y from 7.925 to 8.175. Its middle line lies inside the
  // new edge at 8.1 and part of its copper beyond, so looking at the ends alone would keep it.
  const along = board({ more: track('5 8.05', '9 8.05', '"F.Cu"', 1) })
  const changes = { size: { width: 30, height: 8.1 } }
  const { text } = await edit(along, changes, { min_copper_edge_clearance: 0 })
  expect(readBoard(text).tracks).toHaveLength(2)
})

test('no filled area reaches beyond a smaller edge, whether it fills the board or a part of it', async () => {
  const copper = (layer: string, left: number) =>
    `(fill yes) (filled_polygon (layer ${layer}) (pts (xy ${left} 1) (xy 29 1) (xy 29 9) (xy ${left} 9)))`
  // This area starts at x = 8 and so fills only a part of the board, on the other side.
  const part = ground('"B.Cu"', copper('"B.Cu"', 9)).replaceAll('(xy 0 ', '(xy 8 ')
  const { text } = await edit(board({ more: `${ground('"F.Cu"', copper('"F.Cu"', 1))} ${part}` }), {
    size: { width: 20, height: 10 },
    arrange: true,
  })
  const fills = readBoard(text).zones.map((zone) => bounds(zone.fills.map(({ points }) => flatten(points))))
  // Subtracting 0.1 and rounding to 19 accepts any right end from 18.6 up to just below 19.6, so
  // the copper has to stop short of the edge at 20 without shrinking much further.
  expect(fills.map(({ maxX }) => Math.round(maxX - 0.1))).toEqual([19, 19])
})

test('parts beyond a smaller edge move to where there is room, and only their tracks go', async () => {
  const size = { width: 20, height: 10 }
  const { text, notes } = await edit(board(), { size, arrange: true })
  const { parts, tracks, box } = readBoard(text)
  const [first, second, middle] = parts.map((one) => one.pads.map(({ x, y }) => [x, y]))
  expect([first, middle]).toEqual([
    [[3, 5]],
    [
      [13, 5],
      [17, 5],
    ],
  ])
  const [[x = 0, y = 0] = []] = second ?? []
  // The pad of P2 is 1 mm wide, so its middle has to stay more than 0.5 from the edge. It also has
  // to keep clear of the pad of R1 at (17, 5), which is as wide.
  expect([x < box.maxX - 0.5, Math.hypot(x - 17, y - 5) > 1, x > 14]).toEqual([true, true, true])
  expect([tracks.map(({ net }) => net), notes]).toEqual([
    ['A'],
    [
      'The board measures 20 x 10 mm.',
      `Moved inside: P2 to ${x}, ${y}.`,
      expect.stringMatching(/gone: 1\.$/),
      'Open now: B. Route the board.',
    ],
  ])
  // A locked part may not be moved, so the size is refused instead of leaving P2 outside.
  const locked = board().replace('(at 27 5)', '(at 27 5) (locked yes)')
  await expect(edit(locked, { size, arrange: true })).rejects.toThrow('locked: P2')
  await expect(edit(board(), { size: { width: 5, height: 2 }, arrange: true })).rejects.toThrow(
    /no room for .*circuit_build/,
  )
})
