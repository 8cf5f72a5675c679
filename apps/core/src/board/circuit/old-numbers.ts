import { orderFields } from '../parts-list/order-fields.ts'

/** What makes a part another one to buy, and the fields by which it is ordered. */
interface Bought {
  value: string
  footprint: string
  symbol?: string | undefined
  fields: Readonly<Record<string, string>>
}

export interface Exchange {
  ref: string
  old: Bought
  now: Bought
}

/** Says by which numbers parts that were exchanged would still be ordered as the old ones: those that they have kept. */
export function oldNumbers(exchanges: Exchange[]): string[] {
  const kept = new Map<string, string[]>()
  for (const { ref, old, now } of exchanges) {
    if (old.value === now.value && old.footprint === now.footprint && old.symbol === now.symbol) continue
    const own = orderFields(old.fields).filter(([name, text]) => now.fields[name] === text)
    const numbers = own.map(([name, text]) => `${name} ${text}`).toSorted()
    if (own.length > 0) kept.set(numbers.join(', '), [...(kept.get(numbers.join(', ')) ?? []), ref])
  }
  return [...kept].map(
    ([numbers, refs]) =>
      `${refs.join(', ')} still ${refs.length > 1 ? 'have' : 'has'} the order data of the part before: ${numbers}. Change these "fields", or empty them.`,
  )
}

/** As many letters the numbers of parts share that differ in their voltage or package only. */
const ALIKE = 5

/** Of other makers, such parts share the number in the middle: NE555P and TLC555, 74HC595 and SN74HCT595. */
const numberIn = (name: string) => (name.match(/\d{3,}/g) ?? []).toSorted((a, b) => b.length - a.length)[0]

const areAlike = (one: string, other: string) => {
  const least = Math.min(ALIKE, one.length, other.length)
  const isSame = one.slice(0, least).toUpperCase() === other.slice(0, least).toUpperCase()
  return isSame || (numberIn(one) !== undefined && numberIn(one) === numberIn(other))
}

/** Chips that were exchanged, and are still drawn as the old ones: their pins may lie elsewhere. */
export function oldPins(exchanges: Exchange[]): string[] {
  return exchanges.flatMap(({ ref, old, now }) => {
    const drawn = now.symbol?.replace(/^.*:/, '') ?? ''
    const isOther = /^(?:U|IC|Q|T)\d/i.test(ref) && old.symbol === now.symbol && areAlike(drawn, old.value)
    return isOther && !areAlike(drawn, now.value)
      ? [`${ref} is still drawn as ${drawn}: ${now.value} may have other pins. Give it the symbol of its own.`]
      : []
  })
}
