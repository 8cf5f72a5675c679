import type { CartItem } from '@orvenix/model/core-answers'
import type { CartItemChange, PurchaseDestination } from '@orvenix/model/shopping'
import { type MouseEvent, useRef, useState } from 'react'
import { cn } from '../../kit/cn.ts'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { RowTools } from '../../kit/lists/row-tools.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { itemLabel, itemSubtitle, STATUS_LABEL } from './cart-items.ts'
import { cloudErrorMessage } from './cloud-failure.ts'
import { ItemEditor } from './item-editor.tsx'
import { createShoppingDraft, draftHasChanges, seenChange, type ShoppingDraft } from './shopping-drafts.ts'
import { StatusOptions } from './status-options.tsx'

const STATUS_TONE = { needed: 'text-muted', ordered: 'text-accent', received: 'text-success' }

interface Props {
  /** As it is now. */
  item: CartItem
  options: readonly PurchaseDestination[]
  onPatch: (patch: CartItemChange) => Promise<unknown>
  onRemove: () => Promise<unknown>
  /** Where the draft is kept, so that it outlives the row. */
  draftState?: { value: ShoppingDraft | undefined; set: (draft: ShoppingDraft | undefined) => void }
  /** Whether Tab stops here, in a list whose rows are reached with the arrow keys. */
  isStop?: boolean
  /** Told while the row works, and as long as it has a failure to show. */
  onHold?: (isHeld: boolean) => void
}

/** An item of the list, with its status to change in one step, and the editor that it opens. */
export function ShoppingItemRow({ item, options, onPatch, onRemove, isStop = true, onHold, ...props }: Props) {
  const [ownDraft, setOwnDraft] = useState<ShoppingDraft>()
  const { value: draft, set: setDraft } = props.draftState ?? { value: ownDraft, set: setOwnDraft }
  const [isOpen, setOpen] = useState(draft !== undefined)
  const [saves, setSaves] = useState<'status' | 'edits' | null>(null)
  const isBusy = saves !== null
  const [failure, setFailure] = useState('')
  const rowRef = useRef<HTMLDivElement>(null)

  const hasChanges = draftHasChanges(draft)
  const label = itemLabel(item)
  const subtitle = [hasChanges && 'Unsaved changes', itemSubtitle(item)].filter(Boolean).join(' · ')

  const spoken = [
    label,
    subtitle,
    `quantity ${item.quantity}`,
    STATUS_LABEL[item.status],
    hasChanges && 'unsaved changes',
  ]

  /** On the next frame, when it is there and not off. */
  const focus = (selector: string) =>
    requestAnimationFrame(() => rowRef.current?.querySelector<HTMLElement>(selector)?.focus())

  function toggle({ currentTarget, detail }: MouseEvent) {
    const selection = getSelection()
    // The pointer was selecting text to copy. (A key has no detail.)
    if (detail > 0 && selection?.isCollapsed === false && currentTarget.contains(selection.anchorNode)) return
    setOpen(!isOpen)
    if (!isOpen) {
      if (!draft) setDraft(createShoppingDraft(item))
      focus('form input')
      requestAnimationFrame(() => rowRef.current?.scrollIntoView({ block: 'nearest' })) // with the buttons at its end
    } else if (!hasChanges) setDraft(undefined) // opened again, it begins with what holds then
  }

  const close = () => {
    setDraft(undefined)
    setOpen(false)
    focus('[aria-expanded]')
  }

  async function changeStatus(status: CartItem['status']) {
    setSaves('status')
    setFailure('')
    onHold?.(true)
    try {
      await onPatch(seenChange({ status }, item))
      if (draft) {
        setDraft(undefined)
        setOpen(false)
      }
      onHold?.(false)
    } catch (error) {
      setFailure(`${cloudErrorMessage(error)} Choose the status again to retry.`)
    } finally {
      setSaves(null)
    }
  }

  return (
    <div ref={rowRef} data-row={item.id} data-testid={`shopping-item-${item.id}`} role="listitem">
      <div className="flex items-center gap-3 border-t border-line pe-3.5 hover:bg-hover">
        <button
          type="button"
          className="zq-row min-w-0 flex-1 gap-3 rounded-none py-1.5 ps-3.5 pe-0 select-text hover:bg-transparent"
          tabIndex={isStop ? 0 : -1}
          disabled={isBusy}
          aria-expanded={isOpen}
          aria-label={`${isOpen ? 'Collapse' : 'Edit'} ${spoken.filter(Boolean).join(', ')}`}
          onClick={toggle}
        >
          <Icon
            name={item.kind === 'pcb' ? 'pcb' : 'library'}
            width={18}
            height={18}
            className="flex-none text-muted"
            aria-hidden
          />
          <Tooltip text={item.description || label} cut={!item.description} className="min-w-0 flex-1">
            <span className="zq-lines">
              <b>{label}</b>
              <small>{subtitle}</small>
            </span>
          </Tooltip>
          <span className="w-12 flex-none text-end tabular-nums">{item.quantity}</span>
        </button>
        <RowTools isStop={isStop} className="flex-none">
          <Tooltip text={hasChanges ? 'Save or discard your draft before changing status here' : 'Change order status'}>
            <Select
              size="sm"
              className={cn('w-28 border-transparent bg-transparent font-medium', STATUS_TONE[item.status])}
              aria-label={`Order status for ${label}`}
              value={item.status}
              disabled={isBusy || hasChanges}
              onChange={({ target }) => void changeStatus(target.value as CartItem['status'])}
            >
              <StatusOptions />
            </Select>
          </Tooltip>
        </RowTools>
      </div>
      {failure && (
        <p role="alert" className="px-3.5 pb-2 text-danger">
          {failure}
        </p>
      )}
      {draft && (
        // With a new status it closes: what was typed until then would be lost.
        <div hidden={!isOpen} inert={!isOpen || saves === 'status'}>
          <ItemEditor
            item={item}
            draft={draft}
            onDraft={setDraft}
            options={options}
            onSave={(patch) => onPatch(seenChange(patch, draft.base))}
            onRemove={onRemove}
            onClose={close}
            onBusy={(isSaving) => setSaves(isSaving ? 'edits' : null)}
          />
        </div>
      )}
    </div>
  )
}
