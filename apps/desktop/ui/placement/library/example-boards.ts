/*
 * Builds the texts of two example boards from tables of parts and outlines. boardText parses a
 * header together with the outline and appends one node for each part; footprintOf makes that node
 * from a library figure by filling in texts, nets and place. The tree is then written out as text.
 * All this runs once, while the module loads.
 */
import { mirrorBack } from '@orvenix/common/kicad/flip'
import { type FootprintFigure, footprintNode } from '@orvenix/common/kicad/footprint-figure'
import { setPose, turnItems } from '@orvenix/common/kicad/pose'
import { children, parse, q, serialize, val, type KicadList } from '@orvenix/common/kicad/tree'
import { USUAL_FOOTPRINTS } from '@orvenix/common/kicad/usual-footprints'
import { outlineUuid } from '../geometry/board/export-board.ts'
import type { PlacementExample } from './placement-examples.ts'

/**
 * Used for the board's header and for setPose, so that places are written for the same format
 * version that the file declares.
 */
const VERSION = 20260901

/** A part: reference, value, footprint, its place, and the net of each pad by number. */
interface ExamplePart {
  ref: string
  value: string
  /**
   * Must equal a name in FOOTPRINTS exactly, library prefix included, since footprintOf relies on
   * finding it.
   */
  footprint: string
  /**
   * The angle is in degrees, and 0 if left out.
   */
  at: [x: number, y: number, angle?: number]
  /**
   * Pads with the same net name are connected. A pad that is not listed gets no net, and pads that
   * share a number share the entry.
   */
  nets?: Record<string, string>
  /**
   * Puts the part on the back, by mirroring the library's figure.
   */
  back?: boolean
  locked?: boolean
}

/** Pads of a USB-C socket that only takes power, at the edge of a board that lies above it. */
const USB_SOCKET: FootprintFigure = {
  name: 'Connector_USB:USB_C_Receptacle_PowerOnly',
  attr: ['smd'],
  texts: [
    { is: 'Reference', at: [0, -5.2, 0], layer: 'F.SilkS', size: 1, thickness: 0.15 },
    { is: 'Value', at: [0, 5.2, 0], layer: 'F.Fab', size: 1, thickness: 0.15 },
  ],
  shapes: [
    { kind: 'rect', layer: 'F.Fab', width: 0.1, points: [-4.47, -3.65, 4.47, 3.65] },
    { kind: 'rect', layer: 'F.CrtYd', width: 0.05, points: [-5.3, -4.6, 5.3, 3.9] },
  ],
  pads: [
    ...['A12', 'A9', 'B5', 'A5', 'B9', 'B12'].map((number, index) => ({
      number,
      type: 'smd',
      shape: 'rect',
      at: [[-2.75, -1.52, -0.5, 0.5, 1.52, 2.75][index]!, -3.6],
      size: [index % 5 === 0 ? 0.8 : 0.7, 1.2],
      layers: ['F.Cu', 'F.Mask', 'F.Paste'],
    })),
    ...[-4.32, 4.32].flatMap((x) =>
      [-3.1, 0.7].map((y) => ({
        number: 'S1',
        type: 'thru_hole',
        shape: 'oval',
        at: [x, y],
        size: [1.1, 1.9],
        drill: [0.6, 1.4],
        layers: ['*.Cu', '*.Mask'],
      })),
    ),
  ],
}
/**
 * The socket is added here only for the examples; the library list itself stays as it is.
 */
const FOOTPRINTS: FootprintFigure[] = [...USUAL_FOOTPRINTS, USB_SOCKET]

const RESISTOR = 'Resistor_SMD:R_0603_1608Metric'
const CAPACITOR = 'Capacitor_SMD:C_0603_1608Metric'
const LED = 'LED_SMD:LED_0805_2012Metric'
const HOLE = 'MountingHole:MountingHole_2.2mm_M2'
/**
 * header('1x04') gives Connector_PinHeader_2.54mm:PinHeader_1x04_P2.54mm_Vertical.
 */
const header = (pins: string) => `Connector_PinHeader_2.54mm:PinHeader_${pins}_P2.54mm_Vertical`

/**
 * Places lie within the outline given below, x from 100 to 150 and y from 100 to 126. The single
 * S1 entry of J1 grounds all four shell pads, as they share that number. A net exists just by its
 * name: RAMP joins pads 2 and 6 of U1, pad 2 of R4 and pad 1 of C1.
 */
