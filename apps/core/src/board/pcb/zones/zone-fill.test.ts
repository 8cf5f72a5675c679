import { encloses, type Point } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { flatten } from '../../shapes.ts'
import { designRules } from '../rules.ts'
import { readBoard } from '../scene.ts'
import { fillZones } from './zone-fill.ts'

const square = (from: number, to: number) =>
  `(polygon (pts (xy ${from} ${from}) (xy ${to} ${from}) (xy ${to} ${to}) (xy ${from} ${to})))`
const keptFree = (rule: string) => `(zone (layer "F.Cu") (keepout (${rule} not_allowed)) ${square(8, 12)})`
const part = (...content: string[]) =>
  `(footprint "F" (layer "F.Cu") (at 10 10) (property "Reference" "J1") ${content.join(' ')})`
const pad = (net: string, more = '') =>
  part(`(pad 1 smd rect (at 0 0) (size 2 2) (layers "F.Cu") (net "${net}") ${more})`)
/** Copper of another net on all sides of a pad but one. */
const walls = ['8.2 8.2) (end 8.2 11.8', '8.2 8.2) (end 13 8.2', '8.2 11.8) (end 13 11.8']
  .map((ends) => `(segment (start ${ends}) (width 0.5) (layer "F.Cu") (net "A"))`)
  .join(' ')
const hole = '(pad "" np_thru_hole circle (at 0 0) (size 2 2) (drill 2) (layers "*.Cu"))'
const slot = `(pad 1 thru_hole oval (at 0 0) (size 2 4) (drill oval 1 3) (layers "*.Cu") (remove_unused_layers yes)
  (keep_end_layers no) (net "A"))`

const margin = '(gr_line (start 10 8) (end 10 12) (stroke (width 0.1)) (layer "Margin"))'

/** A zone of GND from 0 to 20 in both directions, with something at its middle; then a place in it. */
test.each<[what: string, middle: string, place: Point, isFilled: boolean]>([
  ['its whole area', '', [1, 1], true],
  ['a corner that is to be round', '', [0.2, 0.2], false],
  ['a hole in its outline', square(8, 12), [10, 10], false],
  ['an area without copper', keptFree('copperpour'), [10, 10], false],
  ['an area without tracks', keptFree('tracks'), [10, 10], true],
  ['beside a margin of the board', margin, [10.5, 10], false],
  ['farther from it', margin, [10.6, 10], true],
  ['beside a pad of another net', pad('A'), [11.1, 10], false],
  ['farther from it', pad('A'), [11.4, 10], true],
  ['beside a hole', part(hole), [11.4, 10], true],
  ['beside a hole that wants more room', part(hole, '(clearance 1)'), [11.9, 10], false],
  ['at the end of a slot that has no copper here', part(slot), [10, 11.6], false],
  ['between its own pad and the spokes', pad('GND'), [11.25, 10.7], false],
  ['the spokes', pad('GND'), [11.25, 10], true],
  ['the only spoke that has room', `${pad('GND')} ${walls}`, [11.25, 10], true],
  ['around its own pad that is joined on all sides', pad('GND', '(zone_connect 2)'), [11.25, 10.7], true],
])('%s', async (_what, middle, place, isFilled) => {
  const isCutOut = middle.startsWith('(polygon')
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (27 "Margin" user))
    (segment (start 2 18) (end 3 18) (width 0.2) (layer "F.Cu") (net "GND"))
    (zone (net "GND") (layer "F.Cu") (min_thickness 0.25) (connect_pads (clearance 0.2))
      (fill yes (thermal_gap 0.5) (thermal_bridge_width 0.5) (smoothing fillet) (radius 1))
      ${square(0, 20)} ${isCutOut ? middle : ''})
    ${isCutOut ? '' : middle})`)
  const [fills = []] = (await fillZones(scene, designRules(scene.root))).values()
  expect(fills.some(({ points }) => encloses(flatten(points), place))).toBe(isFilled)
})

test('areas without a pad of their own stay where they touch others of their net, also narrow ones with round corners', async () => {
  const zone = (left: number, top: number, right: number, bottom: number) =>
    `(zone (net "GND") (layer "F.Cu") (min_thickness 0.25) (connect_pads (clearance 0.5))
      (fill yes (smoothing fillet) (radius 2))
      (polygon (pts (xy ${left} ${top}) (xy ${right} ${top}) (xy ${right} ${bottom}) (xy ${left} ${bottom}))))`
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
    (segment (start 2 5) (end 3 5) (width 0.2) (layer "F.Cu") (net "GND"))
    ${zone(0, 0, 10, 10)} ${zone(10, 4, 20, 6)} ${zone(18, 0, 20, 20)} ${zone(25, 0, 30, 10)})`)
  const fills = await fillZones(scene, designRules(scene.root))
  expect(scene.zones.map((one) => fills.get(one)?.length ?? 0)).toEqual([1, 1, 1, 0])
})

