import { BoardCase } from '@orvenix/model/board-case'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { boardFeatures } from './board-features.ts'
import { makeCase } from './make-case.ts'
import { misfits } from './misfits.ts'
import { placeBoard } from './placed-board.ts'

interface Changes {
  /** By how much everything lies farther to the right. */
  x?: number
  /** Its left edge. */
  left?: number
  thickness?: number
  usb?: [x: number, y: number]
  chip?: [x: number, y: number]
  hole?: [x: number, y: number, diameter: number]
  value?: string
}

/** 60 × 40 mm, held by two screws on the right and on pillars on the left, with a USB socket at its lower edge. */
function board({ x = 0, left = 100, thickness = 1.6, usb, chip, hole, value = '' }: Changes = {}): string {
  const part = (footprint: string, ref: string, [across, down]: [number, number], inside: string) =>
    `(footprint "${footprint}" (layer "F.Cu") (at ${across + x} ${down}) (property "Value" "${value}" (at 0 0) (layer "F.Fab"))
      (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS")) ${inside})`
  const body = (halfWidth: number, halfDepth: number) =>
    `(fp_rect (start -${halfWidth} -${halfDepth}) (end ${halfWidth} ${halfDepth}) (stroke (width 0.1)) (layer "F.Fab"))`
  const drilled = (place: [number, number, number], ref: string) =>
    part(
      'MountingHole:MountingHole_3.2mm_M3',
      ref,
      [place[0], place[1]],
      `(pad "" np_thru_hole circle (at 0 0) (size ${place[2]} ${place[2]}) (drill ${place[2]}) (layers "*.Cu" "*.Mask"))`,
    )
  const contact = (number: number, at: string) => `(pad "${number}" smd rect (at ${at}) (size 0.5 1) (layers "F.Cu"))`
  const leg = (number: number, at: string) =>
    `(pad "${number}" thru_hole circle (at ${at}) (size 1.6 1.6) (drill 0.8) (layers "*.Cu" "*.Mask"))`
  return `(kicad_pcb (version 20241229) (general (thickness ${thickness}))
    (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user) (35 "F.Fab" user))
    (gr_rect (start ${left + x} 50) (end ${160 + x} 90) (stroke (width 0.1)) (layer "Edge.Cuts"))
    ${drilled(hole ?? [155, 55, 3.2], 'H1')} ${drilled([155, 85, 3.2], 'H2')}
    ${part('Connector_USB:USB_C_Receptacle_Horizontal', 'J1', usb ?? [130, 86], body(4.5, 3.5) + contact(1, '-1 -4') + contact(2, '1 -4'))}
    ${part('Package_DIP:DIP-4', 'U1', chip ?? [130, 65], body(3, 3) + ['-3.8 -1.3', '-3.8 1.3', '3.8 1.3', '3.8 -1.3'].map((at, pin) => leg(pin + 1, at)).join(''))})`
}

const features = (changes?: Changes) => boardFeatures(readBoard(board(changes)))

const { about } = await makeCase(features(), {
  name: 'lamp',
  pcbRevision: '0'.repeat(64),
  wishes: { outlineOffsetMm: 0, clearanceMm: 1, ventPattern: 'none', ventFaces: 'lid', snapFit: false },
  madeAt: '2027-01-01T10:00:00Z',
})

test('a case of an earlier version is held against its board as far as it tells of itself', () => {
  const { inside: _inside, files: _files, intended: _intended, ...earlier } = BoardCase.parse(about)
  expect(misfits(earlier, features({ chip: [99, 70] }))).toEqual([])
  expect(misfits(earlier, features({ usb: [132, 86] }))).toHaveLength(1)
})

test('a board that was turned as a whole still fits its case, but not with a socket elsewhere', () => {
  const turned = (changes: Changes, rotation: number) => placeBoard(features(changes), { x: 7, y: 300, z: 0, rotation })
  expect([90, 180].map((angle) => misfits(about, turned({}, angle)))).toEqual([[], []])
  expect(misfits(about, turned({ usb: [132, 86] }, 180))).not.toEqual([])
})

test.each<[string, Changes, string[]]>([
  ['nothing', {}, []],
  ['a value, and the whole board by a crooked length', { value: '4k7', x: 12.3456 }, []],
  ['the socket by less than a printer is exact', { usb: [130.2, 86] }, []],
  ['the socket', { usb: [132, 86] }, ['J1 no longer lies behind its opening: its plug lacks 2 mm beside it.']],
  [
    'the socket, out of the board',
    { usb: [130, 89] },
    ['J1 stands 1.5 mm in the front wall, which is closed above it.'],
  ],
  [
    'the thickness',
    { thickness: 3.2 },
    [
      'The board is 3.2 mm thick now; the case is made for 1.6 mm.',
      'J1 no longer lies behind its opening: its plug lacks 1.6 mm above it.',
    ],
  ],
  [
    'a chip, onto a pillar',
    { chip: [106, 54] },
    ['U1 reaches 2.1 mm over a pillar that carries the board.', 'U1 reaches 1 mm under a pillar of the lid.'],
  ],
  ['a chip, over the edge', { chip: [99, 70] }, ['U1 reaches 4.6 mm into a wall.']],
  ['the left edge', { left: 97 }, ['The board measures 63 × 40 mm now; the case is made for 60 × 40 mm.']],
  ['a hole', { hole: [153, 55, 3.2] }, ['H1 lies 2 mm beside its screw post.']],
  ['how wide a hole is', { hole: [155, 55, 2.2] }, ['H1 lets only M2 screws through; its post is made for M3.']],
])('a case is held against its board after a change of %s', (_what, changes, told) => {
  expect(misfits(about, features(changes))).toEqual(told)
})
