import type { FigurePad, FootprintFigure } from '@orvenix/common/kicad/footprint-figure'

type Size = [width: number, height: number]
/** The middle of the part, and its size. */
type Body = [x: number, y: number, width: number, height: number]
interface Drawing {
  pads: FigurePad[]
  body: Body
}

interface Family {
  name: RegExp
  draw: (measures: number[]) => Drawing | undefined
  usual: string[]
}

/** What the names of packages mean: their pins, and their measures in millimetres. */
const FAMILIES: Family[] = [
  {
    name: /^Package_SO:\w+-(\d+)W?_([\d.]+)x([\d.]+)mm_P([\d.]+)mm$/,
    draw: ([count = 0, width = 0, height = 0, pitch = 0]) => {
      const land = GULL_WINGS.find(([own]) => own === width)
      const high = PAD_WIDTHS[pitch]
      if (!land || !high) return undefined
      return { pads: sides(count, 2, pitch, land[1], [land[2], high]), body: [0, 0, width, height] }
    },
    usual: [
      'Package_SO:SOIC-16W_7.5x10.3mm_P1.27mm',
      'Package_SO:TSSOP-14_4.4x5mm_P0.65mm',
      'Package_SO:TSSOP-16_4.4x5mm_P0.65mm',
      'Package_SO:TSSOP-20_4.4x6.5mm_P0.65mm',
      'Package_SO:MSOP-8_3x3mm_P0.65mm',
      'Package_SO:SSOP-20_5.3x7.2mm_P0.65mm',
      'Package_SO:SSOP-28_5.3x10.2mm_P0.65mm',
    ],
  },
  {
    name: /^Package_QFP:[LT]QFP-(\d+)_([\d.]+)x[\d.]+mm_P([\d.]+)mm$/,
    draw: ([count = 0, width = 0, pitch = 0]) => {
      const high = PAD_WIDTHS[pitch]
      return high
        ? { pads: sides(count, 4, pitch, width / 2 + 0.67, [1.5, high]), body: [0, 0, width, width] }
        : undefined
    },
    usual: [
      'Package_QFP:TQFP-32_7x7mm_P0.8mm',
      'Package_QFP:LQFP-32_7x7mm_P0.8mm',
      'Package_QFP:LQFP-48_7x7mm_P0.5mm',
      'Package_QFP:LQFP-64_10x10mm_P0.5mm',
      'Package_QFP:LQFP-100_14x14mm_P0.5mm',
    ],
  },
  {
    name: /^Package_DFN_QFN:QFN-(\d+)-1EP_([\d.]+)x[\d.]+mm_P([\d.]+)mm_EP([\d.]+)x([\d.]+)mm$/,
    draw: ([count = 0, width = 0, pitch = 0, inner = 0, innerHeight = 0]) => ({
      pads: [
        ...sides(count, 4, pitch, width / 2 - 0.06, [0.875, pitch / 2]),
        flat(String(count + 1), 0, 0, [inner, innerHeight]),
      ],
      body: [0, 0, width, width],
    }),
    usual: [
      'Package_DFN_QFN:QFN-16-1EP_3x3mm_P0.5mm_EP1.7x1.7mm',
      'Package_DFN_QFN:QFN-20-1EP_4x4mm_P0.5mm_EP2.5x2.5mm',
      'Package_DFN_QFN:QFN-24-1EP_4x4mm_P0.5mm_EP2.6x2.6mm',
      'Package_DFN_QFN:QFN-32-1EP_5x5mm_P0.5mm_EP3.1x3.1mm',
      'Package_DFN_QFN:QFN-48-1EP_7x7mm_P0.5mm_EP5.6x5.6mm',
    ],
  },
  {
    name: /^Package_DIP:DIP-(\d+)_W([\d.]+)mm$/,
    draw: ([count = 0, width = 0]) => {
      const rows = count / 2
      return {
        pads: Array.from({ length: count }, (_, index) =>
          drilled(index, index < rows ? 0 : width, 2.54 * (index < rows ? index : count - 1 - index), [1.6, 1.6], 0.8),
        ),
        body: [width / 2, 1.27 * (rows - 1), width - 1.3, 2.54 * rows],
      }
    },
    usual: ['Package_DIP:DIP-18_W7.62mm', 'Package_DIP:DIP-20_W7.62mm', 'Package_DIP:DIP-28_W7.62mm'],
  },
  pinRows('PinHeader', 1),
  pinRows('PinSocket', -1), // numbered as the header that goes into it sees them
  {
    name: /^Connector_JST:JST_PH_B(\d+)B-PH-K_1x\d+_P2\.00mm_Vertical$/,
    draw: ([count = 0]) => plug(count, 2, [1.2, 1.75], 0.75, [3.9, 4.5, 0.55]),
    usual: [2, 3, 4, 5, 6].map((count) => `Connector_JST:JST_PH_B${count}B-PH-K_1x0${count}_P2.00mm_Vertical`),
  },
  {
    name: /^Connector_JST:JST_XH_B(\d+)B-XH-A_1x\d+_P2\.50mm_Vertical$/,
    draw: ([count = 0]) => plug(count, 2.5, [1.7, 1.95], 0.95, [4.9, 5.75, 0.525]),
    usual: [2, 3, 4, 5, 6].map((count) => `Connector_JST:JST_XH_B${count}B-XH-A_1x0${count}_P2.50mm_Vertical`),
  },
  {
    name: /^Connector_USB:USB_C_Receptacle_HRO_TYPE-C-31-M-12$/,
    draw: () => ({ pads: usbC(), body: [0, 0, 8.94, 7.3] }),
    usual: ['Connector_USB:USB_C_Receptacle_HRO_TYPE-C-31-M-12'],
  },
  {
    name: /^RF_Module:ESP32-C3-WROOM-02$/,
    draw: () => ({
      pads: [...column(9, 1.5, -8.75, 0), ...column(9, -1.5, 8.75, 0, 9), flat('19', 0.96, 0.2, [2.9, 2.9])],
      body: [0, -2.65, 18, 20],
    }),
    usual: ['RF_Module:ESP32-C3-WROOM-02'],
  },
  {
    name: /^RF_Module:ESP32-(?:WROOM-32E?|(S3)-WROOM-1)$/,
    draw: ([isNewer = 0]) => {
      // The newer one has two pins more on its lower side.
      const below = isNewer ? 12 : 10
      return {
        pads: [
          ...column(14, 1.27, -8.75, 2.995),
          ...Array.from({ length: below }, (_, index) =>
            flat(String(15 + index), 1.27 * (index - (below - 1) / 2), 12.5, [0.9, 1.5]),
          ),
          ...column(14, -1.27, 8.75, 2.995, 14 + below),
          flat(String(29 + below), -1.5, 2.46, [3.7, 3.7]),
        ],
        body: [0, 0, 18, 25.5],
      }
    },
    usual: ['RF_Module:ESP32-WROOM-32E', 'RF_Module:ESP32-S3-WROOM-1'],
  },
]

