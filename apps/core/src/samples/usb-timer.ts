import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { PcbDesign } from './pcb-file.ts'
import type { Design, Sheet } from './schematic-file.ts'

const power: Sheet = {
  file: 'power.kicad_sch',
  name: 'Power',
  ports: { LOAD_OFF: 'input' },
  blocks: [
    { title: 'USB-C input, 5 V', from: [6, 7], to: [37, 30] },
    { title: 'Switched output', from: [39, 7], to: [77, 30] },
  ],
  parts: [
    { ref: 'J1', part: 'usb-c socket', at: [11, 17], pins: { A12: 'GND' } },
    { ref: 'R1', part: 'resistor', value: '5k1', at: [21, 20.5], pins: { 2: 'GND' } },
    { ref: 'R2', part: 'resistor', value: '5k1', at: [17, 20.5], pins: { 2: 'GND' } },
    { ref: 'F1', part: 'fuse', at: [22.5, 16], turn: 90 },
    { ref: 'C1', part: 'large capacitor', at: [28, 17.5], pins: { 2: 'GND' } },
    { ref: 'Q1', part: 'p-channel switch', at: [52, 17], pins: { 2: '+5V' } },
    { ref: 'R3', part: 'resistor', value: '100k', at: [48, 15.5], pins: { 1: '+5V' } },
    { ref: 'R4', part: 'resistor', value: '1k', at: [58, 21.5] },
    { ref: 'D1', part: 'led', value: 'green', at: [58, 24.5], turn: 90, pins: { 1: 'GND' } },
    { ref: 'J2', part: 'output header', value: '5 V out', at: [71, 20.5], mirror: 'y', pins: { 2: 'GND' } },
  ],
  wires: [
    [
      [15, 16],
      [17, 16],
      [21, 16],
    ],
    [
      [24, 16],
      [28, 16],
      [31, 16],
      [35, 16],
    ],
    [
      [33, 21],
      [33, 22],
    ],
    [
      [15, 17],
      [21, 17],
      [21, 19],
    ],
    [
      [15, 18],
      [17, 18],
      [17, 19],
    ],
    [
      [50, 17],
      [48, 17],
      [46, 17],
    ],
    [
      [53, 19],
      [53, 20],
      [58, 20],
      [67, 20],
    ],
  ],
  ends: [
    { net: 'VBUS', at: [17, 16], to: 'up' },
    { net: 'PWR_FLAG', at: [21, 16], to: 'up' },
    { net: 'PWR_FLAG', at: [31, 16], to: 'up' },
    { net: '+5V', at: [35, 16], to: 'up' },
    { net: 'PWR_FLAG', at: [33, 21], to: 'up' },
    { net: 'GND', at: [33, 22], to: 'down' },
    { net: 'LOAD_OFF', at: [46, 17], to: 'left' },
  ],
}

/** Switches off what hangs on it after a while. */
export const usbTimer: Design = {
  name: 'USB timer',
  revision: '1.2',
  root: {
    file: SCHEMATIC_PATH,
    name: 'Timer',
    blocks: [
      { title: 'Start button', from: [6, 6], to: [22, 17] },
      { title: 'Timer', from: [24, 6], to: [52, 29] },
      { title: 'Programming', from: [54, 6], to: [77, 20] },
      { title: 'Status', from: [6, 19], to: [22, 33] },
    ],
    parts: [
      { ref: 'SW1', part: 'button', value: 'Start', at: [12, 13], pins: { 1: 'GND', 2: 'START' } },
      {
        ref: 'U1',
        part: 'timer chip',
        at: [38, 17],
        pins: { 1: 'RESET', 2: 'START', 3: 'LOAD_OFF', 4: 'GND', 5: 'MOSI', 6: 'MISO', 7: 'SCK', 8: '+5V' },
      },
      { ref: 'C2', part: 'capacitor', at: [47, 24], pins: { 1: '+5V', 2: 'GND' } },
      { ref: 'R5', part: 'resistor', value: '10k', at: [28, 24], pins: { 1: '+5V', 2: 'RESET' } },
      {
        ref: 'J3',
        part: 'programming header',
        value: 'ISP',
        at: [69, 13.5],
        mirror: 'y',
        pins: { 1: '+5V', 2: 'MISO', 3: 'SCK', 4: 'MOSI', 5: 'RESET', 6: 'GND' },
      },
      { ref: 'R6', part: 'resistor', value: '1k', at: [10, 26], pins: { 1: 'MOSI' } },
      { ref: 'D2', part: 'led', value: 'yellow', at: [10, 29], turn: 90, pins: { 1: 'GND' } },
      { ref: 'R7', part: 'resistor', value: '1k', at: [16, 26], pins: { 1: 'MISO' } },
      { ref: 'D3', part: 'led', value: 'red', at: [16, 29], turn: 90, pins: { 1: 'GND' } },
    ],
    notes: [
      { text: 'The yellow light is on while the timer runs, the red one after an error.', at: [6.5, 35.5] },
      { text: 'The button must not be held while the header is in use.', at: [6.5, 36.7] },
    ],
    sheets: [{ sheet: power, at: [62, 25], size: [12, 4] }],
  },
}

