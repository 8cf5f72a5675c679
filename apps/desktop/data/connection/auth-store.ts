import type { AuthState } from '@orvenix/model/sign-in'
import { type QueryClient, replaceEqualDeep } from '@tanstack/react-query'
import { create } from 'zustand'
import { ACCOUNT_DATA, authKey, writeAnswer } from './query-keys.ts'

export interface AuthStore {
  /** Null until the core service has answered. */
  state: AuthState | null
  /** Whether the host lets the user work without an account. */
  localAllowed: boolean
  /** The user signs in and has left local mode for it: once the core service has started anew, that goes on. */
  signsInNext: boolean
  /** The user has left local mode to sign in, and nobody has signed in since: giving it up leads back there. */
  leftLocalMode: boolean
  setState: (state: AuthState | null) => void
  setLocalAllowed: (allowed: boolean) => void
  setSignsInNext: (signsIn: boolean) => void
  setLeftLocalMode: (left: boolean) => void
}

/** The page's current idea of the sign-in. */
export const useAuthStore = create<AuthStore>((set) => ({
  state: null,
  localAllowed: false,
  signsInNext: false,
  leftLocalMode: false,
  // An answer that says nothing new leaves the record as it is: requests compare it to tell whether it has changed.
  setState: (state) =>
    set((store) => ({
      state: replaceEqualDeep(store.state, state),
      leftLocalMode: store.leftLocalMode && !hasTallvineSession(state),
    })),
  setLocalAllowed: (localAllowed) => set({ localAllowed }),
  setSignsInNext: (signsInNext) => set({ signsInNext }),
  setLeftLocalMode: (leftLocalMode) => set({ leftLocalMode }),
}))

/** Whether a cloud account is signed in. Local mode never counts. */
export const hasTallvineSession = (state: AuthState | null | undefined): boolean =>
  state?.mode === 'tallvine' && state.status === 'signed_in'

/** The signed-in cloud account; empty without one. */
export const cloudAccountId = (state: AuthState | null | undefined): string =>
  (hasTallvineSession(state) && state?.principal?.subject) || ''

/**
 * Takes over the answer of a sign-in request, unless a newer state has arrived since the request was sent. `before` is
 * the store's state of that time. Tells whether the answer was taken.
 */
export function acceptAuthSnapshot(cache: QueryClient, before: AuthState | null, answer: AuthState): boolean {
  if (useAuthStore.getState().state !== before) return false
  setAuthState(cache, answer)
  return true
}

/** Makes a state from outside the query the current one. */
export function setAuthState(cache: QueryClient, state: AuthState): void {
  useAuthStore.getState().setState(state)
  writeAnswer(cache, authKey, state)
}

/** Drops what was read for an account when it is no longer the one that is signed in. */
export function resetCloudAccountCache(cache: QueryClient, previous: AuthState | null, next: AuthState | null): void {
  const account = cloudAccountId(previous)
  if (account === cloudAccountId(next)) return
  const data: readonly unknown[] = ACCOUNT_DATA
  cache.removeQueries({ predicate: ({ queryKey }) => data.includes(queryKey[0]) && queryKey.at(-1) === account })
}