test('a zone makes room for one that goes first, also beside the place where that has got copper back', async () => {
  const box = (tag: string, left: number, right: number) =>
    `(${tag} (pts (xy ${left} 0) (xy ${right} 0) (xy ${right} 10) (xy ${left} 10)))`
  const zone = (net: string, priority: number, left: number, right: number) =>
    `(segment (start ${left + 2} 5) (end ${left + 3} 5) (width 0.2) (layer "F.Cu") (net "${net}"))
    (zone (net "${net}") (layer "F.Cu") (priority ${priority}) (min_thickness 0.25) (connect_pads (clearance 0.5))
      (filled_areas_thickness no) (fill yes) ${box('polygon', 0, 20)}
      ${box('filled_polygon (layer "F.Cu")', left, right)})`
  // Where something has stood between them, the first one comes back.
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
    ${zone('VCC', 1, 0, 10)} ${zone('GND', 0, 10.5, 20)})`)
  const gone = { layers: 1, box: { minX: 10, minY: 5, maxX: 10.2, maxY: 5.2 } }
  const fills = await fillZones(scene, designRules(scene.root), [gone])
  const isIn = (net: string, place: Point) =>
    [...fills].some(
      ([zoneOf, areas]) => zoneOf.net === net && areas.some(({ points }) => encloses(flatten(points), place)),
    )
  expect([isIn('VCC', [11, 5]), isIn('GND', [12.2, 5]), isIn('GND', [12.8, 5])]).toEqual([true, false, true])
})

test('a fill is looked at in hundreds of places at once, also where these overlap', async () => {
  const teeth = Array.from({ length: 400 }, (_, index) => `(xy ${index / 10} ${index % 2 ? 2 : 20})`)
  const outline = `(pts (xy 0 0) (xy 40 0) ${teeth.toReversed().join(' ')})`
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
    (via (at 20 1) (size 0.6) (drill 0.3) (layers "F.Cu" "B.Cu") (net "A"))
    (zone (net "GND") (layer "F.Cu") (min_thickness 0.01) (filled_areas_thickness no) (fill yes (island_removal_mode 1))
      (polygon ${outline}) (filled_polygon (layer "F.Cu") ${outline})))`)
  const places = Array.from({ length: 600 }, (_, index) => {
    const [x, y] = [(index * 7) % 30, (index * 3) % 10]
    return { layers: 1, box: { minX: x, minY: y, maxX: x + 10, maxY: y + 10 } }
  })
  const [fills = []] = (await fillZones(scene, designRules(scene.root), places)).values()
  expect(fills.map(({ points }) => encloses(flatten(points), [20, 1]))).toEqual([false])
})

test('a fill is out of date where it ends a thousandth of a millimetre too near a via', async () => {
  const isOutdated = async (gap: number) => {
    const radians = Math.PI / 64 // not where the corners of a coarse circle are
    const corners = [-5, 5].flatMap((across) => {
      const ends = [0.3 + gap, 5].map((along) => {
        const x = along * Math.cos(radians) - across * Math.sin(radians)
        return `(xy ${(10 + x).toFixed(6)} ${(10 + along * Math.sin(radians) + across * Math.cos(radians)).toFixed(6)})`
      })
      return across < 0 ? ends : ends.toReversed()
    })
    const area = `(pts ${corners.join(' ')})`
    const via = (x: number, net: string) =>
      `(via (at ${x} 10) (size 0.6) (drill 0.3) (layers "F.Cu" "B.Cu") (net "${net}"))`
    const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
      ${via(10, 'A')} ${via(13, 'GND')}
      (zone (net "GND") (layer "F.Cu") (min_thickness 0.25) (connect_pads (clearance 0.2)) (filled_areas_thickness no)
        (fill yes) (polygon ${area}) (filled_polygon (layer "F.Cu") ${area})))`)
    const place = { layers: -1, box: { minX: 9, minY: 9, maxX: 11, maxY: 11 } }
    return (await fillZones(scene, designRules(scene.root), [place])).size > 0
  }
  expect(await Promise.all([0.2, 0.1992].map(isOutdated))).toEqual([false, true])
})