/** By the width of the body: how far from the middle the lands of bent pins lie, and how long they are. */
const GULL_WINGS: [body: number, far: number, length: number][] = [
  [3, 2.1125, 1.625],
  [3.9, 2.475, 1.95],
  [4.4, 2.8625, 1.475],
  [5.3, 3.5, 1.9],
  [7.5, 4.65, 2.05],
]
/** By the distance between two pins. */
const PAD_WIDTHS: Record<number, number> = { 1.27: 0.6, 0.8: 0.55, 0.65: 0.4, 0.5: 0.3 }

/** Footprints that are drawn here, where no library has them. */
export const NAMED_FOOTPRINTS: readonly string[] = FAMILIES.flatMap(({ usual }) => usual)

/** The footprint that a name describes, if it is one of these. */
export function namedFootprint(name: string): FootprintFigure | undefined {
  for (const family of FAMILIES) {
    const found = family.name.exec(name)
    const drawing = found && family.draw(found.slice(1).map((text) => (text === 'S3' ? 1 : Number(text ?? 0))))
    if (drawing) return figureOf(name, drawing)
  }
  return undefined
}

function flat(number: string, x: number, y: number, size: Size): FigurePad {
  const ratio = Math.min(0.25, 0.25 / Math.min(...size))
  return { number, type: 'smd', shape: 'roundrect', at: [x, y], size, layers: ['F.Cu', 'F.Mask', 'F.Paste'], ratio }
}

const drilled = (index: number, x: number, y: number, size: Size, drill: number): FigurePad => ({
  number: String(index + 1),
  type: 'thru_hole',
  shape: index === 0 ? 'rect' : size[0] === size[1] ? 'circle' : 'oval',
  at: [x, y],
  size,
  layers: ['*.Cu', '*.Mask'],
  drill: [drill],
})

/** Pins around a part on two or four sides, counter-clockwise from the upper left. */
function sides(count: number, of: 2 | 4, pitch: number, far: number, [long, high]: Size): FigurePad[] {
  const own = count / of
  return Array.from({ length: count }, (_, index) => {
    const side = Math.floor(index / own) * (4 / of)
    const along = ((index % own) - (own - 1) / 2) * pitch
    const [x = 0, y = 0] =
      [
        [-far, along],
        [along, far],
        [far, -along],
        [-along, -far],
      ][side] ?? []
    return flat(String(index + 1), x, y, side % 2 === 0 ? [long, high] : [high, long])
  })
}

/** The lands of a module's edge. */
const column = (count: number, pitch: number, x: number, middle: number, before = 0): FigurePad[] =>
  Array.from({ length: count }, (_, index) =>
    flat(String(before + index + 1), x, middle + pitch * (index - (count - 1) / 2), [1.5, 0.9]),
  )

