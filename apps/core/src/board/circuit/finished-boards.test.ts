/*
 * Runs edits of parts, nets, sides, size, holes and tracks against sample KiCad projects and
 * checks that the board changes only where it was asked to. `design` wraps one project and offers
 * three kinds of edit on it; files go in through a `read` callback and results come back as text.
 * An edit doesn't alter the wrapped project, so a test that builds on an earlier result has to
 * pass that text and those files to a new `design`. `differences` then compares two board texts,
 * and many tests expect its exact list.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { child, type KicadList, type KicadNode, parse, serialize, val } from '@orvenix/common/kicad/tree'
import { apart, bounds, edges, type Point, rect } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { inSlices } from '../../base/jobs.ts'
import { checkPcb } from '../checks/check-pcb.ts'
import { checkSchematic } from '../checks/check-schematic.ts'
import { designRules } from '../pcb/rules.ts'
import { withOutlineEdit } from '../fit/outline-edit.ts'
import { type BoardPart, type BoardScene, readBoard } from '../pcb/scene.ts'
import { routedBoard } from '../route/routed-board.ts'
import { finished } from '../route/work.ts'
import { readSchematic } from '../schematic/schematic.ts'
import { flatten } from '../shapes.ts'
import { buildCircuit, type CircuitOrder } from './build-circuit.ts'
import { type BoardEdit, editBoard } from './edit-board.ts'
import { type DesignEdit, editDesign } from './edit-design.ts'

/**
 * Lookups that find nothing. Whatever symbols and footprints the tests ask for by name, such as
 * `Package_DIP:DIP-8_W7.62mm`, must therefore come from somewhere other than these three
 * functions.
 */
const libraries = {
  symbols: () => Promise.resolve(undefined),
  footprint: () => Promise.resolve(undefined),
  entries: () => Promise.resolve([]),
}

/** A board that somebody has drawn and routed, as a tool sees it. Some files may have changed since. */
function design(name: string, changed: (board: string) => string = (text) => text, since: Record<string, string> = {}) {
  // The slash at the end matters: without it, file names would resolve next to the project's
  // folder instead of inside it. A name may itself contain slashes, as `Weather
  // station/boards/sensor` does.
  const folder = new URL(`../../../samples/projects/${name}/`, import.meta.url)
  // Files in `since` win over those on disk, and a path found in neither gives undefined instead
  // of an error.
  const file = (path: string) =>
    since[path] ?? (existsSync(new URL(path, folder)) ? readFileSync(new URL(path, folder), 'utf8') : undefined)
  // `changed` sees the board after `since` has been applied, so `() => text` replaces the board
  // whatever `since` holds. Other files don't pass through it.
  const saved = changed(file('board.kicad_pcb') ?? '')
  // The board has to come from `saved` here. Through `file`, an edit would get the text without
  // what `changed` did to it.
  const read = (path: string) => Promise.resolve(path === 'board.kicad_pcb' ? saved : file(path))
  // An answer may come without the board among its files, for instance when there was nothing to
  // change. `text` is then the board as it was, so a test can compare it in either case.
  const told = ({ files, notes, left }: Awaited<ReturnType<typeof editDesign>>) => {
    return { text: files['board.kicad_pcb'] ?? saved, files, notes, left }
  }
  return {
    saved,
    // The defaults stand before the spread, so a test names only what it asks for and its own
    // values win.
    edit: async (edit: Partial<DesignEdit>) =>
      told(await editDesign({ parts: [], remove: [], names: {}, ...edit }, read, libraries)),
    // With a fixed date, the order doesn't depend on the day on which the tests run.
    build: async (order: Partial<CircuitOrder>) =>
      told(await buildCircuit({ date: '2027-01-01', parts: [], remove: [], ...order }, read, libraries)),
    change: async (edit: Partial<BoardEdit>) =>
      told(await editBoard({ widths: [], unroute: [], deadEnds: false, sides: [], ...edit }, read)),
  }
}

/** The nets of some parts by the pads that they join, whatever they are called. */
function joined(parts: BoardPart[], isMeant: (ref: string) => boolean = () => true) {
  // Net names serve only as keys here and are dropped at the end, so a net that was merely renamed
  // gives the same result. Pads without a net are left out. If R1.1 and R2.1 share a net, their
  // entry is "R1.1,R2.1".
  const nets = new Map<string, string[]>()
  for (const { ref, pads } of parts)
    for (const { number, net } of pads)
      if (net && isMeant(ref)) nets.set(net, [...(nets.get(net) ?? []), `${ref}.${number}`])
  // Sorting makes the order of the nets irrelevant. Pads within a net keep the order in which the
  // board lists them, so two boards match only if that order is the same.
  return [...nets.values()].map(String).toSorted()
}

