import type { InventoryItemInput } from '@orvenix/model/shopping'
import { create } from 'zustand'
import { quantityValue } from '../shopping/cart-items.ts'

/** What has been typed to add an item to the stock. */
export interface NewStock {
  name: string
  mpn: string
  quantity: string
  location: string
  /** With commas between them. */
  tags: string
  photo: File | null
}

const NOTHING: NewStock = { name: '', mpn: '', quantity: '1', location: '', tags: '', photo: null }

/** By account: whoever closes the inventory or has to sign in again goes on where they were, and nobody else sees it. */
const useStore = create<Record<string, NewStock>>(() => ({}))

export const useNewStock = (account: string): NewStock => useStore((store) => store[account] ?? NOTHING)

export const editNewStock = (account: string, edits: Partial<NewStock>): void =>
  useStore.setState((store) => ({ [account]: { ...(store[account] ?? NOTHING), ...edits } }))

export const dropNewStock = (account: string): void => useStore.setState({ [account]: NOTHING })

/** The item as it is sent; null while something is missing. */
export function stockInput(typed: NewStock): InventoryItemInput | null {
  const name = typed.name.trim()
  const quantity = quantityValue(typed.quantity)
  if (!name || !Number.isSafeInteger(quantity) || quantity < 0) return null
  const [mpn, location] = [typed.mpn.trim(), typed.location.trim()]
  const tags = typed.tags
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean)
  return {
    name,
    quantity,
    source: 'orvenix',
    ...(mpn && { mpn }),
    ...(location && { location }),
    ...(tags.length > 0 && { tags }),
  }
}
