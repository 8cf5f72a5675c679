import { orderFields } from '../parts-list/order-fields.ts'

/** What makes a part another one to buy, and the fields by which it is ordered. */
interface Bought {
  value: string
  footprint: string
  symbol?: string | undefined
  fields: Readonly<Record<string, string>>
}

/** Says by which numbers a part that was exchanged would still be ordered as the old one: those that it has kept. */
export function oldNumbers(ref: string, old: Bought, now: Bought): string[] {
  if (old.value === now.value && old.footprint === now.footprint && old.symbol === now.symbol) return []
  const kept = orderFields(old.fields).filter(([name, text]) => now.fields[name] === text)
  if (kept.length === 0) return []
  const numbers = kept.map(([name, text]) => `${name} ${text}`).join(', ')
  return [`${ref} still has the order data of the part before: ${numbers}. Change these "fields", or empty them.`]
}