/** What is different on a board, and which errors the check finds more often. */
async function differences(before: string, after: string): Promise<string[]> {
  const [old, now] = [readBoard(before), readBoard(after)]
  // Keyed by reference: of parts that share one, the last would stand for all of them.
  const parts = new Map(now.parts.map((part) => [part.ref, part]))
  const known = new Set(old.parts.map(({ ref }) => ref))
  // Position, angle and side are compared exactly, without tolerance. A part that is turned over
  // in place counts as moved, too.
  const place = ({ x, y, angle, flipped }: BoardPart) => String([x, y, angle, flipped])
  const changed = old.parts.flatMap((part) => {
    const same = parts.get(part.ref)
    if (!same) return [`${part.ref} is gone`]
    return [
      ...(same.value === part.value ? [] : [`${part.ref} is ${same.value}`]),
      ...(place(same) === place(part) ? [] : [`${part.ref} has moved`]),
    ]
  })
  // Nets are compared only between parts that are on both boards. Otherwise a new lamp on VBUS, or
  // a part that was removed, would show up as a change of nets.
  const areBoth = (ref: string) => known.has(ref) && parts.has(ref)
  // Tracks and vias are matched by their whole content, so one that was shifted or otherwise
  // rewritten counts as lost. Copper that was added is not reported.
  const copper = new Set([...now.tracks, ...now.vias].map(({ node }) => JSON.stringify(node)))
  const lost = [...old.tracks, ...old.vias].filter(({ node }) => !copper.has(JSON.stringify(node)))
  // Index 0 holds the errors of the old board and index 1 those of the new one. Each board is
  // checked with rules read from its own content, and anything below the severity of an error is
  // ignored.
  const faults = await Promise.all(
    [old, now].map(async (scene) => {
      const { violations, unconnected } = await finished(checkPcb(scene, designRules(scene.root, {})))
      return [...violations, ...unconnected].filter(({ severity }) => severity === 'error').map(({ type }) => type)
    }),
  )
  // Faults that a sample already has don't count: a type is reported only if it occurs more often
  // than before. Two clearance errors that become three give one entry, and two that stay two give
  // none.
  const count = (index: number, type: string) => faults[index]!.filter((one) => one === type).length
  // Tests rely on this order: changes to old parts, new parts, nets, lost copper, outline, then
  // types of errors.
  return [
    ...changed,
    ...now.parts.flatMap(({ ref }) => (known.has(ref) ? [] : [`${ref} is new`])),
    ...(String(joined(old.parts, areBoth)) === String(joined(now.parts, areBoth)) ? [] : ['nets']),
    ...(lost.length > 0 ? [`less copper of ${[...new Set(lost.map(({ net }) => net))].join()}`] : []),
    ...(JSON.stringify(old.outline) === JSON.stringify(now.outline) ? [] : ['outline']),
    ...new Set(faults[1]!.filter((type) => count(1, type) > count(0, type))),
  ]
}

/**
 * The supply is the net that the added lamp is connected to, so it must exist under this name in
 * the project.
 */
const BOARDS: [name: string, part: string, supply: string][] = [
  ['USB timer', 'R7', 'VBUS'],
  ['Weather station/boards/sensor', 'C1', '+3V3'],
  ['Weather station/boards/controller', 'R1', '+3V3'],
]

/**
 * Pins are listed by position, so D90 has GND on its first pin. POWER_LIGHT ties the two parts
 * together; on the board this net goes by another name, `Net-(D90-A)`, as the test with the
 * keepout areas expects.
 */
const lamp = (supply: string) => [
  { ref: 'R90', value: '1k', block: 'Power light', pins: [supply, 'POWER_LIGHT'] },
  { ref: 'D90', value: 'red LED', pins: ['GND', 'POWER_LIGHT'] },
]

