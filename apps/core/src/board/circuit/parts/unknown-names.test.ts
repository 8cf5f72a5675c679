import { expect, test } from 'vitest'
import { FootprintLibrary } from './footprint-library.ts'
import { SymbolLibrary } from './symbol-library.ts'
import { refuseUnknownNames } from './unknown-names.ts'

const sensor = `(kicad_symbol_lib (symbol "Sensor" (property "Reference" "U") (property "Footprint" "Package_SO:SOIC-8_3.9x4.9mm_P1.27mm_EP2x3mm")
  (symbol "Sensor_1_1" (pin passive line (at 0 0 0) (length 2.54) (name "A") (number "1")))))`

test('a footprint that only the symbol names has to be there, too, but for parts that have one', async () => {
  const symbols = new SymbolLibrary(() => Promise.resolve(sensor), [])
  const footprints = new FootprintLibrary(() => Promise.resolve(undefined), undefined)
  const refuse = (drawn: string[]) =>
    refuseUnknownNames([{ ref: 'U1', symbol: 'Own:Sensor' }], new Set(drawn), symbols, footprints, () =>
      Promise.resolve([]),
    )
  await expect(refuse([])).rejects.toThrow(/U1: there is no footprint .*EP2x3mm\. Nearest: Package_SO:SOIC-8_3/)
  await refuse(['U1'])
})
