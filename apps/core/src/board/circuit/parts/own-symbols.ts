import { chip, GRID, type SymbolShape, SYMBOLS } from '../../schematic/symbols.ts'
import { type CircuitPart, isGround, soundsLikeSupply, pointsDown } from '../circuit.ts'

const stroke = (width: number) => `(stroke (width ${width}) (type default))`
const line = (points: string, width = 0.254, fill = 'none') =>
  `(polyline (pts ${points
    .split(' ')
    .map((point) => `(xy ${point.replace(',', ' ')})`)
    .join(' ')}) ${stroke(width)} (fill (type ${fill})))`
const arc = (start: string, mid: string, end: string) =>
  `(arc (start ${start}) (mid ${mid}) (end ${end}) ${stroke(0.254)} (fill (type none)))`
const circle = (x: number, y: number, radius: number) =>
  `(circle (center ${x} ${y}) (radius ${radius}) ${stroke(0.254)} (fill (type none)))`

const twoEnds = (
  drawings: string,
  isUpright: boolean,
  names: [string, string],
  reach = 3.81,
  length = 2.54,
): SymbolShape => ({
  pins: names.map((name, index) => {
    const end = index === 0 ? -reach : reach
    const place = isUpright ? { x: 0, y: -end, angle: index ? 90 : 270 } : { x: end, y: 0, angle: index ? 180 : 0 }
    return { number: String(index + 1), name, type: 'passive', length, ...place } as SymbolShape['pins'][number]
  }),
  drawings,
  fields: { reference: [2.54, 1.27], value: [2.54, -1.27], justify: 'left' },
})

const diode = (cathode: string) =>
  twoEnds(line(cathode) + line('1.27,0 -1.27,0', 0) + line('1.27,1.27 1.27,-1.27 -1.27,0 1.27,1.27'), false, ['K', 'A'])

/** Control on the left, the other two above each other. */
const transistor = (drawings: string, pins: [number: string, name: string][]): SymbolShape => ({
  pins: pins.map(([number, name], index) => {
    const place = [
      { x: -5.08, y: 0, angle: 0 },
      { x: 2.54, y: 5.08, angle: 270 },
      { x: 2.54, y: -5.08, angle: 90 },
    ][index]
    return {
      number,
      name,
      type: index === 0 ? 'input' : 'passive',
      length: 2.54,
      ...place,
    } as SymbolShape['pins'][number]
  }),
  drawings: drawings + circle(1.27, 0, 2.8194),
  fields: { reference: [5.08, 1.27], value: [5.08, -1.27], justify: 'left' },
})

const bipolar = (arrow: string) =>
  line('0.635,1.905 0.635,-1.905', 0.508) +
  line('-2.54,0 0.635,0', 0) +
  line('0.635,0.635 2.54,2.54', 0) +
  line('0.635,-0.635 2.54,-2.54', 0) +
  line(arrow, 0, 'outline')

const fieldEffect = (arrow: string) =>
  line('-2.54,0 0.254,0', 0) +
  line('0.254,1.905 0.254,-1.905') +
  line('0.762,2.286 0.762,1.27') +
  line('0.762,0.508 0.762,-0.508') +
  line('0.762,-1.27 0.762,-2.286') +
  line('0.762,1.778 2.54,1.778 2.54,2.54', 0) +
  line('0.762,-1.778 2.54,-1.778 2.54,-2.54', 0) +
  line('0.762,0 2.54,0 2.54,-1.778', 0) +
  line(arrow, 0, 'outline')