// The three edits each start from the saved board, not from one another's result.
test.each(BOARDS)('%s: what was not asked for stays as it was', async (name, ref, supply) => {
  const { saved, edit, build } = design(name)
  const valued = await edit({ parts: [{ ref, value: '5K6' }] })
  expect(await differences(saved, valued.text)).toEqual([`${ref} is 5K6`])
  const removed = await edit({ remove: [ref] })
  // Tracks that led to the part may go with it, so lost copper is accepted here. Any other
  // difference still fails the test.
  const others = (await differences(saved, removed.text)).filter((one) => !one.startsWith('less copper'))
  expect(others).toEqual([`${ref} is gone`])
  const added = await build({ parts: lamp(supply) })
  // The new parts are placed but not routed, hence the one new type of error. That VBUS or +3V3
  // gains two pads is no change of nets, since neither part was on the board before.
  expect(await differences(saved, added.text)).toEqual(['R90 is new', 'D90 is new', 'unconnected_items'])
  expect(added.notes).toContainEqual(expect.stringMatching(/^Open now: /))
})

/** Where a board has no copper of parts and tracks, and no edge, for some millimetres around. */
function freePlace({ box, parts, tracks, vias, outline }: BoardScene): { x: number; y: number } {
  // A via counts as its centre and a track as the box around its points, without their widths. The
  // distance of 1.5 has to cover that: a hole of diameter 1 takes 0.5 of it, which leaves 1 for
  // half the copper's width and the clearance.
  const taken = [
    ...parts.map((part) => part.box),
    ...[...tracks.map(({ points }) => flatten(points)), ...vias.map(({ x, y }): Point[] => [[x, y]])].map((way) =>
      bounds([way]),
    ),
    ...outline.loops.flatMap(edges).map((edge) => bounds([edge])),
  ]
  // Tries points on a grid of 0.5 mm, column by column from the left, and takes the first that
  // fits. The same board therefore gives the same place each time.
  for (let x = box.minX; x < box.maxX; x += 0.5)
    for (let y = box.minY; y < box.maxY; y += 0.5)
      if (taken.every((other) => apart({ minX: x, minY: y, maxX: x, maxY: y }, other, 1.5))) return { x, y }
  throw new Error('There is no free place.')
}

test.each(BOARDS)('%s: sides, size, holes and routing change nothing else', async (name, reference) => {
  const { saved, change } = design(name)
  const scene = readBoard(saved)
  const { minX, minY, maxX, maxY } = scene.box
  const back = await change({ sides: [{ reference, side: 'back' }] })
  // The move comes first because `differences` lists changes to parts before errors. Which further
  // errors appear differs by board, so only the open connections are required.
  const [moved, ...faults] = await differences(saved, back.text)
  expect([moved, faults.includes('unconnected_items')]).toEqual([`${reference} has moved`, true])
  expect(back.notes).toContainEqual(expect.stringMatching(/^Open now: /))
  // Turning the part back must restore everything, so the first turn may neither shift it for good
  // nor take away tracks.
  const again = design(name, () => back.text).change({ sides: [{ reference, side: 'front' }] })
  expect(await differences(saved, (await again).text)).toEqual([])

  // These samples have no dead ends, so the answer must hold no files at all, not even an
  // unchanged board.
  expect((await change({ deadEnds: true })).files).toEqual({})
  // Rounded to hundredths, to drop the remainder that subtracting two decimal numbers can leave.
  // The height is meant to stay as it is in both calls below.
  const height = Math.round((maxY - minY) * 100) / 100
  const larger = await change({ size: { width: maxX - minX + 2, height } })
  expect(await differences(saved, larger.text)).toEqual(['outline'])
  // At 60 % of the width there is no room for what is on the board, so the edit has to fail rather
  // than cut parts off.
  await expect(change({ size: { width: (maxX - minX) * 0.6, height } })).rejects.toThrow('cut off')

  // A drilled hole is part of the outline, which is why that is the one difference expected.
  const hole = { ...freePlace(scene), diameter: 1 }
  const drilled = await withOutlineEdit(saved, { holes: [hole] }, {})
  expect([await differences(saved, drilled.text), drilled.notes]).toEqual([['outline'], []])
  // The runner for the routing steps does nothing but reject. A board that is already routed must
  // come back letter for letter without any result from it.
  const routed = await routedBoard(saved, designRules(scene.root, {}), randomUUID, () =>
    Promise.reject(new Error('no')),
  )
  expect(routed.text).toBe(saved)
})

/** As boards are that were made with an older version of KiCad: nets have names after other pins. */
const older = (text: string) => text.replaceAll(/"Net-\((\w+)-\w+\)"/g, '"Net-($1-Pad9)"')
/**
 * `(property "Value" "5K6"` becomes `(fp_text value "5K6"`; only the opening words change, and the
 * rest of the entry stays as it was.
 */
