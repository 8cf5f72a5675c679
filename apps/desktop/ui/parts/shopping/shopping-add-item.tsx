/*
 * Takes in new items one after another, with the typed values held by the parent and only the busy
 * state and the failure kept here. A submit checks the values, hands them to `onAdd` with the
 * label trimmed, then resets them for the next item and returns focus to the label. It doesn't
 * close the form. If adding fails, the values stay as typed and the reason is shown.
 */
import type { PurchaseDestination } from '@orvenix/model/shopping'
import { useEffect, useRef, useState } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { isQuantity, QUANTITY_RULE } from './cart-items.ts'
import { cloudErrorMessage } from './cloud-failure.ts'
import { DestinationSelect } from './destination-select.tsx'
import type { NewItem } from './unfinished-edits.ts'

interface Props {
  /** What has been typed. */
  value: NewItem
  onChange: (value: NewItem) => void
  isShown: boolean
  options: readonly PurchaseDestination[]
  /**
   * Has to reject on failure, as a resolved promise clears the label and the quantity.
   */
  onAdd: (item: NewItem) => Promise<unknown>
  onClose: () => void
}

/** Adds one item after another. Hidden, it keeps what was typed. */
export function ShoppingAddItem({ value, onChange, isShown, options, onAdd, onClose }: Props) {
  const { label, quantity, destinationId } = value
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState('')
  // Blocks a second submit that comes before the next render, when `isBusy` would still read
  // false.
  const isRunning = useRef(false)
  const formRef = useRef<HTMLFormElement>(null)

  // Relies on the label being the first input in the form.
  const focusLabel = () => formRef.current?.querySelector('input')?.focus()
  // Effects run after the DOM has been updated, so `hidden` and `inert`, which would keep the
  // field from taking focus, are already gone. This also covers a form that is shown from the
  // start.
  useEffect(() => {
    if (isShown) focusLabel()
  }, [isShown])

  // A quantity of "0" passes, while a label of blanks alone doesn't.
  const isValid = label.trim() !== '' && isQuantity(quantity) && destinationId !== ''

  async function submit() {
    if (!isValid || isRunning.current) return
    isRunning.current = true
    setBusy(true)
    setFailure('')
    try {
      await onAdd({ ...value, label: label.trim() })
      // The supplier stays, so that several items for the same one can follow each other; the
      // quantity goes back to 1.
      onChange({ label: '', quantity: '1', destinationId })
    } catch (error) {
      setFailure(cloudErrorMessage(error))
    } finally {
      isRunning.current = false
      setBusy(false)
      // The field is disabled while busy and can't take focus until React has rendered it enabled
      // again, hence the wait for a frame. This happens after a failure too, so the label can be
      // corrected at once.
      requestAnimationFrame(focusLabel)
    }
  }

  return (
    <form
      ref={formRef}
      noValidate
      hidden={!isShown}
      inert={!isShown}
      aria-label="Add an item"
      className="zq-card mt-3 flex-none p-3.5"
      onKeyDown={(event) => {
        // Only a typed label keeps Escape from closing the form; a changed quantity or supplier
        // doesn't. Nothing is cleared here, as the values are the parent's.
        if (event.key !== 'Escape' || event.defaultPrevented || label !== '' || isBusy) return
        event.stopPropagation()
        onClose()
      }}
      onSubmit={(event) => {
        event.preventDefault()
        void submit()
      }}
    >
      <div className="mb-2 flex items-center">
        <h2 className="flex-1 text-base">Add an item</h2>
        <IconButton title="Cancel adding item" size="sm" disabled={isBusy} onClick={onClose}>
          <Icon name="close" width={16} height={16} />
        </IconButton>
      </div>
      <div className="flex flex-wrap items-start gap-3">
        <Field
          label="Part number or description"
          className="min-w-0 flex-[3_1_16rem]"
          error={label !== '' && label.trim() === '' && 'Enter a part number or description.'}
        >
          <Input
            data-testid="shopping-add-label"
            maxLength={2000}
            placeholder="e.g. USB-C connector"
            disabled={isBusy}
            value={label}
            onChange={({ target }) => onChange({ ...value, label: target.value })}
          />
        </Field>
        <Field label="Quantity" className="flex-[1_1_7rem]" error={!isQuantity(quantity) && QUANTITY_RULE}>
          <Input
            type="number"
            min={0}
            step={1}
            disabled={isBusy}
            value={quantity}
            onChange={({ target }) => onChange({ ...value, quantity: target.value })}
          />
        </Field>
        <Field label="Supplier" className="min-w-0 flex-[1_1_11rem]">
          <DestinationSelect
            options={options}
            disabled={isBusy}
            value={destinationId}
            onChange={(chosen) => onChange({ ...value, destinationId: chosen })}
          />
        </Field>
      </div>
      <div className="mt-3 flex items-center gap-2">
        <span role="alert" className="min-w-0 flex-1 text-danger">
          {failure}
        </span>
        <Button disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" disabled={!isValid || isBusy}>
          {isBusy ? (
            <>
              <Spinner aria-hidden /> Adding…
            </>
          ) : (
            'Add item'
          )}
        </Button>
      </div>
    </form>
  )
}
