import { expect, test } from 'vitest'
import { schematicNets } from './schematic-nets.ts'
import { readSchematic } from './schematic.ts'

const pin = (number: string, name: string, y: number, type = 'passive') =>
  `(pin ${type} line (at 0 ${-y} 0) (name "${name}") (number "${number}"))`

/** One pin, two of which one can do something else, a chip's second unit, two pins on one place, a supply. */
const LIBRARY = `(lib_symbols
  (symbol "T" (symbol "T_1_1" ${pin('1', '~', 0)}))
  (symbol "U" (symbol "U_1_1" ${pin('1', 'IN', 0)}
    (pin passive line (at 0 -10 0) (name "IO") (number "2") (alternate "SDA" passive line))))
  (symbol "DUAL" (symbol "DUAL_1_1" ${pin('1', 'IN', 0)}) (symbol "DUAL_2_1" ${pin('2', 'IN', 0)}))
  (symbol "NC" (symbol "NC_1_1" ${pin('1', 'NC', 0, 'no_connect')} ${pin('2', 'NC', 0, 'no_connect')}))
  (symbol "VSS" (power) (symbol "VSS_1_1" (pin power_in line (at 0 0 0) hide (name "GND") (number "1"))))
  (symbol "GND" (power) (symbol "GND_1_1" ${pin('1', 'GND', 0, 'power_in')})))`

const part = (ref: string, x: number, y: number, library = 'T', more = '') =>
  `(symbol (lib_id "${library}") (at ${x} ${y} 0) (unit 1) (uuid "${ref}") (property "Reference" "${ref}") (property "Value" "${library}") ${more})`
const label = (text: string, x: number, y: number, kind = 'label') => `(${kind} "${text}" (at ${x} ${y} 0))`
const line = (kind: 'wire' | 'bus', ...[x, y, toX, toY]: [number, number, number, number]) =>
  `(${kind} (pts (xy ${x} ${y}) (xy ${toX} ${toY})))`
const sheet = (name: string, ...pins: string[]) =>
  `(sheet (uuid "${name}") (property "Sheetname" "${name}") (property "Sheetfile" "${name}.kicad_sch") ${pins.join(' ')})`
/** A part and a wire of the bus "name" that leads out of the sheet. */
const below = (ref: string, bus: string, wire: string) =>
  label(bus, 0, 0, 'hierarchical_label') + part(ref, 9, 9) + label(wire, 9, 9)

/** The nets of a root sheet and of those below it, each with its pins. */
async function netsOf(root: string, sheets: Record<string, string> = {}, settings?: unknown, version = 20250114) {
  const texts: Record<string, string> = { board: root, ...sheets }
  const read = (path: string) => {
    const name = path.replace('.kicad_sch', '')
    const content = texts[name]
    const saved = name === 'board' ? version : 20211123
    return Promise.resolve(content && `(kicad_sch (version ${saved}) (uuid "root") ${LIBRARY} ${content})`)
  }
  const nets = schematicNets(await readSchematic(read, 'board.kicad_sch', settings))
  return nets.map(({ name, pins }) =>
    [name, ...pins.map(({ symbol, pin: { number } }) => symbol.ref + number)].join(' '),
  )
}

test.each<[string, string, string[]]>([
  ['by its pin', part('R1', 0, 0) + part('R2', 0, 0), ['Net-(R1-Pad1) R11 R21']],
  [
    'by the name of its pin',
    part('R1', 0, 0) + part('U1', 0, 0, 'U'),
    ['Net-(U1-IN) R11 U11', 'unconnected-(U1-IO-Pad2) U12'],
  ],
  [
    'by what its pin does here',
    part('R1', 0, 10) + part('U1', 0, 0, 'U', '(pin "2" (alternate "SDA"))'),
    ['Net-(U1-SDA) R11 U12', 'unconnected-(U1-IN-Pad1) U11'],
  ],
  ['by unit and pin', part('R1', 0, 0) + part('U1', 0, 0, 'DUAL'), ['Net-(U1A-IN) R11 U11']],
  [
    'for each of the pins that stay open, whatever touches them',
    part('J1', 0, 0, 'NC') + line('wire', 0, 0, 9, 0),
    ['unconnected-(J1-NC-Pad1) J11', 'unconnected-(J1-NC-Pad2) J12'],
  ],
  [
    'by a global label before a local one',
    part('R1', 0, 0) + label('A', 0, 0) + label('Z/1', 0, 0, 'global_label'),
    ['Z{slash}1 R11'],
  ],
  [
    'by a supply that a local label names, too',
    part('R1', 0, 0) + label('GND', 0, 0) + part('R2', 5, 0) + part('#PWR1', 5, 0, 'GND'),
    ['GND R11 R21'],
  ],
])('a net is named %s', async (_case, content, nets) => expect(await netsOf(content)).toEqual(nets))

test('the first sheet tells whether supplies are named by their values or by their pins', async () => {
  const inside = part('R1', 0, 0) + part('#PWR1', 0, 0, 'VSS')
  expect(await netsOf(sheet('A'), { A: inside })).toEqual(['VSS R11'])
  expect(await netsOf(sheet('A'), { A: inside }, undefined, 20211123)).toEqual(['GND R11'])
})

test('the pin of a sheet reaches hierarchical labels there, and no others', async () => {
  const root = sheet('A', label('IN', 0, 0, 'pin'), label('OUT', 5, 0, 'pin')) + part('R1', 0, 0) + part('R2', 5, 0)
  const inside = part('R3', 0, 0) + label('IN', 0, 0, 'hierarchical_label') + part('R4', 5, 0) + label('OUT', 5, 0)
  expect(await netsOf(root, { A: inside })).toEqual(['/A/IN R11 R31', '/OUT R21', '/A/OUT R41'])
})

test('the wires of a bus go through sheets, whatever the bus is called there', async () => {
  const row = { A: below('R1', 'D[0..1]', 'D1'), B: below('R2', 'Q[4..5]', 'Q5') }
  const unnamed = sheet('A', label('D[0..1]', 0, 0, 'pin')) + sheet('B', label('Q[4..5]', 9, 0, 'pin'))
  expect(await netsOf(unnamed + line('bus', 0, 0, 9, 0), row)).toEqual(['/A/D1 R11 R21'])

  const group = { A: below('R1', 'AUX_PHY{I2C}', 'AUX_PHY.SDA'), B: below('R2', '{SDA,SCL}', 'SDA') }
  const root =
    sheet('A', label('AUX_PHY{I2C}', 0, 0, 'pin')) +
    sheet('B', label('{SDA,SCL}', 9, 0, 'pin')) +
    line('bus', 0, 0, 9, 0)
  const joined = ['/A/AUX_PHY.SDA R11 R21']
  expect(await netsOf(root + '(bus_alias "I2C" (members "SCL" "SDA"))', group)).toEqual(joined)
  expect(await netsOf(root, group, { schematic: { bus_aliases: { I2C: ['SCL', 'SDA'] } } })).toEqual(joined)
})
