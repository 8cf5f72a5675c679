import { q } from '@orvenix/common/kicad/tree'

export interface FootprintPad {
  number: string
  x: number
  y: number
  width: number
  height: number
  /** Drilled: one number for a round hole, two for a slot. Without, the pad lies on one side only. */
  drill?: [number] | [number, number]
  shape?: 'rect' | 'circle' | 'oval' | 'roundrect'
}

type Line = [fromX: number, fromY: number, toX: number, toY: number]

/** A footprint in its own millimetres, y downwards. */
export interface Footprint {
  pads: FootprintPad[]
  /** The part's body. */
  body: Line
  /** What is printed beside the pads. */
  print: Line[]
  /** Where the reference is printed; without it the footprint shows none. */
  label?: [x: number, y: number]
  /** A hole for a screw, which is no part. */
  isHole?: true
}

/** Two pads beside each other. A polar part has a bracket around its first. */
export function twoPads(
  distance: number,
  [width, height]: [number, number],
  [length, depth]: [number, number],
  polar = false,
): Footprint {
  const x = distance / 2
  const [edge, side] = [x + width / 2, Math.max(depth, height) / 2 + 0.2]
  const inner = Math.max(0.1, x - width / 2 - 0.25)
  return {
    pads: ['1', '2'].map((number, index) => ({
      number,
      x: index ? x : -x,
      y: 0,
      width,
      height,
      shape: 'roundrect' as const,
    })),
    body: [-length / 2, -depth / 2, length / 2, depth / 2],
    print: polar
      ? [
          [x, -side, -edge - 0.25, -side],
          [-edge - 0.25, -side, -edge - 0.25, side],
          [-edge - 0.25, side, x, side],
        ]
      : [
          [-inner, -depth / 2 - 0.11, inner, -depth / 2 - 0.11],
          [-inner, depth / 2 + 0.11, inner, depth / 2 + 0.11],
        ],
    label: [0, -side - 0.75],
  }
}

/** Rows of pads on the left, from the top, and on the right, from the bottom, as chips are counted. */
export function twoRows(
  left: number | string[],
  pitch: number,
  distance: number,
  [width, height]: [number, number],
  [bodyWidth, bodyHeight]: [number, number],
  right: string[] = [],
): Footprint {
  const numbers = typeof left === 'number' ? Array.from({ length: left }, (_, index) => String(index + 1)) : left
  const others = typeof left === 'number' ? numbers.map((_, index) => String(left * 2 - index)) : right
  const row = (pads: string[], x: number): FootprintPad[] =>
    pads.flatMap((number, index) => {
      const y = (index - (pads.length - 1) / 2) * pitch
      return number ? [{ number, x, y, width, height, shape: 'roundrect' as const }] : []
    })
  const [x, y] = [bodyWidth / 2, bodyHeight / 2 + 0.11]
  const first = -((numbers.length - 1) / 2) * pitch - height / 2
  return {
    pads: [...row(numbers, -distance / 2), ...row(others, distance / 2)],
    body: [-bodyWidth / 2, -bodyHeight / 2, bodyWidth / 2, bodyHeight / 2],
    print: [
      [-x, -y, x, -y],
      [-x, y, x, y],
      // The first pin is marked beside its pad.
      [-distance / 2 - width / 2, first - 0.3, -distance / 2 + width / 2, first - 0.3],
    ],
    label: distance - width > 2.8 ? [0, 0] : [0, -y - 1],
  }
}

/** Drilled pins in a row downwards, the first one square. */
export function pinRow(count: number, pitch: number, size: number, drill: number, body: Line): Footprint {
  const [left, top, right, bottom] = body.map((edge, index) => edge + (index < 2 ? -0.11 : 0.11)) as Line
  return {
    pads: Array.from({ length: count }, (_, index) => ({
      number: String(index + 1),
      x: 0,
      y: index * pitch,
      width: size,
      height: size,
      drill: [drill] as [number],
      shape: index === 0 ? 'rect' : 'circle',
    })),
    body,
    print: frame([left, top, right, bottom]),
    label: [(left + right) / 2, top - 0.9],
  }
}

/** Two such rows beside each other, with their pins counted across. */
export function pinRows(rows: number, pitch: number, size: number, drill: number): Footprint {
  const edge = pitch / 2
  const row = pinRow(rows, pitch, size, drill, [-edge, -edge, pitch + edge, (rows - 1) * pitch + edge])
  const pads = row.pads.flatMap((pad, index) => [
    { ...pad, number: String(index * 2 + 1) },
    { ...pad, number: String(index * 2 + 2), x: pitch, shape: 'circle' as const },
  ])
  return { ...row, pads }
}

export const frame = ([left, top, right, bottom]: Line): Line[] => [
  [left, top, right, top],
  [right, top, right, bottom],
  [right, bottom, left, bottom],
  [left, bottom, left, top],
]

export const screwHole = (diameter: number): Footprint => ({
  pads: [{ number: '', x: 0, y: 0, width: diameter, height: diameter, drill: [diameter], shape: 'circle' }],
  body: [-diameter, -diameter, diameter, diameter],
  print: [],
  isHole: true,
})

/** What KiCad's libraries leave free around a part. */
const COURTYARD = 0.25

/** The drawn parts of a footprint in KiCad's text; `id` gives each its own. */
export function footprintDrawings(
  { pads, body, print }: Footprint,
  id: (...name: (string | number)[]) => string,
): string {
  const line = (layer: string, width: number) => (ends: Line, index: number) => {
    const [fromX, fromY, toX, toY] = ends.map((value) => Math.round(value * 1000) / 1000)
    return `(fp_line (start ${fromX} ${fromY}) (end ${toX} ${toY}) (stroke (width ${width}) (type solid))
      (layer ${q(layer)}) (uuid ${q(id(layer, index))}))`
  }
  const xs = [body[0], body[2], ...pads.flatMap(({ x, width }) => [x - width / 2, x + width / 2])]
  const ys = [body[1], body[3], ...pads.flatMap(({ y, height }) => [y - height / 2, y + height / 2])]
  const courtyard = frame([
    Math.min(...xs) - COURTYARD,
    Math.min(...ys) - COURTYARD,
    Math.max(...xs) + COURTYARD,
    Math.max(...ys) + COURTYARD,
  ])
  return [
    ...print.map(line('F.SilkS', 0.12)),
    ...frame(body).map(line('F.Fab', 0.1)),
    ...courtyard.map(line('F.CrtYd', 0.05)),
  ].join('\n')
}
