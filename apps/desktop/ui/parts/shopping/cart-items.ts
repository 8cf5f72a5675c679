import type { CartItem } from '@orvenix/model/core-answers'

export const STATUS_LABEL: Record<CartItem['status'], string> = {
  needed: 'To order',
  ordered: 'Ordered',
  received: 'Received',
}

export const itemLabel = ({ mpn, value, description, kind }: CartItem): string =>
  mpn || value || description || kind || ''

/** What else tells the item from others, under its label. */
export function itemSubtitle(item: CartItem): string {
  const { kind, refs, mpn, value, footprint, manufacturer, sku, notes } = item
  const texts = [
    kind === 'pcb' ? 'PCB' : kind === 'other' ? 'Other item' : '',
    refs?.join(', '),
    mpn && value,
    footprint,
    manufacturer,
    sku && `SKU ${sku}`,
    notes && 'Has notes',
  ]
  return texts.filter(Boolean).join(' · ')
}

/** The number that a quantity's text stands for: none is 0, and NaN is what is no decimal number. */
export function quantityValue(text: string): number {
  const typed = text.trim()
  return /^[-+.\de]*$/i.test(typed) ? Number(typed) : NaN
}

export const isQuantity = (text: string): boolean => {
  const value = quantityValue(text)
  return text.trim() !== '' && Number.isSafeInteger(value) && value >= 0
}

export const QUANTITY_RULE = 'Enter a whole quantity of 0 or more.'

/** Whether what was typed for a new item is a part number rather than a description. */
export const looksLikeMpn = (text: string): boolean => text.length <= 60 && /\d/.test(text) && !/\s/.test(text)