const USB_TIMER: ExamplePart[] = [
  {
    ref: 'J1',
    value: 'USB-C 5 V',
    footprint: USB_SOCKET.name,
    at: [105, 113, 270],
    nets: { A9: '+5V', B9: '+5V', A12: 'GND', B12: 'GND', S1: 'GND', A5: 'CC1', B5: 'CC2' },
    locked: true,
  },
  {
    ref: 'U1',
    value: 'NE555',
    footprint: 'Package_SO:SOIC-8_3.9x4.9mm_P1.27mm',
    at: [128, 107],
    nets: { 1: 'GND', 2: 'RAMP', 3: 'OUT', 4: '+5V', 5: 'LIMIT', 6: 'RAMP', 7: 'DISCHARGE', 8: '+5V' },
  },
  { ref: 'R1', value: '5.1k', footprint: RESISTOR, at: [116, 121], nets: { 1: 'CC1', 2: 'GND' } },
  { ref: 'R2', value: '5.1k', footprint: RESISTOR, at: [121, 121], nets: { 1: 'CC2', 2: 'GND' } },
  { ref: 'R3', value: '10k', footprint: RESISTOR, at: [137, 118], nets: { 1: '+5V', 2: 'DISCHARGE' } },
  { ref: 'R4', value: '68k', footprint: RESISTOR, at: [116, 104], nets: { 1: 'DISCHARGE', 2: 'RAMP' } },
  { ref: 'R5', value: '1k', footprint: RESISTOR, at: [127, 121], nets: { 1: 'OUT', 2: 'LAMP' } },
  { ref: 'C1', value: '10u', footprint: CAPACITOR, at: [139, 104, 90], nets: { 1: 'RAMP', 2: 'GND' } },
  { ref: 'C2', value: '10n', footprint: CAPACITOR, at: [132, 114], nets: { 1: 'LIMIT', 2: 'GND' } },
  { ref: 'C3', value: '100n', footprint: CAPACITOR, at: [118, 114], nets: { 1: '+5V', 2: 'GND' } },
  { ref: 'D1', value: 'Green', footprint: LED, at: [144, 113, 90], nets: { 1: 'GND', 2: 'LAMP' } },
  { ref: 'H1', value: 'M2', footprint: HOLE, at: [146, 104] },
  { ref: 'H2', value: 'M2', footprint: HOLE, at: [146, 122] },
]

/**
 * Goes with the ROUNDED outline, so no part is centred in its window, x 132 to 148 and y 112 to
 * 128. C3 has the same place as U1 but sits on the back. Whoever moves one of them to the other
 * side makes them collide.
 */
const CONNECTORS: ExamplePart[] = [
  {
    ref: 'J1',
    value: 'Power',
    footprint: header('1x02'),
    at: [104, 112],
    nets: { 1: 'VIN', 2: 'GND' },
    locked: true,
  },
  {
    ref: 'J2',
    value: 'Sensor',
    footprint: header('1x04'),
    at: [156, 106],
    nets: { 1: '+3V3', 2: 'SDA', 3: 'SCL', 4: 'GND' },
  },
  {
    ref: 'J3',
    value: 'Programmer',
    footprint: header('2x03'),
    at: [126, 132],
    nets: { 1: 'MISO', 2: '+3V3', 3: 'SCK', 4: 'MOSI', 5: 'RESET', 6: 'GND' },
  },
  {
    ref: 'U1',
    value: 'ATtiny84',
    footprint: 'Package_SO:SOIC-14_3.9x8.7mm_P1.27mm',
    at: [118, 124, 90],
    nets: { 1: '+3V3', 4: 'RESET', 7: 'MOSI', 8: 'MISO', 9: 'SCK', 10: 'SDA', 11: 'SCL', 14: 'GND' },
  },
  {
    ref: 'U2',
    value: '3.3 V',
    footprint: 'Package_TO_SOT_SMD:SOT-223-3_TabPin2',
    at: [115, 107],
    nets: { 1: 'GND', 2: '+3V3', 3: 'VIN' },
  },
  { ref: 'D1', value: 'SS14', footprint: 'Diode_SMD:D_SMA', at: [128, 104], nets: { 1: 'VIN', 2: 'GND' } },
  {
    ref: 'C1',
    value: '10u',
    footprint: 'Capacitor_SMD:C_0805_2012Metric',
    at: [147, 138],
    nets: { 1: 'VIN', 2: 'GND' },
  },
  {
    ref: 'C2',
    value: '10u',
    footprint: 'Capacitor_SMD:C_0805_2012Metric',
    at: [108, 133],
    nets: { 1: '+3V3', 2: 'GND' },
  },
  { ref: 'C3', value: '100n', footprint: CAPACITOR, at: [118, 124], nets: { 1: '+3V3', 2: 'GND' }, back: true },
  { ref: 'R1', value: '10k', footprint: RESISTOR, at: [139, 104], nets: { 1: '+3V3', 2: 'RESET' } },
  { ref: 'R2', value: '4.7k', footprint: RESISTOR, at: [139, 138], nets: { 1: '+3V3', 2: 'SDA' } },
  { ref: 'R3', value: '4.7k', footprint: RESISTOR, at: [108, 138], nets: { 1: '+3V3', 2: 'SCL' } },
  {
    ref: 'SW1',
    value: 'Reset',
    footprint: 'Button_Switch_SMD:SW_SPST_TL3342',
    at: [154, 133],
    nets: { 1: 'RESET', 2: 'GND' },
  },
]

