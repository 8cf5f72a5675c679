import { expect, test } from 'vitest'
import { placeParts } from '../file/place.ts'
import { readBoard } from '../scene.ts'
import { staleCopper } from './stale-copper.ts'

/** Copper in the form of a C, open to the right, and a part with one pad beside it. */
const board = `(kicad_pcb (version 20240108) (layers (0 "F.Cu" signal) (2 "B.Cu" signal)) (net 1 "GND") (net 2 "A")
  (footprint "P" (layer "F.Cu") (at 90 20) (property "Reference" "P1") (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net 2 "A")))
  (zone (net 1) (net_name "GND") (layer "F.Cu") (polygon (pts (xy 0 0) (xy 66 0) (xy 66 40) (xy 0 40)))
    (filled_polygon (layer "F.Cu") (pts (xy 1e-05 -0.5) (xy 20.25 -0.5) (xy 40 -0.5) (xy 60 -0.5) (xy 60 10) (xy 40 10) (xy 10 10)
      (xy 10 30) (xy 40 30) (xy 60 30) (arc (start 60 30) (mid 65 35) (end 60 40)) (xy 30 40) (xy 0 40)))))`

test.each([
  ['in the opening', 30, 20, []],
  ['on its upper arm', 30, 5, ['GND']],
  ['on its back', 5, 20, ['GND']],
  ['on its round end', 63, 35, ['GND']],
  ['beside it', 63, 5, []],
])('a pad touches a filled area only where that has copper: %s', (_where, x, y, shortedNets) => {
  const { data } = placeParts(Buffer.from(board), [{ reference: 'P1', position: { x, y }, rotation: 0 }])
  expect(staleCopper(readBoard(board), readBoard(data.toString()), ['P1']).staleCopper).toMatchObject({
    P1: { shortedNets },
  })
})

test('only tracks with an id of their own are remembered as left behind', () => {
  const track = (id: string, y: number) =>
    `(segment (start 90 ${y}) (end 95 ${y}) (width 0.2) (layer "F.Cu") (net 2)${id && ` (tstamp ${id})`})`
  const routed = board.replace('(zone', `${track('', 19.9)} ${track('5408D3D2', 20.1)} (zone`)
  const { data } = placeParts(Buffer.from(routed), [{ reference: 'P1', position: { x: 90, y: 30 }, rotation: 0 }])
  expect(staleCopper(readBoard(routed), readBoard(data.toString()), ['P1']).left).toEqual(['5408D3D2'])
})
