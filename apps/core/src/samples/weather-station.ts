import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { PcbDesign } from './pcb-file.ts'
import type { Design } from './schematic-file.ts'

const BUS = { 1: '+3V3', 2: 'SDA', 3: 'SCL', 4: 'GND' }

/** Collects what the sensors measure. */
export const controller: Design = {
  name: 'Weather controller',
  revision: '2.0',
  root: {
    file: SCHEMATIC_PATH,
    name: 'Controller',
    blocks: [
      { title: 'Supply', from: [6, 6], to: [34, 20] },
      { title: 'Controller', from: [36, 6], to: [61, 34] },
      { title: 'Sensors, display', from: [63, 6], to: [77, 37] },
      { title: 'Debugging', from: [6, 22], to: [21, 34] },
      { title: 'Status', from: [23, 22], to: [34, 36] },
    ],
    parts: [
      { ref: 'J1', part: 'supply cable', value: '5 V in', at: [10, 13.5], pins: { 2: 'GND' } },
      { ref: 'C1', part: 'large capacitor', value: '1u', at: [18, 14.5], pins: { 2: 'GND' } },
      { ref: 'U2', part: 'regulator', at: [24, 13], pins: { 1: 'GND' } },
      { ref: 'C2', part: 'large capacitor', value: '1u', at: [30, 14.5], pins: { 2: 'GND' } },
      {
        ref: 'U1',
        part: 'controller',
        at: [48, 18],
        pins: {
          ...Object.fromEntries(
            ['1', '2', '3', '7', '8', '9', '10', '11', '13', '14', '15', '20'].map((pin) => [pin, '-']),
          ),
          4: '+3V3',
          5: 'GND',
          6: 'RESET',
          12: 'LED',
          16: 'SCL',
          17: 'SDA',
          18: 'SWDIO',
          19: 'SWCLK',
        },
      },
      { ref: 'R1', part: 'resistor', value: '4k7', at: [38.5, 29.5], pins: { 1: '+3V3', 2: 'SDA' } },
      { ref: 'R2', part: 'resistor', value: '4k7', at: [44, 29.5], pins: { 1: '+3V3', 2: 'SCL' } },
      { ref: 'C3', part: 'capacitor', at: [51, 29.5], pins: { 1: '+3V3', 2: 'GND' } },
      { ref: 'C4', part: 'capacitor', at: [57, 29.5], pins: { 1: 'RESET', 2: 'GND' } },
      { ref: 'J2', part: 'sensor cable', value: 'Indoor', at: [72, 13.5], mirror: 'y', pins: BUS },
      { ref: 'J3', part: 'sensor cable', value: 'Outdoor', at: [72, 22.5], mirror: 'y', pins: BUS },
      { ref: 'J4', part: 'sensor cable', value: 'Display', at: [72, 31.5], mirror: 'y', pins: BUS },
      {
        ref: 'J5',
        part: 'debug header',
        value: 'SWD',
        at: [16, 28.5],
        mirror: 'y',
        pins: { 1: '+3V3', 2: 'SWDIO', 3: 'SWCLK', 4: 'GND' },
      },
      { ref: 'R3', part: 'resistor', value: '1k', at: [27, 28], pins: { 1: 'LED' } },
      { ref: 'D1', part: 'led', value: 'green', at: [27, 31], turn: 90, pins: { 1: 'GND' } },
    ],
    wires: [
      [
        [14, 13],
        [15, 13],
        [18, 13],
        [20, 13],
      ],
      [
        [28, 13],
        [30, 13],
        [32, 13],
      ],
      [
        [26, 17],
        [26, 18],
      ],
    ],
    ends: [
      { net: '+5V', at: [15, 13], to: 'up' },
      { net: 'PWR_FLAG', at: [18, 13], to: 'up' },
      { net: '+3V3', at: [32, 13], to: 'up' },
      { net: 'PWR_FLAG', at: [26, 17], to: 'up' },
      { net: 'GND', at: [26, 18], to: 'down' },
    ],
  },
}

export const controllerPcb: PcbDesign = {
  outline: [50, 50, 100, 84, 2],
  holes: [
    [53.5, 53.5],
    [96.5, 53.5],
    [53.5, 80.5],
    [96.5, 80.5],
  ],
  places: {
    J1: { at: [54, 64], locked: true },
    C1: { at: [60, 62, 90] },
    U2: { at: [64, 62] },
    C2: { at: [68.5, 62, 90] },
    U1: { at: [76, 66] },
    C3: { at: [76, 60.5] },
    C4: { at: [70, 67.5, 90] },
    R1: { at: [83, 61, 90] },
    R2: { at: [83, 66, 90] },
    J2: { at: [94, 58.5], label: [-2.9, 0] },
    J3: { at: [94, 69.3], label: [-2.9, 0] },
    J4: { at: [72, 54, 90] },
    J5: { at: [72, 79.5, 90] },
    R3: { at: [60, 72] },
    D1: { at: [60, 76] },
  },
  texts: [
    { text: 'Weather station', at: [62, 81], size: 1.2 },
    { text: '5 V', at: [54.5, 69.5] },
    { text: 'Indoor', at: [87, 59.5] },
    { text: 'Outdoor', at: [86.5, 71.5] },
    { text: 'Display', at: [84, 54] },
    { text: 'SWD', at: [84, 79.5] },
  ],
}

/** Measures temperature, humidity and air pressure. */
export const sensor: Design = {
  name: 'Weather sensor',
  revision: '1.1',
  root: {
    file: SCHEMATIC_PATH,
    name: 'Sensor',
    blocks: [
      { title: 'To the controller', from: [6, 6], to: [24, 24] },
      { title: 'Sensor', from: [26, 6], to: [56, 24] },
    ],
    parts: [
      { ref: 'J1', part: 'sensor cable', value: 'Controller', at: [12, 15.5], pins: BUS },
      {
        ref: 'U1',
        part: 'weather sensor',
        at: [39, 15.5],
        pins: { 1: 'GND', 2: '+3V3', 3: 'SDA', 4: 'SCL', 5: 'GND', 8: '+3V3' },
      },
      { ref: 'C1', part: 'capacitor', at: [47, 15.5], pins: { 1: '+3V3', 2: 'GND' } },
      { ref: 'C2', part: 'capacitor', at: [52, 15.5], pins: { 1: '+3V3', 2: 'GND' } },
    ],
    wires: [
      [
        [9, 22],
        [13, 22],
      ],
      [
        [19, 21],
        [19, 22],
      ],
    ],
    ends: [
      { net: '+3V3', at: [9, 22], to: 'up' },
      { net: 'PWR_FLAG', at: [13, 22], to: 'up' },
      { net: 'PWR_FLAG', at: [19, 21], to: 'up' },
      { net: 'GND', at: [19, 22], to: 'down' },
    ],
  },
}

export const sensorPcb: PcbDesign = {
  outline: [30, 30, 52, 46, 1.5],
  holes: [
    [49.5, 32.5],
    [49.5, 43.5],
  ],
  places: {
    J1: { at: [33, 35], locked: true },
    U1: { at: [44, 38] },
    C1: { at: [40.5, 34] },
    C2: { at: [40.5, 42] },
  },
  texts: [{ text: 'Air', at: [45.5, 44.4], size: 1 }],
}
