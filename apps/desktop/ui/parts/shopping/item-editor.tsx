/*
 * Edits one item in a form whose draft belongs to the parent: each change goes out through
 * `onDraft` and comes back as a prop. From the draft and the current item, each render works out
 * whether the input is valid, changed or in conflict, which decides if it can be saved. Saving and
 * removing share one runner that lets a single task through at a time and closes the form on
 * success. A conflict holds back saving until it is settled, and its notice takes the place of a
 * failure text.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { CartItemPatch, PurchaseDestination } from '@orvenix/model/shopping'
import { Fragment, type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Field, Input, Select, Textarea } from '../../kit/fields/field.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Spinner } from '../../kit/marks.tsx'
import { isQuantity, itemLabel, QUANTITY_RULE } from './cart-items.ts'
import { cloudErrorMessage } from './cloud-failure.ts'
import { DestinationSelect } from './destination-select.tsx'
import { ItemConflict } from './item-conflict.tsx'
import {
  currentDraft,
  draftHasChanges,
  type ShoppingDraft,
  shoppingDraftConflicts,
  shoppingDraftPatch,
} from './shopping-drafts.ts'
import { StatusOptions } from './status-options.tsx'

interface Props {
  /** As it is now. */
  item: CartItem
  draft: ShoppingDraft
  onDraft: (draft: ShoppingDraft) => void
  options: readonly PurchaseDestination[]
  /**
   * Has to reject when saving fails: a promise that resolves closes the form, whatever its value.
   */
  onSave: (patch: CartItemPatch) => Promise<unknown>
  onRemove: () => Promise<unknown>
  onClose: () => void
  /**
   * Gets true before a task starts and false once it has ended, whichever way.
   */
  onBusy: (isBusy: boolean) => void
}

