import { create } from 'zustand'
import { draftHasChanges, type ShoppingDraft } from './shopping-drafts.ts'

/** What has been typed to add an item. */
export interface NewItem {
  label: string
  quantity: string
  destinationId: string
}

interface Unfinished {
  drafts: Readonly<Record<string, ShoppingDraft>>
  newItem: NewItem | null
}

const NOTHING: Unfinished = { drafts: {}, newItem: null }

/**
 * What somebody has begun to type into a shopping list, by account, organisation and project. It outlives the screen: whoever
 * looks at another view or has to sign in again finds it as it was, and it never shows in another list.
 */
const useStore = create<Record<string, Unfinished>>(() => ({}))

export const unfinishedKey = (...list: [account: string, organisation: string, projectId: string]): string =>
  JSON.stringify(list)

export const useUnfinished = <Part>(key: string, select: (edits: Unfinished) => Part): Part =>
  useStore((store) => select(store[key] ?? NOTHING))

const change = (key: string, edit: (edits: Unfinished) => Partial<Unfinished>): void =>
  useStore.setState((store) => {
    const edits = store[key] ?? NOTHING
    return { [key]: { ...edits, ...edit(edits) } }
  })

export const setDraft = (key: string, itemId: string, draft: ShoppingDraft | undefined): void =>
  change(key, ({ drafts: { [itemId]: _former, ...others } }) => ({
    drafts: draft ? { ...others, [itemId]: draft } : others,
  }))

export const setNewItem = (key: string, newItem: NewItem | null): void => change(key, () => ({ newItem }))

/** For a screen that goes: what was opened without a change is not worth coming back to. */
export const leaveEdits = (key: string): void =>
  change(key, ({ drafts, newItem }) => ({
    drafts: Object.fromEntries(Object.entries(drafts).filter(([, draft]) => draftHasChanges(draft))),
    newItem: newItem?.label.trim() ? newItem : null,
  }))