const withoutFields = (text: string) =>
  text.replaceAll('(property "Value"', '(fp_text value').replaceAll('(property "Reference"', '(fp_text reference')

/** Since KiCad 10, nets have no numbers. */
function withoutNumbers(text: string) {
  // The line break and exactly two spaces pick out the declarations at the top level, not the nets
  // inside pads. The names keep their quotation marks, so they can be inserted as they are.
  const names = new Map([...text.matchAll(/\n  \(net (\d+) (".*?")\)/g)].map(([, number, name]) => [number, name]))
  // The declarations must go first, or the second step would rewrite them as well. If net 3 is
  // VBUS, both `(net 3)` on a track and `(net 3 "VBUS")` on a pad become `(net "VBUS")`. The
  // separate `net_name` lines then have no further use.
  return text
    .replaceAll(/\n  \(net \d+ ".*?"\)/g, '')
    .replaceAll(/\(net (\d+)(?: ".*?")?\)/g, (_, number: string) => `(net ${names.get(number)})`)
    .replaceAll(/\n\s+\(net_name ".*?"\)/g, '')
}

test.each([
  ['with older names of nets', older, '(property "Value" "5K6"'],
  ['whose parts have no fields, as in KiCad 6', withoutFields, '(fp_text value "5K6"'],
  ['of KiCad 10', withoutNumbers, '(property "Value" "5K6"'],
])('a new value changes one line of a board %s', async (_what, changed, line) => {
  const { saved, edit } = design('USB timer', changed)
  const { text, notes } = await edit({ parts: [{ ref: 'R7', value: '5K6' }] })
  const lines = saved.split('\n')
  // Compares line by line at the same index. An inserted line would shift all that follow, so a
  // single entry also shows that nothing was added or reformatted before the end.
  const others = text.split('\n').flatMap((one, index) => (one === lines[index] ? [] : [one.trim()]))
  expect([others, notes]).toEqual([[line], []])
})

test('a part that goes takes along only the tracks that led to it, and a net keeps its name', async () => {
  const { saved, edit } = design('USB timer', older)
  const { text, notes } = await edit({ remove: ['R7'] })
  // Leaving R7 out of the old board gives the nets that should remain. The pads of the other parts
  // must still be joined just as before.
  expect(joined(readBoard(text).parts)).toEqual(joined(readBoard(saved).parts, (ref) => ref !== 'R7'))
  const [before, after] = [saved, text].map(readBoard).map(({ tracks, vias }) => tracks.length + vias.length)
  // The number in the note must agree with the tracks and vias that are really missing, so it is
  // counted from the boards instead of being written down here.
  const gone = (before ?? 0) - (after ?? 0)
  expect(gone).toBeGreaterThan(0)
  expect(notes).toEqual([
    'These pins lead nowhere now: D3 2.',
    `Tracks and vias that led only there are gone: ${gone}.`,
  ])
})

test.each([
  ['a board', older],
  ['a board of KiCad 10', (text: string) => withoutNumbers(older(text))],
])('on %s, a pin gets another net, and the answer tells that it is open', async (_what, changed) => {
  const { text, notes } = await design('USB timer', changed).edit({ parts: [{ ref: 'R7', pins: { 1: 'VBUS' } }] })
  const pads = readBoard(text)
    .parts.find(({ ref }) => ref === 'R7')
    ?.pads.map(({ net }) => net)
  // Only pin 1 was named in the edit. Pin 2 must keep its net, under the older name and not one
  // made anew from the sheet.
  expect(pads).toEqual(['VBUS', 'Net-(D3-Pad9)'])
  expect(notes).toEqual([
    expect.stringMatching(/^Tracks and vias that led only there are gone/),
    'Open now: VBUS. Route the board.',
  ])
})

test.each([
  [
    'tracks that a larger footprint comes too near to are laid anew',
    'R5',
    'Resistor_SMD:R_0805_2012Metric',
    /clearance|short|dangling/,
  ],
  ['tracks to where pads have been go', 'U1', 'Package_DIP:DIP-8_W7.62mm', /dangling/],
])('%s once the board is routed', async (_what, ref, footprint, meant) => {
  const { text, left } = await design('USB timer').edit({ parts: [{ ref, footprint }] })
  // Read from the board after the edit, and used both for the check and for the routing, so that
  // the two can't disagree on clearances.
  const rules = designRules(readBoard(text).root, {})
  const faults = async (board: string) =>
    (await finished(checkPcb(readBoard(board), rules))).violations.filter(({ type }) => meant.test(type)).length
  // Makes sure that the new footprint does cause faults of the kind in question; without it, a
  // zero at the end would prove nothing.
  expect(await faults(text)).toBeGreaterThan(0)
  // The routing steps really run here, with a signal that is never aborted. The type is that of
  // the steps which `routedBoard` hands to its fourth argument.
  const run = (steps: Parameters<Parameters<typeof routedBoard>[3]>[0]) => inSlices(steps, new AbortController().signal)
  expect(await faults((await routedBoard(text, rules, randomUUID, run, new Set(left))).text)).toBe(0)
})