export const usbTimerPcb: PcbDesign = {
  outline: [100, 70, 146, 98, 2],
  cutOut: [126, 92, 134, 95, 0.5],
  holes: [
    [143, 73],
    [143, 95],
  ],
  places: {
    J1: { at: [103.2, 84], locked: true },
    R1: { at: [109.5, 87, 90] },
    R2: { at: [109.5, 81, 90] },
    F1: { at: [112, 76] },
    C1: { at: [117.5, 76, 90] },
    U1: { at: [122, 84] },
    C2: { at: [122, 79.5] },
    R5: { at: [115.5, 84, 90] },
    SW1: { at: [104, 91] },
    J3: { at: [128, 88, 90] },
    R6: { at: [114.5, 94] },
    D2: { at: [114.5, 91] },
    R7: { at: [119.5, 94] },
    D3: { at: [119.5, 91] },
    Q1: { at: [128, 76] },
    R3: { at: [124, 74] },
    R4: { at: [133, 74] },
    D1: { at: [137, 74] },
    J2: { at: [142, 82] },
  },
  texts: [
    { text: 'USB timer', at: [108, 72.5], size: 1.2 },
    { text: 'Start', at: [107.2, 97] },
    { text: '5 V out', at: [137.5, 83.5] },
    { text: 'ISP', at: [134, 85.8] },
  ],
}

/** What the board was before, the oldest first, and when it was saved. */
export const usbTimerHistory: { label: string; savedAt: string; design: Design; pcb: PcbDesign }[] = [
  { label: 'First placement', savedAt: '2026-03-02T09:14:00.000Z', ...before(['F1', 'J3', 'R5', 'R7', 'D3']) },
  { label: 'Add fuse and ISP header', savedAt: '2026-03-05T14:40:00.000Z', ...before(['R7', 'D3']) },
  { label: 'Second light for errors', savedAt: '2026-03-14T10:31:00.000Z', design: usbTimer, pcb: usbTimerPcb },
]

/**
 * The timer without some of its parts, with a light and a capacitor elsewhere, a weaker light and a resistor that has gone
 * since.
 */
function before(missing: string[]): { design: Design; pcb: PcbDesign } {
  const older = (sheet: Sheet): Sheet => ({
    ...sheet,
    parts: sheet.parts
      .filter(({ ref }) => !missing.includes(ref))
      .map((part) => (part.ref === 'R4' ? { ...part, value: '2k2' } : part)),
  })
  const spare: Sheet['parts'][number] = {
    ref: 'R8',
    part: 'resistor',
    value: '10k',
    at: [16, 26],
    pins: { 1: 'MISO', 2: 'GND' },
  }
  const root = older(usbTimer.root)
  const sheets = (root.sheets ?? []).map((entry) => ({ ...entry, sheet: older(entry.sheet) }))
  return {
    design: { ...usbTimer, revision: '1.1', root: { ...root, sheets, parts: [...root.parts, spare] } },
    pcb: {
      ...usbTimerPcb,
      places: {
        ...usbTimerPcb.places,
        C2: { at: [120.4, 78.6] },
        D1: { at: [137, 77] },
        R8: { at: [137, 92, 90] },
      },
    },
  }
}
