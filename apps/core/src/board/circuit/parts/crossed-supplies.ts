import { type CircuitPart, isGround, isPlus } from '../circuit.ts'
import type { LibraryEntry } from './find-parts.ts'
import { pinsOf, type SymbolLibrary } from './symbol-library.ts'

/**
 * Why a part whose pins somebody has numbered by heart would burn: the symbol of that very part, in that package, has its ground
 * where a supply is to lie. A plain box takes any numbers, and so do checks.
 */
export async function crossedSupplies(
  { ref, value, symbol, footprint, pins }: CircuitPart,
  symbols: SymbolLibrary,
  entries: () => Promise<LibraryEntry[]>,
): Promise<string[]> {
  if (!/^(?:U|IC)\d/i.test(ref) || (symbol && !symbol.startsWith('Circuit:'))) return []
  const isSame = ({ kind, id, footprint: own }: LibraryEntry) =>
    kind === 'symbol' && own === footprint && id.replace(/^.*?:/, '').toLowerCase() === value.toLowerCase()
  const id = (await entries()).find(isSame)?.id
  const found = id ? await symbols.find(id) : undefined
  const own = found ? pinsOf(found) : []
  const crossed = own.find(({ number, name }) => isGround(name) && isPlus(pins.get(number) ?? ''))
  if (!crossed) return []
  const all = own.map(({ number, name }) => `${number} ${name}`).join(', ')
  return [
    `${ref}: pin ${crossed.number} of ${value} is its ground, not ${pins.get(crossed.number)}. Its pins are ${all}: take the symbol ${id}.`,
  ]
}