test('a new part may have the footprint of another one, which no library knows, also from the back', async () => {
  const mine = (text: string) => text.replace(/PinHeader_1x06_P2.54mm_Vertical"/, 'Mine"')
  const back = await design('USB timer', mine).change({ sides: [{ reference: 'J3', side: 'back' }] })
  // Null leaves a pin without a net, here the third and fourth. The expected list below has false
  // in the same two places.
  const pins = ['VBUS', 'GND', null, null, 'VBUS', 'GND']
  const another = { ref: 'J9', value: 'ISP', block: 'Second', footprint: 'Connector_PinHeader_2.54mm:Mine', pins }
  const { parts } = readBoard((await design('USB timer', () => back.text).build({ parts: [another] })).text)
  const [one, two] = ['J3', 'J9'].map((name) => parts.find(({ ref }) => ref === name)!)
  // Distances from the first pad stay the same when a part is moved, turned or mirrored, so J3 on
  // the back can be compared with J9 on the front. For a row with a pitch of 2.54, they run from
  // 2.540 to 12.700. The side is checked separately.
  const shape = ({ pads: [first, ...others] }: BoardPart) =>
    others.map(({ number, x, y }) => [number, Math.hypot(x - first!.x, y - first!.y).toFixed(3)])
  expect(shape(two!)).toEqual(shape(one!))
  expect([two!.flipped, two!.pads.map(({ net }) => net !== '')]).toEqual([
    false,
    [true, true, false, false, true, true],
  ])
})

test('a new plug takes what room the edges of a finished board have left', async () => {
  const plug = { ref: 'J90', footprint: 'Connector_PinHeader_2.54mm:PinHeader_1x06_P2.54mm_Vertical' }
  const { text, notes } = await design('USB timer').build({ parts: [{ ...plug, pins: ['VBUS', 'GND'] }] })
  const { parts, box } = readBoard(text)
  const { minX, minY, maxX, maxY } = parts.find(({ ref }) => ref === 'J90')!.box
  // The gaps to the four sides of the board's box. None below zero means that the plug lies
  // inside, and a smallest one under 1 means that it stands at an edge.
  const far = [minX - box.minX, minY - box.minY, box.maxX - maxX, box.maxY - maxY]
  expect([notes[0], far.every((gap) => gap >= 0), Math.min(...far) < 1]).toEqual([
    'J90 came onto the board. All else is where it was.',
    true,
    true,
  ])
})

test('a hole for a screw stands on a round board, not in the corner of the square around it', async () => {
  // A circle around 25, 25 with radius 25, so the square around it runs from 0 to 50 and its
  // corners lie off the board.
  const round = `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
    (gr_circle (center 25 25) (end 50 25) (stroke (width 0.1) (type solid)) (layer "Edge.Cuts")))`
  const hole = { ref: 'H1', footprint: 'MountingHole:MountingHole_3.2mm_M3' }
  const read = (path: string) => Promise.resolve(path === 'board.kicad_pcb' ? round : undefined)
  const { files } = await buildCircuit({ date: '2027-01-01', parts: [hole], remove: [] }, read, libraries)
  // If no part was placed, the default of 0, 0 is about 35.4 from the centre, and the check below
  // fails.
  const [{ x, y } = { x: 0, y: 0 }] = readBoard(files['board.kicad_pcb'] ?? '').parts
  // With a drill of 3.2 mm, a centre 23 away reaches 24.6, still within the radius of 25.
  expect(Math.hypot(x - 25, y - 25)).toBeLessThan(23)
})

test('of marks that share a reference, only the one that is meant goes', async () => {
  const mark = (x: number) =>
    `(footprint "Logo" (layer "F.Cu") (at ${x} 1) (property "Reference" "G***" (at 0 0) (layer "F.SilkS")))`
  // Cuts off the parenthesis that closes the board, puts in both marks and closes it again. They
  // differ only in x, which tells below which one is left.
  const marked = design('USB timer', (board) => board.replace(/\)\s*$/, `${mark(1)}${mark(2)})`))
  await expect(marked.edit({ remove: ['G***'] })).rejects.toThrow('This board has 2 parts called G***: say "G*** (1)"')
  const { text } = await marked.edit({ remove: ['G*** (1)'] })
  expect(readBoard(text).parts.flatMap(({ ref, x }) => (ref === 'G***' ? [x] : []))).toEqual([2])
})