/** One or two rows of pins, the second one on this side of the first. */
function pinRows(kind: string, side: 1 | -1): Family {
  return {
    name: new RegExp(`^Connector_${kind}_2\\.54mm:${kind}_([12])x(\\d+)_P2\\.54mm_Vertical$`),
    draw: ([columns = 0, rows = 0]) => ({
      pads: Array.from({ length: columns * rows }, (_, index) =>
        drilled(index, side * 2.54 * (index % columns), 2.54 * Math.floor(index / columns), [1.7, 1.7], 1),
      ),
      body: [side * 1.27 * (columns - 1), 1.27 * (rows - 1), 2.54 * columns, 2.54 * rows],
    }),
    usual: [5, 6, 8, 10, 12, 15, 16, 20].map(
      (rows) => `Connector_${kind}_2.54mm:${kind}_1x${String(rows).padStart(2, '0')}_P2.54mm_Vertical`,
    ),
  }
}

/** A row of pins in a housing that reaches some way past both ends; `up` of it lies above the pins. */
function plug(
  count: number,
  pitch: number,
  size: Size,
  drill: number,
  [ends, high, up]: [number, number, number],
): Drawing {
  return {
    pads: Array.from({ length: count }, (_, index) => drilled(index, pitch * index, 0, size, drill)),
    body: [(pitch * (count - 1)) / 2, up, pitch * (count - 1) + ends, high],
  }
}

function usbC(): FigurePad[] {
  const places: [number: string, x: number][] = [
    ...(['A1', 'A4', 'A5', 'A6', 'A7', 'A8', 'A9', 'A12'] as const).map((number, index): [string, number] => [
      number,
      [-3.25, -2.45, -1.25, -0.25, 0.25, 1.25, 2.45, 3.25][index] ?? 0,
    ]),
    ...(['B1', 'B4', 'B5', 'B6', 'B7', 'B8', 'B9', 'B12'] as const).map((number, index): [string, number] => [
      number,
      [3.25, 2.45, 1.75, 0.75, -0.75, -1.75, -2.45, -3.25][index] ?? 0,
    ]),
  ]
  const tabs = [-4.32, 4.32].flatMap((x): FigurePad[] =>
    [
      { y: -3.13, high: 2.1 },
      { y: 1.05, high: 1.6 },
    ].map(({ y, high }) => ({ ...drilled(1, x, y, [1, high], 0.6), number: 'S1', drill: [0.6, high - 0.4] })),
  )
  const pegs = [-2.89, 2.89].map((x) => ({
    ...drilled(1, x, -2.6, [0.65, 0.65], 0.65),
    number: '',
    type: 'np_thru_hole',
  }))
  return [
    ...places.map(([number, x]) => flat(number, x, -4.045, [Math.abs(x) > 2 ? 0.6 : 0.3, 1.45])),
    ...tabs,
    ...pegs,
  ]
}

/** With its outline, the room that it needs, and a mark at its first pin. */
function figureOf(name: string, { pads, body: [x, y, width, height] }: Drawing): FootprintFigure {
  const [left, top, right, bottom] = [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
  const reach = (side: 0 | 1, sign: 1 | -1) =>
    Math.max(...pads.map(({ at, size }) => sign * (at[side] ?? 0) + (size[side] ?? 0) / 2))
  const room = [
    Math.min(left, -reach(0, -1)) - 0.25,
    Math.min(top, -reach(1, -1)) - 0.25,
    Math.max(right, reach(0, 1)) + 0.25,
    Math.max(bottom, reach(1, 1)) + 0.25,
  ].map((value) => Math.round(value * 100) / 100)
  const [outerLeft = 0, outerTop = 0, outerRight = 0, outerBottom = 0] = room
  const first = pads[0]?.at ?? [0, 0]
  const text = (is: string, place: number, layer: string) => ({
    is,
    at: [x, place, 0],
    layer,
    size: 1,
    thickness: 0.15,
  })
  const dot = [(first[0] ?? 0) > x ? outerRight + 0.2 : outerLeft - 0.2, first[1] ?? 0]
  return {
    name,
    attr: [pads.some(({ type }) => type === 'smd') ? 'smd' : 'through_hole'],
    texts: [
      text('Reference', outerTop - 0.8, 'F.SilkS'),
      text('Value', outerBottom + 0.8, 'F.Fab'),
      text('${REFERENCE}', y, 'F.Fab'),
    ],
    shapes: [
      { kind: 'rect', layer: 'F.Fab', width: 0.1, points: [left, top, right, bottom] },
      { kind: 'rect', layer: 'F.CrtYd', width: 0.05, points: room },
      { kind: 'circle', layer: 'F.SilkS', width: 0.12, points: [...dot, (dot[0] ?? 0) + 0.1, dot[1] ?? 0], fill: true },
    ],
    pads,
  }
}
