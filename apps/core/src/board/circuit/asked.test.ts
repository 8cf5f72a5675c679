import { expect, test } from 'vitest'
import { askedCircuit } from './asked.ts'
import { SymbolLibrary } from './parts/symbol-library.ts'

const pins = ['power_in VDD', 'input EN', 'bidirectional IO', 'output OUT', 'power_in GND'].map((pin, index) => {
  const [type = '', name = ''] = pin.split(' ')
  return `(pin ${type} line (at 0 0 0) (length 2.54) (name "${name}") (number "${index + 1}"))`
})
const chip = `(kicad_symbol_lib (symbol "Chip" (property "Reference" "U") (symbol "Chip_1_1" ${pins.join(' ')})))`

test('open supplies and inputs of a chip are told, which no check finds once they are marked as open', async () => {
  const part = { ref: 'U1', symbol: 'Own:Chip', footprint: 'Own:Chip', pins: { OUT: 'LED', GND: 'GND' } }
  const others = ['LED', 'GND'].map((net, index) => ({ ref: `J${index + 1}`, footprint: 'Own:Plug', pins: [net] }))
  const library = new SymbolLibrary(() => Promise.resolve(chip))
  const { notes } = await askedCircuit({ title: 'Chip', parts: [part, ...others], remove: [] }, library)
  expect(notes).toEqual(['U1 has nothing at its supply 1 VDD.', 'U1 has nothing at its input 2 EN.'])
  const plug = { ...part, symbol: 'Connector:Chip' }
  const { notes: ofPlug } = await askedCircuit({ title: 'Chip', parts: [plug, ...others], remove: [] }, library)
  expect(ofPlug).toEqual(['U1 has nothing at its supply 1 VDD.'])
})

test.each<[symbol: string, nets: string[], said: string[], other?: string]>([
  ['led', ['GND', 'LAMP'], []],
  ['led', ['LAMP', '+5V'], []],
  ['led', ['LAMP', 'GND'], ['D1 never lights']],
  ['led', ['+5V', 'LAMP'], ['D1 never lights']],
  ['led', ['GND', '+5V'], ['without a resistor it burns out']],
  ['led', ['LAMP', 'GND'], [], '-12V'],
  ['diode', ['+5V', 'LAMP'], []],
  ['zener diode', ['+5V', 'GND'], []],
  ['zener diode', ['GND', '+5V'], ['D1 leads from +5V straight to GND']],
  ['polarized capacitor', ['+5V', 'GND'], []],
  ['polarized capacitor', ['GND', '+5V'], ['D1 has its plus pole at GND']],
])('what stands the wrong way round is told: a %s at %j', async (symbol, nets, said, other = 'FREE') => {
  const parts = [
    { ref: 'D1', symbol, footprint: 'Own:Part', pins: nets },
    { ref: 'J1', footprint: 'Own:Plug', pins: ['+5V', 'GND', 'LAMP', other] },
    { ref: 'J2', footprint: 'Own:Plug', pins: [other] },
  ]
  const library = new SymbolLibrary(() => Promise.resolve(undefined))
  const { notes } = await askedCircuit({ title: 'Lamp', parts, remove: [] }, library)
  expect(notes.filter((note) => note.startsWith('D1'))).toEqual(said.map((text) => expect.stringContaining(text)))
})

test.each([
  [{ A5: 'CC1', B5: 'CC2' }, []],
  [{ A5: 'CC1' }, ['nothing at B5 CC2']],
  [{}, ['nothing at A5 CC1, B5 CC2']],
  [{ A5: 'CC1', B5: 'CC1' }, ['CC1 and CC2 joined']],
])('a USB-C socket with %j is fed, or somebody is told', async (signs, said) => {
  const socket = { ref: 'J1', footprint: 'Own:USB_C_Receptacle_Small', pins: { A4: 'VBUS', A12: 'GND', ...signs } }
  const plug = { ref: 'J2', footprint: 'Own:Plug', pins: ['VBUS', 'GND', 'CC1', 'CC2'] }
  const others = [plug, { ...plug, ref: 'J3' }]
  const library = new SymbolLibrary(() => Promise.resolve(undefined))
  const { notes } = await askedCircuit({ title: 'USB', parts: [socket, ...others], remove: [] }, library)
  expect(notes).toEqual(said.map((text) => expect.stringContaining(text)))
})
