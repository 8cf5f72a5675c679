import { expect, test } from 'vitest'
import { type Plug, pluggedNote } from './plugged.ts'

const board = { minX: 0, minY: 0, maxX: 20, maxY: 10 }
const header: Plug = {
  footprint: 'PinHeader_2x02',
  flipped: false,
  board,
  pins: [
    ['1', 2, 2],
    ['2', 4, 2],
    ['3', 2, 4],
    ['4', 4, 4],
  ],
}
/** On the back of a board of the same size, with its pins where those of the header are. */
const socket: Plug = { ...header, footprint: 'PinSocket_2x02', flipped: true }
const pairs = ['1', '2', '3', '4'].map((pin) => ({ a: pin, b: pin }))
const turned: Plug['pins'] = socket.pins.map(([pin, x, y]) => [pin, 6 - x, 6 - y])
const mirrored: Plug['pins'] = socket.pins.map(([pin, x, y]) => [pin, 6 - x, y])

test.each<[what: string, plug: Plug, note: unknown]>([
  ['lies over the first', socket, expect.stringContaining('lies straight over from 0.0, 0.0 to 20.0, 10.0 of')],
  [
    'was turned the wrong way',
    { ...socket, pins: turned },
    expect.stringContaining('turned by 180° over from -14.0, -4.0 to 6.0, 6.0 of'),
  ],
  ['has its pins the other way round', { ...socket, pins: mirrored }, expect.stringContaining("these pins don't meet")],
  [
    'faces the first',
    { ...socket, flipped: false, pins: mirrored },
    expect.stringContaining('lies straight over from -14.0, 0.0 to 6.0, 10.0 of'),
  ],
  ['hangs on a cable', { ...socket, footprint: 'JST_PH' }, undefined],
])('a second board that %s', (_what, plug, note) => {
  expect(pluggedNote(header, plug, pairs)).toEqual(note)
})