/**
 * One outline item on Edge.Cuts, the layer from which KiCad takes the board's shape. Arcs need a
 * start, a middle and an end point. For a corner with radius 3 around (157, 103) the middle lies 3
 * / √2 = 2.12132 away on both axes, hence 159.12132 and 100.87868.
 */
const edge = (shape: string, ends: string) =>
  `(gr_${shape} ${ends} (stroke (width 0.05) (type default)) (layer "Edge.Cuts"))`

/** A board with round corners, and a window in it. */
const ROUNDED = [
  edge('line', '(start 103 100) (end 157 100)'),
  edge('arc', '(start 157 100) (mid 159.12132 100.87868) (end 160 103)'),
  edge('line', '(start 160 103) (end 160 139)'),
  edge('arc', '(start 160 139) (mid 159.12132 141.12132) (end 157 142)'),
  edge('line', '(start 157 142) (end 103 142)'),
  edge('arc', '(start 103 142) (mid 100.87868 141.12132) (end 100 139)'),
  edge('line', '(start 100 139) (end 100 103)'),
  edge('arc', '(start 100 103) (mid 100.87868 100.87868) (end 103 100)'),
  edge('rect', '(start 132 112) (end 148 128)'),
]

/**
 * Each entry has a layer's number, its name and its kind. The figures refer to layers by name, so
 * the names have to match.
 */
const LAYERS = `(0 "F.Cu" signal) (2 "B.Cu" signal) (9 "F.Adhes" user) (11 "B.Adhes" user) (13 "F.Paste" user)
  (15 "B.Paste" user) (5 "F.SilkS" user) (7 "B.SilkS" user) (1 "F.Mask" user) (3 "B.Mask" user) (17 "Dwgs.User" user)
  (19 "Cmts.User" user) (25 "Edge.Cuts" user) (27 "Margin" user) (31 "F.CrtYd" user) (29 "B.CrtYd" user) (35 "F.Fab" user)
  (33 "B.Fab" user)`

/**
 * Header and outline are written as text and parsed, while the parts are already nodes. A node is
 * an array whose children follow its name, so spreading the board and adding the parts makes them
 * its last children.
 */
function boardText(outline: string[], parts: ExamplePart[]): string {
  const board = parse(`(kicad_pcb (version ${VERSION}) (generator "pcbnew") (generator_version "10.99")
    (general (thickness 1.6) (legacy_teardrops no)) (paper "A4") (layers ${LAYERS}) (setup (pad_to_mask_clearance 0))
    ${outline.join('\n')})`)
  return `${serialize([...board, ...parts.map(footprintOf)])}\n`
}

/**
 * Entries that a footprint has only in a file of its own. Within a board, the board's header
 * states them for everything.
 */
const OF_FILES = new Set(['version', 'generator'])

/**
 * Makes the node of one part in a fixed order: drop the file entries, mirror if needed, fill in
 * texts and nets, then set the place. Mirroring comes first, so it acts on the figure as the
 * library has it, before any turn.
 */
function footprintOf({ ref, value, footprint, at, nets = {}, back, locked }: ExamplePart): KicadList {
  const figure = FOOTPRINTS.find(({ name }) => name === footprint)!
  // Items may be plain strings too. Of those, item[0] is a single character, which never matches,
  // so the node's own name and title stay.
  const library = footprintNode(figure).filter((item) => !OF_FILES.has(String(item[0])))
  const node = back ? mirrorBack(library) : library
  node[1] = q(footprint)
  // Strings in the tree keep their quotes, hence the comparison with a quoted name and the q()
  // around new ones. Every property other than the reference gets the part's value.
  for (const property of children(node, 'property')) property[2] = q(property[1] === '"Reference"' ? ref : value)
  for (const pad of children(node, 'pad')) {
    // Pad numbers are looked up without their quotes. Keys written as 1 in the tables are strings
    // as well, so they match.
    const net = nets[val(pad[1])]
    if (net) pad.push(['net', q(net)])
  }
  node.push(['uuid', q(outlineUuid(ref, 0))])
  // KiCad turns what it has read of a footprint before its place, so that stands first.
  node.splice(3, 0, ['transform', ['translate'], ['rotate'], ['scale', '1', '1']])
  // [128, 107] means an angle of 0. The same angle goes to the footprint's place and to its pads
  // and texts, which carry angles of their own.
  const [x, y, angle = 0] = at
  setPose(node, { x, y, angle }, VERSION)
  turnItems(node, ['pad', 'property', 'fp_text'], angle)
  // Written only for locked parts; without the entry a part is free.
  if (locked) node.push(['locked', 'yes'])
  return node
}

/**
 * The first board is a plain rectangle of 50 × 26 mm, the second measures 60 × 42 mm with round
 * corners and a window.
 */
export const placementExamples: PlacementExample[] = [
  { name: 'usb-timer', text: boardText([edge('rect', '(start 100 100) (end 150 126)')], USB_TIMER) },
  { name: 'constraint-board', text: boardText(ROUNDED, CONNECTORS) },
]
