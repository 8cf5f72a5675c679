/*
 * Draws one project's shopping list: actions at the top, search and status filter, notices, a form
 * for a new item, the items under their suppliers, and a footer with the counts. The cart and the
 * calls that change it come in as props; search, status and whether the form is open are local
 * state. Unfinished edits live in a store under `editsKey` instead, so they are still there when
 * the screen comes back. The whole list is grouped first, and the filtered view is then made from
 * that result.
 */
import { counted } from '@orvenix/common/counted'
import type { Cart, CartItem } from '@orvenix/model/core-answers'
import { CART_ITEM_STATUSES } from '@orvenix/model/shopping'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useCloudStatus } from '../../../data/accessors/cloud.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { STATUS_LABEL } from './cart-items.ts'
import { ShoppingAddItem } from './shopping-add-item.tsx'
import { filterShoppingItems, type StatusFilter } from './shopping-filter.ts'
import { ShoppingGroups } from './shopping-groups.tsx'
import { ShoppingHead } from './shopping-head.tsx'
import { ShoppingNotices, SuccessNotice } from './shopping-notices.tsx'
import { groupByDestination } from './suppliers.ts'
import { leaveEdits, setNewItem, useUnfinished } from './unfinished-edits.ts'
import { useUnsavedCount } from './use-exit-guard.ts'
import { itemInput, type Shopping } from './use-shopping.ts'

interface Props {
  cart: Cart
  /**
   * Without an address the dashboard button isn't drawn.
   */
  cartUrl: string | undefined
  shopping: Shopping
  /** Where the unfinished edits are. */
  editsKey: string
  /**
   * Called by the sync button, which starts no sync itself.
   */
  onReviewBom: () => void
}

