import type { CartItem } from '@orvenix/model/core-answers'
import type { CartItemChange, CartItemPatch } from '@orvenix/model/shopping'
import { quantityValue } from './cart-items.ts'

/** An item while somebody edits it. Others may change it meanwhile. */
export interface ShoppingDraft {
  /** The item as it was when its values were last taken over. */
  base: CartItem
  /** As typed. */
  quantity: string
  destinationId: string
  status: CartItem['status']
  notes: string
}

/** What can be edited, in the order in which it is told of. */
const FIELD_LABEL = {
  quantity: 'quantity',
  destinationId: 'supplier',
  status: 'order status',
  notes: 'notes',
} as const

export type EditedField = keyof typeof FIELD_LABEL
const EDITED_FIELDS = Object.keys(FIELD_LABEL) as EditedField[]

export const createShoppingDraft = (item: CartItem): ShoppingDraft => ({
  base: { ...item },
  quantity: String(item.quantity),
  destinationId: item.destinationId,
  status: item.status,
  notes: item.notes ?? '',
})

/** Only what the user has changed: whatever others change beside it stays theirs. */
export function shoppingDraftPatch(draft: ShoppingDraft): CartItemPatch {
  const edited = { ...draft, quantity: quantityValue(draft.quantity) }
  return pick(edited, (field) => edited[field] !== valueOf(draft.base, field))
}

export const draftHasChanges = (draft: ShoppingDraft | undefined): boolean =>
  draft !== undefined && (draft.quantity.trim() === '' || Object.keys(shoppingDraftPatch(draft)).length > 0)

/** The user's edits over the item as it is now. */
export function rebaseShoppingDraft(draft: ShoppingDraft, current: CartItem): ShoppingDraft {
  const patch = shoppingDraftPatch(draft)
  const latest = createShoppingDraft(current)
  const kept = pick(draft, (field) => field in patch)
  return { ...latest, ...kept }
}

/** The fields that somebody else has changed in another way than the user. */
export function conflictingFields(draft: ShoppingDraft, current: CartItem): EditedField[] {
  const patch = shoppingDraftPatch(draft)
  return EDITED_FIELDS.filter((field) => {
    const now = valueOf(current, field)
    return field in patch && now !== valueOf(draft.base, field) && now !== patch[field]
  })
}

export const shoppingDraftConflicts = (draft: ShoppingDraft, current: CartItem): string[] =>
  conflictingFields(draft, current).map((field) => FIELD_LABEL[field])

/** The draft with what others have saved since. What they and the user have changed differently stays a conflict. */
export function currentDraft(draft: ShoppingDraft, current: CartItem): ShoppingDraft {
  const isCurrent = EDITED_FIELDS.every((field) => valueOf(current, field) === valueOf(draft.base, field))
  if (isCurrent) return draft
  const conflicts = conflictingFields(draft, current)
  return rebaseShoppingDraft(draft, { ...current, ...pick(draft.base, (field) => conflicts.includes(field)) })
}

/** The change with what the user saw before it, so that a change which nobody has shown them yet isn't overwritten. */
export const seenChange = (patch: CartItemPatch, seen: CartItem): CartItemChange => ({
  ...patch,
  seen: Object.fromEntries(
    EDITED_FIELDS.filter((field) => field in patch).map((field) => [field, valueOf(seen, field)]),
  ),
})

const valueOf = (item: CartItem, field: EditedField) => item[field] ?? ''

function pick<Values extends Partial<Record<EditedField, unknown>>>(
  values: Values,
  test: (field: EditedField) => boolean,
) {
  return Object.fromEntries(EDITED_FIELDS.filter(test).map((field) => [field, values[field]])) as Partial<
    Pick<Values, EditedField>
  >
}
