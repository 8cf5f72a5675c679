/*
 * Rescues edits whose item is no longer in the list. The drafts kept under `editsKey` are compared
 * with the current items on each render, and each changed draft without an item gets its own
 * notice. From there the item can be added anew with the edits applied, or the draft discarded.
 * Both end by setting the draft to undefined, but adding does so only once it has succeeded.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { CartItemInput, PurchaseDestination } from '@orvenix/model/shopping'
import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { isQuantity, itemLabel, quantityValue } from './cart-items.ts'
import { cloudErrorMessage } from './cloud-failure.ts'
import { valuesText } from './item-conflict.tsx'
import { draftHasChanges, type ShoppingDraft } from './shopping-drafts.ts'
import { setDraft, useUnfinished } from './unfinished-edits.ts'

interface Props {
  items: readonly CartItem[]
  options: readonly PurchaseDestination[]
  editsKey: string
  onAdd: (item: CartItemInput) => Promise<unknown>
}

/** What the user was typing into items that somebody else has removed meanwhile. */
export function RemovedDrafts({ items, editsKey, ...rest }: Props) {
  const drafts = useUnfinished(editsKey, (edits) => edits.drafts)
  // A draft without changes holds nothing that could be lost. The identifier comes from `base`,
  // the item as the draft keeps it, because the list can no longer supply it.
  const removed = Object.values(drafts).filter(
    (draft) => draftHasChanges(draft) && !items.some(({ id }) => id === draft.base.id),
  )
  return removed.map((draft) => (
    <RemovedDraft
      {...rest}
      key={draft.base.id}
      draft={draft}
      onDone={() => setDraft(editsKey, draft.base.id, undefined)}
    />
  ))
}

interface RemovedProps extends Pick<Props, 'options' | 'onAdd'> {
  draft: ShoppingDraft
  onDone: () => void
}

function RemovedDraft({ draft, options, onAdd, onDone }: RemovedProps) {
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  const { base, destinationId, status, notes } = draft
  // What can't be used as a quantity gives way to the one in `base`: with 4 there, "12" yields 12,
  // while "1.5" yields 4. The notice shows this same number, so the user sees what would be added.
  const quantity = isQuantity(draft.quantity) ? quantityValue(draft.quantity) : base.quantity
  const edited = { quantity, destinationId, status, notes }

  async function addAgain() {
    setBusy(true)
    setFailure('')
    try {
      // The former identifier is left out, since this adds a new item. The edits are spread last
      // so that they win over the old values.
      const { id: _former, ...item } = base
      await onAdd({ ...item, ...edited })
      onDone()
    } catch (error) {
      setFailure(cloudErrorMessage(error))
      // Only a failure frees the buttons. After a success they stay off until the notice goes, so
      // the item can't be added twice.
      setBusy(false)
    }
  }

  return (
    <FeedbackNotice
      tone="warning"
      title={`Someone removed ${itemLabel(base)} while you were editing. Your draft is still here.`}
      actions={
        <>
          <Button size="sm" disabled={isBusy} onClick={() => void addAgain()}>
            Add it again
          </Button>
          <Button size="sm" disabled={isBusy} onClick={onDone}>
            Discard draft
          </Button>
        </>
      }
    >
      <span className="wrap-anywhere whitespace-pre-wrap select-text">
        {valuesText(edited, ['quantity', 'destinationId', 'status', 'notes'], options)}
      </span>
      {failure && <p className="text-danger">{failure}</p>}
    </FeedbackNotice>
  )
}
