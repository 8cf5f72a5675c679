/*
 * Tells that an item has changed under an open draft and offers two ways out: the draft rebased
 * onto the latest item, or a new draft made from that item. Neither saves anything; the resulting
 * draft goes to `onSettle`, and the caller puts it in place. The line of values is also used for
 * removed items, so it takes just the editable fields.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { PurchaseDestination } from '@orvenix/model/shopping'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { STATUS_LABEL } from './cart-items.ts'
import {
  conflictingFields,
  createShoppingDraft,
  type EditedField,
  rebaseShoppingDraft,
  type ShoppingDraft,
  shoppingDraftConflicts,
} from './shopping-drafts.ts'

interface Props {
  draft: ShoppingDraft
  /** As somebody else has left it meanwhile. */
  item: CartItem
  options: readonly PurchaseDestination[]
  onSettle: (draft: ShoppingDraft) => void
}

export const ItemConflict = ({ draft, item, options, onSettle }: Props) => (
  <FeedbackNotice
    tone="error"
    title={`Someone updated this item’s ${shoppingDraftConflicts(draft, item).join(', ')} while you were editing. Your draft is still here. Review the latest values before saving.`}
    actions={
      <>
        <Button size="sm" onClick={() => onSettle(rebaseShoppingDraft(draft, item))}>
          Keep my changes
        </Button>
        <Button size="sm" onClick={() => onSettle(createShoppingDraft(item))}>
          Use latest values
        </Button>
      </>
    }
  >
    <span className="wrap-anywhere whitespace-pre-wrap select-text">
      Latest: {valuesText(item, conflictingFields(draft, item), options)}
    </span>
  </FeedbackNotice>
)

/** Some values of an item in one line, such as "quantity 7 · notes: Ask Mira". */
export function valuesText(
  values: Pick<CartItem, EditedField>,
  fields: readonly EditedField[],
  options: readonly PurchaseDestination[],
): string {
  // The `Record` type makes a new `EditedField` without a text here a type error. Being functions,
  // only the texts asked for are worked out.
  const texts: Record<EditedField, () => string> = {
    quantity: () => `quantity ${values.quantity}`,
    // A supplier that is no longer offered is told by its identifier.
    destinationId: () =>
      `supplier ${options.find(({ id }) => id === values.destinationId)?.name ?? values.destinationId}`,
    status: () => `status ${STATUS_LABEL[values.status]}`,
    notes: () => `notes: ${values.notes || 'None'}`,
  }
  // The order is that of `fields`, not of the table above.
  return fields.map((field) => texts[field]()).join(' · ')
}
