import { parse } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { powerSymbol } from '../../schematic/symbols.ts'
import { SymbolLibrary } from './symbol-library.ts'

test.each([
  ['+5V', 'power:VCC', ''],
  ['+5V', 'power:+5V', 'hide'],
  ['AGND', 'power:AGND', 'hide'],
  ['PWR_FLAG', 'power:PWR_FLAG', ''],
])('%s gets the symbol %s, which joins it with no other supply', async (net, id, hidden) => {
  const drawn = ['VCC', 'GND'].map((name) =>
    parse(powerSymbol(name).replace('(length 0)', `(length 0) ${hidden} `).replace('"~"', `"${name}"`)),
  )
  const library = new SymbolLibrary(() => Promise.resolve(undefined), drawn)
  expect((await library.power(net)).id).toBe(id)
})
