import { expect, test } from 'vitest'
import { crossedSupplies } from './crossed-supplies.ts'
import { SymbolLibrary } from './symbol-library.ts'

const pins = ['GND', 'VO', 'VI'].map(
  (name, index) => `(pin power_in line (at 0 0 0) (length 2.54) (name "${name}") (number "${index + 1}"))`,
)
const symbols = new SymbolLibrary(() =>
  Promise.resolve(`(kicad_symbol_lib (symbol "REG1117" (symbol "REG1117_1_1" ${pins.join(' ')})))`),
)
const entry = { kind: 'symbol' as const, id: 'Regulators:REG1117', about: '', footprint: 'Own:SOT-223' }

test.each([
  ['in another order', {}, ['+5V', 'GND', '+3V3'], 1],
  ['in its own order', {}, ['GND', '+3V3', '+5V'], 0],
  ['below ground', {}, ['-5V', 'GND', '+3V3'], 0],
  ['in another package', { footprint: 'Own:TO-220' }, ['+5V', 'GND', '+3V3'], 0],
  ['of another part', { value: 'REG78' }, ['+5V', 'GND', '+3V3'], 0],
  ['with a symbol that somebody has chosen', { symbol: 'Own:Regulator' }, ['+5V', 'GND', '+3V3'], 0],
])('a regulator with pins %s', async (_what, other, nets, said) => {
  const part = {
    ref: 'U1',
    value: 'REG1117',
    footprint: 'Own:SOT-223',
    block: '',
    fields: {},
    names: new Map<string, string>(),
  }
  const numbered = new Map(nets.map((net, index) => [String(index + 1), net]))
  const reasons = await crossedSupplies({ ...part, pins: numbered, ...other }, symbols, () => Promise.resolve([entry]))
  expect(reasons).toHaveLength(said)
})
