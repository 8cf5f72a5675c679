import { UI_THEME_STORAGE_KEY } from '@orvenix/common/themes'
import { create } from 'zustand'
import { historyLocation, recordWorkspaceHistory, sameWorkspaceLocation } from './locations.ts'
import { draftOperations, type DraftOperations } from './operations/draft-operations.ts'
import { layoutOperations, type LayoutOperations } from './operations/layout-operations.ts'
import { navigationOperations, type NavigationOperations } from './operations/navigation-operations.ts'
import { projectOperations, type ProjectOperations } from './operations/project-operations.ts'
import { schematicFocusOperations, type SchematicFocusOperations } from './operations/schematic-focus-operations.ts'
import { pageStorage } from './page-storage.ts'
import { readRecord, recordWriter, type TextStorage } from './stored-record.ts'
import { INITIAL_PAGE_FIELDS, INITIAL_PERSISTED_FIELDS, type UiFields, type Write } from './ui-state.ts'

export * from './tables.ts'
export { BOARD_TABS, type BoardTab } from './view-facts.ts'
export type * from './ui-state.ts'

export type UiState = UiFields &
  LayoutOperations &
  NavigationOperations &
  ProjectOperations &
  DraftOperations &
  SchematicFocusOperations

/**
 * Where the user is, what is open, and what the page remembers. Screens select fields from it and change it through the
 * operations beside them; `setState` changes fields without a step of the back history.
 */
export function createUiStore(storage: TextStorage | null = pageStorage()) {
  const store = create<UiState>()((set, get) => {
    const write = locationWriter(set, get)
    return {
      ...INITIAL_PERSISTED_FIELDS,
      ...INITIAL_PAGE_FIELDS,
      ...(storage && readRecord(storage)),
      ...layoutOperations(write),
      ...navigationOperations(write, get),
      ...projectOperations(write),
      ...draftOperations(write),
      ...schematicFocusOperations(write),
    }
  })
  if (!storage) return store

  const remember = recordWriter(storage, store.getState())
  let isFromElsewhere = false
  store.subscribe((state) => {
    if (!isFromElsewhere) remember(state)
  })
  // Each window writes the whole record. What the user has decided in one must outlast the next write of another.
  globalThis.addEventListener?.('storage', ({ key, newValue }) => {
    if (key !== UI_THEME_STORAGE_KEY) return
    const { keptOutputChoices: kept } = readRecord({ getItem: () => newValue })
    if (!kept || JSON.stringify(kept) === JSON.stringify(store.getState().keptOutputChoices)) return
    isFromElsewhere = true
    store.setState({ keptOutputChoices: kept })
    isFromElsewhere = false
  })
  return store
}

export const useUiStore = createUiStore()

/** Keeps the back history, and ends the schematic focus, as the location changes. */
function locationWriter(merge: (patch: Partial<UiFields>) => void, read: () => UiFields): Write {
  /** Several changes that one action makes in a row are one step. */
  let stepTaken = false

  return (change) => {
    const state = read()
    const patch = typeof change === 'function' ? change(state) : change
    if (patch.navigationHistory) return merge(patch)

    const before = historyLocation(state)
    const after = historyLocation({ ...state, ...patch })
    const navigationHistory = recordWorkspaceHistory(state.navigationHistory, before, after, stepTaken)
    const moved = before !== null && after !== null && !sameWorkspaceLocation(before, after)
    if (moved && !stepTaken) {
      stepTaken = true
      queueMicrotask(() => {
        stepTaken = false
      })
    }
    merge({
      ...(moved && { schematicFocus: null }),
      ...patch,
      navigationHistory,
    })
  }
}