/** What nearly every circuit needs, for computers without KiCad's libraries. Pins of transistors are those of SOT-23. */
export const OWN_SYMBOLS: Record<string, SymbolShape> = {
  'Device:D': diode('-1.27,1.27 -1.27,-1.27'),
  'Device:D_Schottky': diode('-1.905,0.635 -1.905,1.27 -1.27,1.27 -1.27,-1.27 -0.635,-1.27 -0.635,-0.635'),
  'Device:D_Zener': diode('-1.27,-1.27 -1.27,1.27 -0.762,1.27'),
  'Device:L': twoEnds(
    [2.54, 1.27, 0, -1.27].map((top) => arc(`0 ${top}`, `0.635 ${top - 0.635}`, `0 ${top - 1.27}`)).join(''),
    true,
    ['1', '2'],
    3.81,
    1.27,
  ),
  'Device:FerriteBead': twoEnds(
    line('-1.016,2.54 1.016,2.54 1.016,-2.54 -1.016,-2.54 -1.016,2.54') + line('-1.778,-0.762 1.778,0.762'),
    true,
    ['1', '2'],
    3.81,
    1.27,
  ),
  'Device:C_Polarized': twoEnds(
    line('-2.286,0.508 2.286,0.508 2.286,1.016 -2.286,1.016 -2.286,0.508') +
      line('-2.286,-0.508 2.286,-0.508 2.286,-1.016 -2.286,-1.016 -2.286,-0.508', 0, 'outline') +
      line('-1.778,2.286 -0.762,2.286', 0) +
      line('-1.27,2.794 -1.27,1.778', 0),
    true,
    ['+', '-'],
    3.81,
    2.794,
  ),
  'Device:Crystal': twoEnds(
    line('-1.143,2.54 1.143,2.54 1.143,-2.54 -1.143,-2.54 -1.143,2.54') +
      line('-1.905,-1.27 -1.905,1.27', 0.508) +
      line('1.905,-1.27 1.905,1.27', 0.508),
    false,
    ['1', '2'],
    3.81,
    1.905,
  ),
  'Transistor_BJT:Q_NPN_BEC': transistor(bipolar('1.27,-1.778 1.778,-1.27 2.286,-2.286 1.27,-1.778'), [
    ['1', 'B'],
    ['3', 'C'],
    ['2', 'E'],
  ]),
  'Transistor_BJT:Q_PNP_BEC': transistor(bipolar('2.286,1.778 1.778,2.286 1.27,1.27 2.286,1.778'), [
    ['1', 'B'],
    ['2', 'E'],
    ['3', 'C'],
  ]),
  'Transistor_FET:Q_NMOS_GSD': transistor(fieldEffect('1.016,0 2.032,0.381 2.032,-0.381 1.016,0'), [
    ['1', 'G'],
    ['3', 'D'],
    ['2', 'S'],
  ]),
  'Transistor_FET:Q_PMOS_GSD': SYMBOLS['Transistor_FET:P-channel'],
}

/** What people call the usual symbols. */
export const KINDS: Readonly<Record<string, string>> = {
  resistor: 'Device:R',
  capacitor: 'Device:C',
  'polarized capacitor': 'Device:C_Polarized',
  inductor: 'Device:L',
  'ferrite bead': 'Device:FerriteBead',
  diode: 'Device:D',
  'schottky diode': 'Device:D_Schottky',
  'zener diode': 'Device:D_Zener',
  led: 'Device:LED',
  crystal: 'Device:Crystal',
  fuse: 'Device:Polyfuse',
  button: 'Switch:SW_Push',
  'npn transistor': 'Transistor_BJT:Q_NPN_BEC',
  'pnp transistor': 'Transistor_BJT:Q_PNP_BEC',
  'n-channel mosfet': 'Transistor_FET:Q_NMOS_GSD',
  'p-channel mosfet': 'Transistor_FET:Q_PMOS_GSD',
}

const INPUTS =
  /^(?:~\{)?(?:.*IN[PN+-]?\d*|RX[DI]?\d*|N?RE?SE?T.*|MCLR|EN\w*|CE|N?CS\w*|N?OE|SDI|MOSI|SCK|SCL|CLK\w*|XI|XTAL1|OSC1?|BOOT\w*|MODE\w*|FB|ADJ|A[0-2]|PWM\w*|DIR|STEP|SLEEP|USBD?[PM]|D[PM+-]|UD[+-])\}?$/i