test('a part is found by its reference in small letters, too', async () => {
  const { text, files } = await design('USB timer').build({ parts: lamp('VBUS') })
  const changes = { parts: [{ ref: 'r90', value: '2k' }], remove: ['d90'] }
  // The board comes from `text` and the sheets from `files`. Both are needed, or the sheets on
  // disk would know nothing of R90 and D90.
  const now = await design('USB timer', () => text, files).build(changes)
  const found = readBoard(now.text).parts.filter(({ ref }) => ref.endsWith('90'))
  expect(found.map(({ ref, value }) => [ref, value])).toEqual([['R90', '2k']])
})

test('new parts keep off what a board shows in print', async () => {
  const build = async (changed?: (text: string) => string) => {
    const { text } = await design('USB timer', changed).build({ parts: lamp('VBUS') })
    const { parts, texts } = readBoard(text)
    return { texts, lamp: parts.filter(({ ref }) => /^[RD]90$/.test(ref)) }
  }
  // A first run without the label shows where a lamp part would go. The label is then printed on
  // that very spot, so the second run has to give way.
  const [{ x, y } = { x: 0, y: 0 }] = (await build()).lamp
  // Ends with one parenthesis more than the text needs. It closes the board, whose own last one is
  // cut off below.
  const label = `(gr_text "TIMER" (at ${x} ${y}) (layer "F.SilkS") (effects (font (size 1 1) (thickness 0.15)))))`
  const now = await build((text) => text.trimEnd().slice(0, -1) + label)
  const prints = now.texts.flatMap(({ layer, points }) => (layer === 'F.SilkS' ? [bounds([flatten(points)])] : []))
  // `every` is true for an empty list, so the number of prints is checked as well.
  expect([prints.length > 5, now.lamp.map(({ box }) => prints.every((print) => apart(print, box)))]).toEqual([
    true,
    [true, true],
  ])
})

test.each(['footprints', 'pads'])('new parts stand farther away where a board wants no %s', async (kind) => {
  const { minX, minY, maxX, maxY } = readBoard(design('USB timer').saved).box
  const rightHalf = rect([(minX + maxX) / 2, minY], [maxX, maxY]).map(([x, y]) => `(xy ${x} ${y})`)
  // As with the label, the last parenthesis closes the board. The area covers the right half of
  // the board's box on the front.
  const area = `(zone (layer "F.Cu") (keepout (${kind} not_allowed)) (polygon (pts ${rightHalf.join(' ')}))))`
  const { notes } = await design('USB timer', (text) => text.trimEnd().slice(0, -1) + area).build({
    parts: lamp('VBUS'),
  })
  // The whole list is compared, so any further note about the placement would fail the test.
  expect(notes).toEqual([
    'R90, D90 came onto the board. All else is where it was.',
    'Open now: VBUS, Net-(D90-A). Route the board.',
  ])
})

