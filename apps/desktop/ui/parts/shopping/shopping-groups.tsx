/*
 * Draws the items as one card for each supplier, with only a part of the rows in the page at a
 * time. The whole list handles the keys and knows the row where Tab stops, but hands its key just
 * to the card which has that row, so a move of the stop changes no props of the cards it doesn't
 * touch. A card works out which rows must stay drawn out of view, and a row reads its draft from
 * the store of unfinished edits under `editsKey`.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { CartItemChange, PurchaseDestination } from '@orvenix/model/shopping'
import { Fragment, memo, useCallback, useMemo, useRef, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { useDrawnRows } from '../../kit/lists/use-drawn-rows.ts'
import { useRows } from '../../kit/lists/use-rows.ts'
import { itemLabel } from './cart-items.ts'
import { ShoppingItemRow } from './shopping-item-row.tsx'
import type { DestinationGroup } from './suppliers.ts'
import { setDraft, useUnfinished } from './unfinished-edits.ts'

interface ItemActions {
  options: readonly PurchaseDestination[]
  /**
   * After a change of status the row stays busy until this settles, and shows a rejection as its
   * failure.
   */
  onPatch: (item: CartItem, patch: CartItemChange) => Promise<unknown>
  onRemove: (item: CartItem) => Promise<unknown>
  /** Where the drafts are. */
  editsKey: string
}

interface Props extends ItemActions {
  groups: readonly DestinationGroup[]
  /** How many items of each supplier there are in all, while some are filtered out. */
  totals: ReadonlyMap<string, number> | undefined
}

/** All items under their suppliers. Arrow keys and letters lead through the whole list, which is one tab stop. */
export function ShoppingGroups({ groups, totals, ...actions }: Props) {
  // Indexes count on through the suppliers: after a first group of 3 items, index 3 is the first
  // item of the second group.
  const rows = useMemo(
    () => groups.flatMap(({ items }) => items.map((item) => ({ key: item.id, text: itemLabel(item) }))),
    [groups],
  )
  const { bodyRef, stop, handlers } = useRows<HTMLDivElement>({ rows })
  // Without rows there is no key, and no card gets a stop.
  const stopKey = rows[stop]?.key
  return (
    <div ref={bodyRef} className="flex flex-col gap-3" {...handlers}>
      {groups.map((group) => (
        <SupplierItems
          {...actions}
          key={group.destinationId}
          group={group}
          total={totals?.get(group.destinationId)}
          stopKey={group.items.some(({ id }) => id === stopKey) ? stopKey : undefined}
        />
      ))}
    </div>
  )
}

interface GroupProps extends ItemActions {
  group: DestinationGroup
  /**
   * With 8 the header reads "3 of 8 items … shown", with undefined just "3 items".
   */
  total: number | undefined
  stopKey: string | undefined
}

const SupplierItems = memo(function SupplierItems({ group, total, stopKey, ...actions }: GroupProps) {
  const { host } = useCore()
  const { name, url, items, totalQuantity } = group
  const bodyRef = useRef<HTMLDivElement>(null)
  const rows = useMemo(() => items.map(({ id }) => ({ key: id })), [items])

  // A row that scrolls away would forget what it is about to tell, and whether its editor is open.
  const drafted = useUnfinished(
    actions.editsKey,
    useShallow(({ drafts }) => Object.keys(drafts)),
  )
  // Ids of the rows that are at work or have a failure to show.
  const [held, setHeld] = useState<readonly string[]>([])
  // The id is taken out before it may be put in, so holding twice leaves one entry. The function
  // stays the same between renders; a new one would defeat the memo of the rows.
  const hold = useCallback((id: string, isHeld: boolean) => {
    setHeld((before) => [...before.filter((other) => other !== id), ...(isHeld ? [id] : [])])
  }, [])
  // Indexes of the rows to draw wherever the list is scrolled to. Drafts of other suppliers and an
  // undefined stop match no row here. With rows a, b, c, a draft of c and the stop at a, this
  // gives 0 and 2.
  const kept = useMemo(() => {
    const keys = new Set([...drafted, ...held, stopKey])
    return rows.flatMap(({ key }, index) => (keys.has(key) ? [index] : []))
  }, [rows, drafted, held, stopKey])
  // Empty blocks stand in for the rows left out: `gap` is the height before a drawn row, `rest`
  // the height after the last one.
  const { drawn, rest } = useDrawnRows(bodyRef, rows, ...kept)

  return (
    <section aria-label={`${name} items`} className="zq-card flex-none">
      <header className="flex items-center gap-2.5 px-3.5 py-2">
        <h2 className="max-w-1/2 flex-none truncate text-base">{name}</h2>
        <span className="min-w-0 truncate text-sm text-muted">
          {items.length}
          {total !== undefined && ` of ${total}`} items · {totalQuantity} units
          {total !== undefined && ' shown'}
        </span>
        <span className="flex-1" />
        {url && (
          <Button
            variant="ghost"
            size="sm"
            className="-my-0.5 h-7"
            aria-label={`Visit ${name}`}
            onClick={() => void host.openExternal(url)}
          >
            Visit supplier ↗
          </Button>
        )}
        <span className="sr-only">Item</span>
        <span className="w-12 text-end text-xs text-muted">Qty</span>
        <span className="w-28 ps-2 text-xs text-muted">Status</span>
      </header>
      <div ref={bodyRef} role="list" aria-label={`Items from ${name}`}>
        {drawn.map(({ index, gap }) => {
          // `rows` is made from `items` one to one, so an index into the one fits the other.
          const item = items[index]!
          return (
            <Fragment key={item.id}>
              {gap > 0 && <div role="presentation" style={{ height: gap }} />}
              <DraftedRow {...actions} item={item} isStop={item.id === stopKey} onHold={hold} />
            </Fragment>
          )
        })}
        {rest > 0 && <div role="presentation" style={{ height: rest }} />}
      </div>
    </section>
  )
})

interface RowProps extends ItemActions {
  item: CartItem
  isStop: boolean
  onHold: (id: string, isHeld: boolean) => void
}

/** Drawn anew only when its own item or draft changes. */
const DraftedRow = memo(function DraftedRow({ item, onPatch, onRemove, onHold, editsKey, ...rest }: RowProps) {
  // Undefined while nobody edits the item. A row that is mounted with a draft starts with its
  // editor open.
  const value = useUnfinished(editsKey, ({ drafts }) => drafts[item.id])
  return (
    <ShoppingItemRow
      {...rest}
      item={item}
      draftState={{ value, set: (draft) => setDraft(editsKey, item.id, draft) }}
      onPatch={(patch) => onPatch(item, patch)}
      onRemove={() => onRemove(item)}
      onHold={(isHeld) => onHold(item.id, isHeld)}
    />
  )
})