/** A box with a part's pins: supplies above, grounds below, inputs left. Connectors have them all on one side, in order. */
export function plainBox({ ref, pins, names }: CircuitPart): SymbolShape {
  const numbers = [...new Set([...names.keys(), ...pins.keys()])].toSorted(byNumber)
  // Several pins of one name and net are drawn as one.
  const merged = new Map<string, string[]>()
  for (const number of numbers) {
    const [name, net] = [names.get(number), pins.get(number)]
    const key = name && net ? `${name} ${net}` : number
    merged.set(key, [...(merged.get(key) ?? []), number])
  }
  const isConnector = /^(?:J|P|CN|X|H)\d/.test(ref)
  const entry = (own: string[]) => {
    const [first = ''] = own
    const [net, name] = [pins.get(first) ?? '', names.get(first) ?? '']
    // A regulator feeds what stands behind it.
    const type = soundsLikeSupply(net) && /^V?OUT|^VO$/i.test(name) ? 'power_out' : 'passive'
    return { text: `${own.join(',')} ${name.replaceAll(' ', '_') || '~'} ${type}`, net, name }
  }
  const all = [...merged.values()].map(entry)
  const texts = (some: typeof all) => some.map(({ text }) => text)
  if (isConnector) return plug(all)
  const isPower = ({ net }: (typeof all)[number]) => soundsLikeSupply(net)
  const below = all.filter(({ net }) => isGround(net) || (soundsLikeSupply(net) && pointsDown(net)))
  const feeding = all.filter((pin) => isPower(pin) && !below.includes(pin))
  // What only turns one supply into another has them left and right.
  const above =
    new Set(feeding.map(({ net }) => net)).size > 1 && feeding.length + below.length === all.length ? [] : feeding
  const signals = all.filter((pin) => !above.includes(pin) && !below.includes(pin))
  const isNamed = signals.some(({ name }) => INPUTS.test(name))
  const half = Math.ceil(signals.length / 2)
  let left = isNamed ? signals.filter(({ name }) => INPUTS.test(name)) : signals.slice(0, half)
  // Neither side may be left nearly empty beside a long one.
  if (left.length > signals.length * 0.7 || left.length < signals.length * 0.3) left = signals.slice(0, half)
  const right = signals.filter((pin) => !left.includes(pin))
  // Names of supplies stand upright, and may meet in the middle.
  const longest = (some: typeof all) => Math.max(0, ...some.map(({ name }) => name.length + 1))
  const rows = Math.ceil((longest(above) + longest(below)) * 0.45)
  const padding = Array.from({ length: Math.max(0, rows - Math.max(left.length, right.length)) }, () => '')
  return chip([...texts(left), ...padding], texts(isNamed ? right : right.toReversed()), texts(above), texts(below))
}

/** The pins of a connector, one below the other at its right side. */
function plug(pins: { text: string; name: string }[]): SymbolShape {
  const width = GRID * Math.max(1, Math.ceil((Math.max(...pins.map(({ name }) => name.length)) * 1.15 + 1.5) / GRID))
  const top = (GRID * (pins.length + 1)) / 2
  return {
    pins: pins.flatMap(({ text }, index) => {
      const [numbers = '', name = '~', type = 'passive'] = text.split(' ')
      const place = { x: GRID, y: top - GRID * (index + 1), angle: 180 as const, length: GRID }
      return numbers
        .split(',')
        .map((number, repeated) => ({ number, name, type, ...place, ...(repeated > 0 && { hidden: true as const }) }))
    }),
    drawings: `(rectangle (start ${-width} ${top}) (end 0 ${-top}) ${stroke(0.254)} (fill (type background)))`,
    namesPins: true,
    fields: { reference: [-width, top + 3.302], value: [-width, top + 1.27], justify: 'left' },
  }
}

const byNumber = (a: string, b: string) => a.localeCompare(b, 'en', { numeric: true })
