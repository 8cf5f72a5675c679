import { children, num } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { designRules } from '../pcb/rules.ts'
import { readBoard } from '../pcb/scene.ts'
import { widerTracks } from './wider-tracks.ts'

const pad = (at: string, net: string, more = '') => `(footprint "Pad" (layer "F.Cu") (at ${at})
  (pad "1" smd rect (at 0 0) (size 0.3 0.3) (layers "F.Cu") ${more} (net "${net}")))`

test('a track becomes as wide as others leave it room, and stays one way', async () => {
  const scene =
    readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
    (gr_rect (start 0 0) (end 30 10) (stroke (width 0.1)) (layer "Edge.Cuts"))
    ${pad('5 5', 'VIN')} ${pad('5 5.5', 'EN')} ${pad('25 5', 'VIN')}
    (segment (start 5 5) (end 25 5) (width 0.25) (layer "F.Cu") (net "VIN") (uuid "first")))`)
  const wider = await widerTracks(scene, designRules(scene.root), { net: 'VIN', width: 1 })
  const pieces = [...wider.tracks.values()].flat().map((node) => ({
    from: num(node, 'start'),
    to: num(node, 'end'),
    width: num(node, 'width'),
    id: String(children(node, 'uuid')[0]?.[1]),
  }))
  // 0.5 mm to the middle of the other pad, less its half and a clearance of 0.2 mm.
  expect(pieces[0]).toMatchObject({ from: 5, width: 0.3 })
  expect(pieces.at(-1)).toMatchObject({ to: 25, width: 1 })
  expect(pieces.slice(1).map(({ from }) => from)).toEqual(pieces.slice(0, -1).map(({ to }) => to))
  expect(new Set(pieces.map(({ id }) => id)).size).toBe(pieces.length)
  expect(wider).toMatchObject({ length: 20, narrow: { least: 0.3 } })
  expect(wider.narrow.length).toBeLessThan(2)
})

test('a wide track isn’t laid bare by the opening around a pad', async () => {
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (5 "F.Mask" user))
    ${pad('5 5', 'VIN')} ${pad('5 5.65', 'EN', '(solder_mask_margin 0.3)')} ${pad('5.4 5', 'VIN')}
    (segment (start 5 5) (end 5.4 5) (width 0.25) (layer "F.Cu") (net "VIN")))`)
  const { narrow } = await widerTracks(scene, designRules(scene.root), { net: 'VIN', width: 1 })
  expect(narrow.least).toBe(0.4)
})

test.each([
  ['F.Cu', 0.8],
  ['B.Cu', Infinity],
])('a track beside an area without tracks on %s becomes at most %s mm wide', async (layer, least) => {
  const area = `(zone (layer "${layer}") (keepout (tracks not_allowed)) (polygon (pts (xy 14 5.4) (xy 16 5.4) (xy 16 8) (xy 14 8))))`
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
    ${pad('5 5', 'VIN')} ${pad('25 5', 'VIN')} ${area} (segment (start 5 5) (end 25 5) (width 0.25) (layer "F.Cu") (net "VIN")))`)
  expect((await widerTracks(scene, designRules(scene.root), { net: 'VIN', width: 1 })).narrow.least).toBe(least)
})