export function ShoppingList({ cart, cartUrl, shopping, editsKey, onReviewBom }: Props) {
  const { host } = useCore()
  const { items } = cart
  const { list, destinations, options, isSaving } = shopping
  const [query, setQuery] = useState('')
  const [status, setStatus] = useState<StatusFilter>('all')
  const [addsItem, setAddsItem] = useState(false)
  // Null while nobody has begun an item. It can be set while `addsItem` is false, after the form
  // was folded or the screen was left: the button then reads "Continue adding".
  const newItem = useUnfinished(editsKey, (edits) => edits.newItem)
  // Counts drafts that differ from their item and whose item is still in the list. Above zero it
  // blocks the sync from the BOM, so a draft left behind by a removed item doesn't hold that up.
  const unsaved = useUnsavedCount(editsKey, items)
  const addRef = useRef<HTMLButtonElement>(null)
  // Only the cleanup matters. It runs when the screen goes, and with the former key when
  // `editsKey` changes, and drops drafts without a change and a new item with a blank label.
  useEffect(() => () => leaveEdits(editsKey), [editsKey])

  // Sorted once for all searches: what is left of a sorted list is in order already.
  const all = useMemo(() => groupByDestination(items, destinations), [items, destinations])
  // Suppliers with no matching item get no group at all, so an empty array means that nothing
  // matched or that the list is empty.
  const groups = useMemo(() => {
    const sorted = all.flatMap((group) => group.items)
    return groupByDestination(filterShoppingItems(sorted, query, status, destinations), destinations)
  }, [all, query, status, destinations])
  // Spaces alone don't count as a search.
  const isFiltered = query.trim() !== '' || status !== 'all'
  // Sizes of the unfiltered groups by supplier. They are handed on only while a filter is set:
  // with 2 of 5 items left under a supplier, the group itself holds 2 and this map 5.
  const totals = useMemo(() => new Map(all.map((group) => [group.destinationId, group.items.length])), [all])
  // Counts items, not pieces. When it equals the length of the list, also at 0 of 0 or when a
  // filter matches everything, the footer says who can read the list instead of how much is shown.
  const shownCount = groups.reduce((sum, group) => sum + group.items.length, 0)

  // Besides clearing the filters on request, this runs after an item was added, which a filter
  // might hide, and from the footer, to bring rows with unsaved edits back into view.
  const showAll = () => {
    setQuery('')
    setStatus('all')
  }
  // Folding the form keeps what was typed; only its `onClose` throws that away. A blank item is
  // therefore created just when there is none, or opening the form again would wipe the text.
  const toggleAdding = () => {
    if (!newItem) setNewItem(editsKey, { label: '', quantity: '1', destinationId: cart.fabDestinationId })
    setAddsItem(!addsItem)
  }

  // Search, status filter and the footer button are disabled while items are being saved, so the
  // rows at work aren't filtered away meanwhile. Where no groups are left, the length of the
  // unfiltered list decides between "No matching items" and the invitation to start.
  return (
    <div className="zq-page flex h-full flex-col" data-testid="shopping-list">
      <ShoppingHead cart={cart}>
        {list.isFetching && <Spinner className="mb-2" />}
        {cartUrl && (
          <Tooltip text="Open shopping list in dashboard">
            <Button variant="ghost" size="sm" onClick={() => void host.openExternal(cartUrl)}>
              <Icon name="externalLink" width={16} height={16} aria-hidden />
              Open dashboard
            </Button>
          </Tooltip>
        )}
        <Tooltip
          text={
            unsaved > 0
              ? 'Save or discard your edits before syncing board parts'
              : 'Update parts from the board’s bill of materials'
          }
        >
          <Button
            size="sm"
            data-testid="shopping-sync-bom"
            disabled={shopping.isPending || unsaved > 0}
            onClick={onReviewBom}
          >
            <Icon name="refresh" width={16} height={16} aria-hidden />
            {shopping.isSyncing ? 'Syncing…' : 'Sync from BOM'}
          </Button>
        </Tooltip>
        <Button
          ref={addRef}
          variant={addsItem ? 'secondary' : 'primary'}
          size="sm"
          data-testid="shopping-add-open"
          aria-expanded={addsItem}
          disabled={shopping.isAdding}
          onClick={toggleAdding}
        >
          <Icon name="plus" width={16} height={16} aria-hidden />
          {newItem && !addsItem ? 'Continue adding' : 'Add item'}
        </Button>
      </ShoppingHead>

      <div className="mt-3 flex flex-none flex-wrap items-center gap-2">
        <Input
          type="search"
          size="sm"
          className="max-w-80 flex-[1_1_10rem]"
          aria-label="Search shopping list"
          placeholder="Search parts, references, suppliers…"
          before={<Icon name="search" width={14} height={14} aria-hidden />}
          disabled={isSaving}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        <div className="max-w-full overflow-x-auto">
          <Segment
            label="Filter by order status"
            options={statusFilters(items).map((filter) => ({ ...filter, disabled: isSaving }))}
            value={status}
            onChange={setStatus}
          />
        </div>
        <SuccessNotice shopping={shopping} />
      </div>
      <ShoppingNotices items={items} shopping={shopping} editsKey={editsKey} />
      {newItem && (
        <ShoppingAddItem
          value={newItem}
          onChange={(typed) => setNewItem(editsKey, typed)}
          isShown={addsItem}
          options={options}
          onAdd={async (typed) => {
            // When adding fails, the rejection goes on to the form and the next line is skipped,
            // so the filters stay as they were.
            await shopping.addItem(itemInput(typed))
            showAll()
          }}
          onClose={() => {
            // Clearing the item takes the form off the page, and the focus with it. It goes back
            // to the button that opened the form, so that keyboard users don't lose their place.
            setNewItem(editsKey, null)
            setAddsItem(false)
            addRef.current?.focus()
          }}
        />
      )}

      <div className="relative mt-3 min-h-60 flex-1 overflow-auto">
        {groups.length > 0 ? (
          <ShoppingGroups
            groups={groups}
            totals={isFiltered ? totals : undefined}
            options={options}
            editsKey={editsKey}
            onPatch={shopping.changeItem}
            onRemove={shopping.dropItem}
          />
        ) : items.length > 0 ? (
          <EmptyState icon="search" title="No matching items" action={<Button onClick={showAll}>Clear filters</Button>}>
            Try another search or order status.
          </EmptyState>
        ) : (
          <EmptyState icon="checklist" title="Everything for your next build">
            Sync your board’s parts or add your first item.
          </EmptyState>
        )}
      </div>

      <footer className="flex min-h-8 flex-none items-end text-sm text-muted">
        <span role="status" className="flex-1">
          {shownCount === items.length ? <Readers /> : `${shownCount} of ${items.length} items shown`}
        </span>
        {unsaved > 0 ? (
          <Button variant="ghost" size="sm" className="-my-1.5" disabled={isSaving} onClick={showAll}>
            {counted(unsaved, 'unsaved edit')} · Show all items
          </Button>
        ) : (
          <span>Open an item to edit</span>
        )}
      </footer>
    </div>
  )
}

/** Whose list it is: also members of a team have one of their own. */
function Readers() {
  // While the status has not loaded, there are no organisations and the text falls back to "Shared
  // with your team".
  const { orgs = [], activeOrgId } = useCloudStatus().data ?? {}
  const owner = orgs.find(({ id }) => id === activeOrgId)
  return owner?.personal ? 'Only yours' : `Shared with ${owner?.name ?? 'your team'}`
}

/** Each with the number of items in the whole list. */
const statusFilters = (items: readonly CartItem[]): { id: StatusFilter; label: string }[] => [
  { id: 'all', label: `All items ${items.length}` },
  ...CART_ITEM_STATUSES.map((id) => ({
    id,
    label: `${STATUS_LABEL[id]} ${items.filter(({ status }) => status === id).length}`,
  })),
]
