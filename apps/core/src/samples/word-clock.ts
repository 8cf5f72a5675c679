import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { MATRIX } from './parts.ts'
import type { PartPlace, PcbDesign } from './pcb-file.ts'
import type { Design, Place, SheetPart } from './schematic-file.ts'

const { rows, columns } = MATRIX
const lights = rows.flatMap((_, row) =>
  columns.map((_, column) => ({ ref: `D${row * columns.length + column + 1}`, row, column })),
)

/** In squares of the sheet: where the first light stands, and how far the others are from each other. */
const [LEFT, TOP] = [9.5, 12]
const [ACROSS, DOWN] = [6, 5]

/** Each light hangs on the wire of its row and stands on that of its column. */
const rowAt = (row: number) => TOP + row * DOWN - 1.5
const columnAt = (column: number) => LEFT + column * ACROSS - 1

/** Tells the time in words: a light stands behind each letter of its front. */
export const wordClock: Design = {
  name: 'Word clock',
  revision: '0.2',
  root: {
    file: SCHEMATIC_PATH,
    name: 'Letters',
    paper: 'A4',
    blocks: [
      { title: 'Lights', from: [6, 6], to: [97.5, 59] },
      { title: 'To the driver', from: [98.5, 6], to: [111.5, 59] },
    ],
    parts: [
      ...lights.map(({ ref, row, column }): SheetPart => {
        return { ref, part: 'led', value: '', at: [LEFT + column * ACROSS, TOP + row * DOWN], turn: 90 }
      }),
      {
        ref: 'J1',
        part: 'matrix header',
        value: 'Driver',
        at: [105, 31],
        pins: Object.fromEntries([...rows, ...columns].map((net, index) => [index + 1, net])),
      },
    ],
    wires: [
      ...rows.map((_, row) => [
        [LEFT - 2, rowAt(row)] as Place,
        ...columns.map((_, column): Place => [LEFT + column * ACROSS, rowAt(row)]),
      ]),
      ...columns.map((_, column) => [
        ...rows.map((_, row): Place => [columnAt(column), rowAt(row) + 3]),
        [columnAt(column), rowAt(rows.length)] as Place,
      ]),
      ...lights.map(({ row, column }): Place[] => [
        [columnAt(column), rowAt(row) + 3],
        [LEFT + column * ACROSS, rowAt(row) + 3],
      ]),
    ],
    ends: [
      ...rows.map((net, row) => ({ net, at: [LEFT - 2, rowAt(row)] as Place, to: 'left' as const })),
      ...columns.map((net, column) => ({
        net,
        at: [columnAt(column), rowAt(rows.length)] as Place,
        to: 'down' as const,
      })),
    ],
    notes: [{ text: 'One row shines at a time, a hundred times a second.', at: [6.5, 61] }],
  },
}

/** In millimetres. The lights stand so close that tracks have to make room for each other. */
const [PITCH_X, PITCH_Y] = [3.7, 2.4]

export const wordClockPcb: PcbDesign = {
  outline: [20, 20, 92, 57, 2],
  holes: [
    [88.5, 23.5],
    [88.5, 53.5],
  ],
  places: {
    J1: { at: [25, 24] },
    ...Object.fromEntries(lights.map(({ ref, row, column }) => [ref, lightAt(row, column)])),
  },
  texts: [{ text: 'Word clock', at: [60, 24], size: 1.2 }],
}

function lightAt(row: number, column: number): PartPlace {
  return { at: [33 + column * PITCH_X, 30 + row * PITCH_Y], label: 'none' }
}
