/*
 * Joins the list, the suppliers and the changes to the list into one object for the screen.
 * Adding, changing and removing items go through `saving`, which counts the work under way, sets
 * the success text and passes failures on to the caller. Starting and syncing a list report
 * through the state of their mutations instead.
 */
import type { CartItem } from '@orvenix/model/core-answers'
import type { BomSyncInput, CartItemChange, CartItemInput, PurchaseDestination } from '@orvenix/model/shopping'
import { useCallback, useMemo, useState } from 'react'
import { useCloudDestinations, useShoppingList, useShoppingListMutations } from '../../../data/accessors/cloud.ts'
import { itemLabel, looksLikeMpn } from './cart-items.ts'
import { destinationOptions } from './suppliers.ts'
import type { NewItem } from './unfinished-edits.ts'

/**
 * One shared array, so that the memo on the options isn't redone at each render without suppliers.
 */
const NO_SUPPLIERS: readonly PurchaseDestination[] = []

/** A project's shopping list, what can be done with it, and how that went. */
export function useShopping(projectId: string, isReady: boolean) {
  const list = useShoppingList(projectId, isReady)
  const suppliers = useCloudDestinations(isReady)
  const { create, syncBom, add, isAdding, update, remove } = useShoppingListMutations(projectId)
  const [success, setSuccess] = useState('')
  const [running, setRunning] = useState(0)

  // After a failed request even suppliers read earlier are left out, and the options fall back to
  // the built-in ones.
  const destinations = (!suppliers.isError && suppliers.data) || NO_SUPPLIERS
  const options = useMemo(() => destinationOptions(destinations), [destinations])

  /** Several rows can be at work at once, and a mutation knows only of its latest call. */
  const saving = useCallback(async (work: Promise<unknown>, done: string) => {
    // Counts with an updater because calls overlap: two saves go 0, 1, 2, 1, 0, and `isSaving`
    // holds until the last has ended.
    setRunning((count) => count + 1)
    setSuccess('') // it was about the change before
    try {
      await work
      setSuccess(done)
    } finally {
      // Runs after a failure too, or the list would stay locked. The error still reaches the
      // caller.
      setRunning((count) => count - 1)
    }
  }, [])

  // Taken out so that the callbacks depend on these functions and not on the whole mutation
  // objects.
  const { mutateAsync: addItems } = add
  const { mutateAsync: updateItem } = update
  const { mutateAsync: removeItem } = remove
  const addItem = useCallback(
    (item: CartItemInput) => saving(addItems([item]), 'Item added to your list.'),
    [saving, addItems],
  )
  const changeItem = useCallback(
    ({ id: itemId }: CartItem, patch: CartItemChange) => saving(updateItem({ itemId, patch }), 'Changes saved.'),
    [saving, updateItem],
  )
  const dropItem = useCallback(
    (item: CartItem) => saving(removeItem(item.id), `${itemLabel(item)} removed.`),
    [saving, removeItem],
  )

  // `onDone` runs only after a successful sync; a failure shows in `syncFailure`.
  const sync = (input: BomSyncInput, onDone: () => void) =>
    syncBom.mutate(input, {
      onSuccess({ summary: { parts, added, removed, matched, pcbAdded } }) {
        const counts = [`${parts} part lines`, `${added} added`, `${removed} removed`, `${matched} kept their edits`]
        // For example "Synced 12 part lines · 3 added · 1 removed · 8 kept their edits", with
        // "Board added" at the end if there was one.
        setSuccess(`Synced ${[...counts, ...(pcbAdded ? ['Board added'] : [])].join(' · ')}`)
        onDone()
      },
    })

  // Once there is a cart, an earlier failure to start the list no longer counts.
  const hasList = Boolean(list.data?.cart)
  return {
    list,
    suppliers,
    destinations,
    options,
    /** The latest reading, start or sync that failed. */
    failure: list.error ?? (hasList ? null : create.error) ?? syncBom.error,
    success,
    setSuccess,
    /** Whether items are being added, changed or removed. */
    isSaving: running > 0,
    isAdding,
    isSyncing: syncBom.isPending,
    isPending: running > 0 || create.isPending || syncBom.isPending,
    start: () => create.mutate(),
    sync,
    syncFailure: syncBom.error,
    forgetSync: syncBom.reset,
    addItem,
    changeItem,
    dropItem,
  }
}

export type Shopping = ReturnType<typeof useShopping>

/**
 * Turns the typed texts into what is sent: "STM32F103C8T6" goes out as `mpn`, "USB-C connector" as
 * `description`, never both.
 */
export const itemInput = ({ label, quantity, destinationId }: NewItem): CartItemInput => ({
  kind: 'part',
  quantity: Number(quantity),
  destinationId,
  ...(looksLikeMpn(label) ? { mpn: label } : { description: label }),
})