/** The fields of an open item. What others change meanwhile is shown beside what was typed, and never replaces it. */
export function ItemEditor({ item, draft: begun, onDraft, options, onSave, onRemove, onClose, onBusy }: Props) {
  // Worked out on each render from the draft as begun and the item as it is now. All that follows
  // uses this one, not `begun`.
  const draft = currentDraft(begun, item)
  const [busy, setBusy] = useState<'save' | 'remove' | null>(null)
  const [failure, setFailure] = useState<unknown>(null)
  const [asksToRemove, setAsksToRemove] = useState(false)
  // Stands beside `busy` because state changes only with the next render. Two presses before that
  // would both find `busy` null, while the ref is true at once.
  const isRunning = useRef(false)
  const formRef = useRef<HTMLFormElement>(null)
  const removalRef = useRef<HTMLDivElement>(null)

  const isValid = isQuantity(draft.quantity)
  const hasChanges = draftHasChanges(draft)
  const hasConflict = shoppingDraftConflicts(draft, item).length > 0
  // A quantity of "2.5" is a change but not a valid one, so it can't be saved. An open removal
  // question holds back saving too, so that the two tasks don't compete.
  const canSave = isValid && hasChanges && !asksToRemove && !hasConflict
  const isOff = busy !== null

  // Sends a whole draft rather than the edits alone, so the fields that aren't named keep their
  // values.
  const edit = (edits: Partial<ShoppingDraft>) => onDraft({ ...draft, ...edits })
  const askToRemove = (asks: boolean) => {
    setAsksToRemove(asks)
    // The selector finds "Keep item" while the question is open and "Remove item" after it, so a
    // repeated key press on the new button doesn't remove the item by itself.
    focusIfLost(() => removalRef.current?.querySelector<HTMLElement>('button:last-of-type')) // the pressed button has gone
  }

  // On failure the form stays open and the draft is untouched, so the same task can be tried
  // again; the old failure is cleared as the new attempt starts.
  async function run(task: 'save' | 'remove', act: () => Promise<unknown>) {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(task)
    onBusy(true)
    setFailure(null)
    try {
      await act()
      onClose()
    } catch (error) {
      setFailure(error)
    } finally {
      // Runs after `onClose` as well, so the parent still gets `onBusy(false)` when it has already
      // closed the form.
      isRunning.current = false
      setBusy(null)
      onBusy(false)
    }
  }

  // Escape goes back one step at a time: first out of the removal question, then out of the form.
  // With changes or a running task, the key is left to the handlers further up.
  const onKeyDown = (event: KeyboardEvent) => {
    // What was typed is only given up with a button.
    if (event.key !== 'Escape' || event.defaultPrevented || hasChanges || isOff) return
    // The key has done its work here; an outer handler would otherwise close something more with
    // the same press.
    event.stopPropagation()
    if (asksToRemove) askToRemove(false)
    else onClose()
  }

  return (
    <form
      ref={formRef}
      noValidate
      className="flex flex-col gap-3 border-t border-line bg-bg/50 px-3.5 py-3"
      aria-label={`Edit ${itemLabel(item)}`}
      onKeyDown={onKeyDown}
      onSubmit={(event) => {
        event.preventDefault()
        // Checked here as well as on the button, since the handler shouldn't depend on how the
        // form was submitted. A second submit during a task is stopped in `run`.
        if (canSave) void run('save', () => onSave(shoppingDraftPatch(draft)))
      }}
    >
      <div className="grid gap-x-6 gap-y-3 @min-[760px]:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
        <div className="grid grid-cols-[6rem_minmax(0,1fr)] content-start gap-3 @min-[480px]:grid-cols-[7rem_minmax(0,1fr)_8rem]">
          <Field label="Quantity" error={!isValid && QUANTITY_RULE} className="has-[[role=alert]]:col-span-full">
            <Input
              type="number"
              min={0}
              step={1}
              required
              disabled={isOff}
              value={draft.quantity}
              onChange={({ target }) => edit({ quantity: target.value })}
            />
          </Field>
          <Field label="Supplier">
            <DestinationSelect
              options={options}
              disabled={isOff}
              value={draft.destinationId}
              onChange={(destinationId) => edit({ destinationId })}
            />
          </Field>
          <Field label="Order status" className="@max-[479.99px]:col-span-full">
            <Select
              disabled={isOff}
              value={draft.status}
              onChange={({ target }) => edit({ status: target.value as CartItem['status'] })}
            >
              <StatusOptions />
            </Select>
          </Field>
          <Field
            className="col-span-full"
            label={
              <>
                Notes <small className="font-normal text-muted">Optional</small>
              </>
            }
          >
            <Textarea
              rows={2}
              maxLength={4000}
              placeholder="Alternatives, delivery details, or a note for your team…"
              readOnly={isOff}
              value={draft.notes}
              onChange={({ target }) => edit({ notes: target.value })}
            />
          </Field>
        </div>
        <ItemFacts item={item} />
      </div>

      {hasConflict && (
        <ItemConflict
          draft={draft}
          item={item}
          options={options}
          onSettle={(settled) => {
            // The failure belonged to the draft that is now replaced. Left in place, it would
            // appear as soon as the conflict notice goes.
            setFailure(null)
            onDraft(settled)
            // The notice disappears together with the button that was pressed; the first input of
            // the form is the quantity.
            focusIfLost(() => formRef.current?.querySelector('input'))
          }}
        />
      )}
      {failure !== null && !hasConflict && (
        <p role="alert" className="text-danger">
          {cloudErrorMessage(failure)}
        </p>
      )}

      <div className="flex flex-wrap items-center gap-2">
        <div ref={removalRef}>
          {asksToRemove ? (
            <div role="group" aria-label="Remove this item?" className="flex items-center gap-2">
              <b className="font-medium">Remove this item?</b>
              <Button size="sm" variant="danger" disabled={isOff} onClick={() => void run('remove', onRemove)}>
                Remove
              </Button>
              <Button size="sm" disabled={isOff} onClick={() => askToRemove(false)}>
                Keep item
              </Button>
            </div>
          ) : (
            <Button size="sm" variant="ghost" disabled={isOff} onClick={() => askToRemove(true)}>
              Remove item
            </Button>
          )}
        </div>
        <span className="flex-1" />
        <Button size="sm" disabled={isOff} onClick={onClose}>
          {hasChanges ? 'Discard changes' : 'Cancel'}
        </Button>
        <Button size="sm" variant="primary" type="submit" disabled={!canSave || isOff}>
          {busy === 'save' ? (
            <>
              <Spinner aria-hidden /> Saving…
            </>
          ) : (
            'Save changes'
          )}
        </Button>
      </div>
    </form>
  )
}

const KIND_LABEL = { pcb: 'Printed circuit board', other: 'Other item', part: 'Component' }

/**
 * The read-only details beside the fields. They come from the item as it is now, not from the
 * draft, and an item without a `kind` counts as a component.
 */
function ItemFacts({ item }: { item: CartItem }) {
  const { kind = 'part', mpn, value, description, refs, footprint, manufacturer, sku } = item
  const label = itemLabel(item)
  // Rows with a falsy text are skipped below, so a condition can stand in for a value. With a part
  // number, "10k" gets a row of its own; without one, "10k" is already the label, and `mpn &&
  // value` drops the row so that it isn't told twice.
  const facts = [
    ['Item', label],
    ['Type', KIND_LABEL[kind]],
    ['Value', mpn && value],
    ['Description', description !== label && description],
    ['References', refs?.join(', ')],
    ['Footprint', footprint],
    ['Manufacturer', manufacturer],
    ['SKU', sku],
  ] as const
  return (
    <dl className="zq-facts max-h-44 content-start overflow-auto select-text">
      {facts.map(
        ([name, text]) =>
          text && (
            <Fragment key={name}>
              <dt>{name}</dt>
              <dd>{text}</dd>
            </Fragment>
          ),
      )}
    </dl>
  )
}