test('a sheet that stands several times is changed in KiCad, and the board follows', async () => {
  const top = readFileSync(new URL('../../../samples/projects/USB timer/board.kicad_sch', import.meta.url), 'utf8')
  // Takes everything from the first sheet up to the list of instances. The line break after
  // `(sheet` keeps the pattern from starting at `(sheet_instances` itself.
  const [sheet = ''] = /\n {2}\(sheet\n[^]*?(?=\n {2}\(sheet_instances)/.exec(top) ?? []
  // The copy gets an f as the first character of its first uuid, so that the two sheets don't
  // share an identity.
  const twice = { 'board.kicad_sch': top.replace(sheet, sheet + sheet.replace(/(uuid ")./, '$1f')) }
  // The board's value is made to differ from the sheets', so the second edit below has something
  // to deal with although it asks for no change to D1.
  const { edit } = design('USB timer', (text) => text.replace('"Value" "100nF"', '"Value" "10nF"'), twice)
  const ref = 'D1'
  await expect(edit({ parts: [{ ref, value: 'blue' }] })).rejects.toThrow(/several sheets.*schematic_edit/)
  expect((await edit({ parts: [{ ref }] })).notes).toEqual([])
})

test('a part that becomes another one is not ordered as the old one, and holes without a symbol change, too', async () => {
  const { edit } = design('USB timer')
  const fields = { MPN: 'ERJ-3EKF1001V', Manufacturer: 'Panasonic' }
  const numbered = await edit({ parts: [{ ref: 'R7', fields }] })
  const since = design('USB timer', () => numbered.text, numbered.files)
  const told = async (change: object) => (await since.edit({ parts: [{ ref: 'R7', value: '5K6', ...change }] })).notes
  // A new value with the old order number would get the wrong part delivered, so the note names
  // the fields that were kept.
  expect(await told({})).toEqual([expect.stringMatching(/^R7 .*MPN ERJ-3EKF1001V, Manufacturer Panasonic\./)])
  // Giving a new number and emptying the manufacturer settles both fields, and no note is left.
  expect(await told({ fields: { MPN: 'ERJ-3EKF5601V', Manufacturer: '' } })).toEqual([])
  const unlisted = Object.entries(numbered.files).map(([path, text]) => [
    path,
    text.replaceAll('(in_bom yes)', '(in_bom no)'),
  ])
  const left = await design('USB timer', undefined, Object.fromEntries(unlisted)).edit({
    parts: [{ ref: 'R7', fields }],
  })
  expect(left.notes).toEqual([expect.stringMatching(/^On no parts list.*: R7\./)])

  const hole = { ref: 'H1', footprint: 'MountingHole:MountingHole_3.2mm_M3' }
  const { text } = await edit({ parts: [hole] })
  const drills = (board: string) => readBoard(board).parts.find(({ ref }) => ref === 'H1')?.pads[0]?.hole
  // H1 was on the sample board already; the edit has to exchange its footprint, which shows in the
  // size of the drill.
  expect(drills(text)).not.toEqual(drills(numbered.text))
})

test('who changes a part to one that its package doesn’t hold is told, and a new one is refused', async () => {
  const switchIn = (name: string) => {
    const footprint = `Package_TO_SOT_SMD:${name}`
    return { ref: 'Q90', symbol: 'n-channel mosfet', footprint, pins: { G: 'VBUS', S: 'GND', D: 'VBUS' } }
  }
  const [small, large] = [switchIn('SOT-23'), switchIn('SOT-223-3_TabPin2')]
  // The message lists the pins that the part really has in its package. For a new part this is an
  // error, while the change below goes through and only adds a note.
  await expect(design('USB timer').build({ parts: [large] })).rejects.toThrow('1 G, 2 S, 3 D')
  const { text, files } = await design('USB timer').build({ parts: [small] })
  const change = { ref: 'Q90', footprint: large.footprint }
  const { notes } = await design('USB timer', () => text, files).edit({ parts: [change] })
  expect(notes).toContainEqual(expect.stringContaining('1 G, 2 S, 3 D'))
  // Whoever has chosen such a footprint isn't asked again.
  const reserve = { ref: 'C90', value: '47uF', pins: ['VBUS', 'GND'] }
  const chosen = await design('USB timer').build({
    parts: [{ ...reserve, footprint: 'Capacitor_SMD:C_0603_1608Metric' }],
  })
  // This order leaves the footprint out. The same text means that the chosen one stays and the
  // part isn't placed again.
  const again = await design('USB timer', () => chosen.text, chosen.files).build({ parts: [reserve] })
  expect(again.text).toBe(chosen.text)
  const stronger = await design('USB timer').edit({ parts: [{ ref: 'R7', value: '10R 2W' }] })
  expect(stronger.notes).toEqual([
    'R7 needs another footprint: 10R 2W is hardly ever made as small as Resistor_SMD:R_0603_1608Metric.',
  ])
})

test('another supply in the place of a regulator leaves no fault on the sheet, and neither does the way back', async () => {
  const name = 'Weather station/boards/controller'
  // Does two things: it fails if the check finds any violation on a sheet, and it returns how many
  // symbols of each supply the first sheet has.
  const suppliesOf = async (files: Record<string, string>) => {
    const { sheets, ...rest } = await readSchematic((path) => Promise.resolve(files[path]))
    expect(checkSchematic({ sheets, ...rest }).flatMap(({ violations }) => violations)).toEqual([])
    return ['+5V', '+3V3', 'PWR_FLAG'].map((net) => sheets[0]!.symbols.filter(({ value }) => value === net).length)
  }
  // Without the regulator, the plug feeds +3V3 directly. No symbol of +5V may be left over, since
  // nothing uses that net any more.
  const without = await design(name).edit({ remove: ['U2', 'C1'], parts: [{ ref: 'J1', pins: { 1: '+3V3' } }] })
  expect(await suppliesOf(without.files)).toEqual([0, 10, 2])
  const back = await design(name, () => without.text, without.files).edit({
    parts: [{ ref: 'J1', pins: { 1: '+5V' } }],
  })
  const pins = { '1 GND': 'GND', '2 OUT': '+3V3', '3 IN': '+5V' }
  const regulator = { ref: 'U2', value: 'MCP1700', footprint: 'Package_TO_SOT_SMD:SOT-23', pins }
  const whole = await design(name, () => back.text, back.files).build({ parts: [regulator] })
  // The counts don't matter here; the call is made for the check inside it.
  await suppliesOf(whole.files)
})

test('a net that gets a name has it on the whole board, and all else stays', async () => {
  const { saved, edit } = design('USB timer', older)
  const { text, files, notes } = await edit({ names: { 'D1 2': 'LAMP' } })
  // The net lies on a sheet of its own, so its name on the board gets the path in front. Comparing
  // with a plain replacement shows that not a character changed elsewhere.
  expect(text).toBe(saved.replaceAll('Net-(D1-Pad9)', '/Power/LAMP'))
  expect([notes, Object.keys(files)]).toEqual([[], ['power.kicad_sch', 'board.kicad_pcb']])
})

test('a net goes by the name that the board gives it, too', async () => {
  const edit = design('USB timer', older).edit({ parts: [{ ref: 'R6', pins: { 1: 'Net-(J2-Pad9)' } }] })
  await expect(edit).rejects.toThrow(/has no name on the sheet. Give it one: "names": {"Q1 3"/)
})

test('parts that somebody else has drawn are not arranged anew', async () => {
  const { build } = design('USB timer')
  await expect(build({ arrange: true, size: { width: 60, height: 35 } })).rejects.toThrow(/pcb_place.*pcb_edit/)
  const { text, files } = await build({ parts: lamp('VBUS') })
  // The board added to comes in through `files` here, as `changed` isn't given. Only the two parts
  // that the tool placed itself may move.
  const arranged = await design('USB timer', undefined, files).build({ arrange: true })
  const isOurs = (one: string) => /^[RD]90 has moved$/.test(one)
  expect((await differences(text, arranged.text)).filter((one) => !isOurs(one))).toEqual([])
})

test('a current for which no track is wide enough is named', async () => {
  const { notes } = await design('USB timer').build({ amps: { VBUS: 20 } })
  expect(notes).toContainEqual(expect.stringMatching(/^VBUS carries 20 A: .* 18.8 mm/))
})

test('pins that are fed although nothing says so get flags, and the ERC is content', async () => {
  const name = 'Weather station/boards/controller'
  const drawn = readFileSync(new URL(`../../../samples/projects/${name}/board.kicad_sch`, import.meta.url), 'utf8')
  // Looks at the items directly on the sheet. The definition of the flag in the sheet's own
  // library is nested deeper and stays.
  const isFlag = (item: KicadNode) =>
    item[0] === 'symbol' && val(child(item as KicadList, 'lib_id')?.[1]) === 'power:PWR_FLAG'
  const bare = serialize(parse(drawn).filter((item) => !isFlag(item)) as KicadList)
  // Answers each path with the same text, which works because this project is read from one sheet.
  const faults = async (text?: string) => {
    const found = checkSchematic(await readSchematic(() => Promise.resolve(text)))
    return found.flatMap(({ violations }) => violations.map(({ type }) => type))
  }
  // Makes sure that the flags were needed: without them, two nets have no source that the check
  // knows of.
  expect(await faults(bare)).toEqual(['power_pin_not_driven', 'power_pin_not_driven'])
  const feed = ['J1 1', 'C1 1', 'J1 2'] // two of them are on one net
  const { files } = await design(name, undefined, { 'board.kicad_sch': bare }).edit({ feed })
  expect(await faults(files['board.kicad_sch'])).toEqual([])
  // Asking for the same again must not add a second set of flags.
  const again = await design(name, undefined, files).edit({ feed })
  expect(again.files['board.kicad_sch']).toBe(files['board.kicad_sch'])
})
