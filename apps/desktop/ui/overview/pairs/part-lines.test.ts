/*
 * Checks how saved connections and joined pins become lines between two boards, and how boards are
 * named in a picker. The parts have simple sizes, so the expected ends can be worked out by hand
 * as centres of their boxes. The pin check comes from the real checkPinMap, so the tones rest on
 * its result as well.
 */
import { checkPinMap } from '@orvenix/model/pin-map'
import { expect, test } from 'vitest'
import { boardNameOf, boardPickerLabel, pairLinkLines, pairPinLines, partLinkPeer } from './part-lines.ts'

/**
 * The body is 4 by 2. Pads are unit squares stacked down its left edge, one for each net and
 * numbered from 1, so pin 2 has its centre at (x + 0.5, 1.5).
 */
const part = (ref: string, x: number, nets: string[] = []) => ({
  ref,
  bounds: { minX: x, minY: 0, maxX: x + 4, maxY: 2 },
  pads: nets.map((net, index) => ({
    pin: String(index + 1),
    net,
    bounds: { minX: x, minY: index, maxX: x + 1, maxY: index + 1 },
  })),
  nets,
})
const end = (boardPath: string, ref: string) => ({ boardPath, ref })
const link = (id: string, a: ReturnType<typeof end>, b: ReturnType<typeof end>) => ({
  id,
  a,
  b,
  state: 'current' as const,
})

test('a connection is a line between the boards on show, whichever of them it begins on', () => {
  const links = [
    link('forward', end('a', 'J1'), end('b', 'J2')),
    link('backward', end('b', 'J2'), end('a', 'J1')),
    link('elsewhere', end('a', 'J1'), end('c', 'J2')),
    link('gone', end('a', 'J9'), end('b', 'J2')),
  ]
  const ends = { left: { x: 2, y: 1 }, right: { x: 12, y: 1 } }
  // Two links drop out: one leads to board c, the other names J9, which isn't among the left
  // parts. The backward one still has its J1 end on the left.
  expect(pairLinkLines(links, 'a', 'b', [part('J1', 0)], [part('J2', 10)], 'backward')).toEqual([
    { id: 'forward', tone: 'linked', ...ends },
    { id: 'backward', tone: 'linked', selected: true, ...ends },
  ])
  // Both of the first two links touch this end; the earlier one is taken, with its opposite end as
  // the peer.
  expect(partLinkPeer(links, end('b', 'J2'))).toEqual({ link: links[0], peer: end('a', 'J1') })
})

test('joined pins are lines from pad to pad, named after their nets', () => {
  const [source, target] = [part('J1', 0, ['/bus/SDA', 'GND']), part('J2', 10, ['SDA', '+5V'])]
  const check = checkPinMap(source.pads, target.pads, [
    { a: '1', b: '1' },
    { a: '2', b: '2' },
    { a: '2', b: '7' },
  ])
  // With false the target stands on the left, hence x 10.5 there. The labels come from the
  // source's nets, and the pair with pin 7 gives no line because the target has no such pad.
  expect(pairPinLines(check, false, source, target)).toEqual([
    { id: 'pin:1:1', tone: 'match', left: { x: 10.5, y: 0.5 }, right: { x: 0.5, y: 0.5 }, label: 'SDA' },
    { id: 'pin:2:2', tone: 'conflict', left: { x: 10.5, y: 1.5 }, right: { x: 0.5, y: 1.5 }, label: 'GND' },
  ])
})

test('boards of the same name are told apart by their paths', () => {
  const boards = [
    { path: 'a.kicad_pcb', name: 'Main' },
    { path: 'old/a.kicad_pcb', name: 'Main' },
    { path: 'b.kicad_pcb', name: 'Sensor' },
  ]
  expect(boards.map((board) => boardPickerLabel(board, boards))).toEqual([
    'Main · a.kicad_pcb',
    'Main · old/a.kicad_pcb',
    'Sensor',
  ])
  // None of these paths is in the list, so names come from the paths: a file called board takes
  // its folder's name, if it has a folder.
  const missing = ['boards/display/board.kicad_pcb', 'boards/lamp.kicad_pcb', 'board.kicad_pcb']
  expect(missing.map((path) => boardNameOf(path, boards))).toEqual(['display', 'lamp', 'board'])
})
