import { create } from 'zustand'
import {
  activeHost,
  readSavedHosts,
  SAVED_HOSTS_KEY,
  type SavedHost,
  type SavedHosts,
  withActive,
  withHost,
  withoutHost,
  writeSavedHosts,
} from './saved-hosts.ts'

interface SavedHostsState {
  saved: SavedHosts
  /** Whether the list outlives the page: a browser may refuse to keep anything. */
  isKept: boolean
  computersDialogOpen: boolean
  add: (entry: SavedHost) => void
  remove: (host: string) => void
  setActive: (host: string | null) => void
  /** Takes over what another tab has written. */
  reload: () => void
  setComputersDialogOpen: (open: boolean) => void
}

/** The computers that this browser was paired with. All tabs of the same address share them. */
export const useSavedHosts = create<SavedHostsState>()((set, get) => {
  const commit = (saved: SavedHosts) => set({ saved, isKept: keep(saved) })
  return {
    saved: readAll(),
    isKept: true,
    computersDialogOpen: false,
    add: (entry) => commit(withHost(get().saved, entry)),
    remove: (host) => commit(withoutHost(get().saved, host)),
    setActive: (host) => commit(withActive(get().saved, host)),
    reload: () => set({ saved: readAll() }),
    setComputersDialogOpen: (computersDialogOpen) => set({ computersDialogOpen }),
  }
})

/** Reading the storage itself can be forbidden, too. */
function readAll(): SavedHosts {
  return readSavedHosts({ getItem: (key) => localStorage.getItem(key) })
}

/** The code of a pairing is used up by then: what can't be kept must serve at least this page. */
function keep(saved: SavedHosts): boolean {
  try {
    writeSavedHosts(localStorage, saved)
    return true
  } catch {
    return false
  }
}

export const activeSavedHost = (): SavedHost | undefined => activeHost(useSavedHosts.getState().saved)

/** Follows what other tabs change. The result ends it. */
export function watchSavedHosts(): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === SAVED_HOSTS_KEY || key === null) useSavedHosts.getState().reload()
  }
  addEventListener('storage', onStorage)
  return () => removeEventListener('storage', onStorage)
}

/** Whether there is a list to open above the application. The desktop's own window has none. */
export const hasComputers = ({ saved }: Pick<SavedHostsState, 'saved'>): boolean => saved.active !== null

export const openComputers = (): void => useSavedHosts.getState().setComputersDialogOpen(true)
