import type { AuthState } from '@orvenix/model/sign-in'
import { create } from 'zustand'

export interface AuthStore {
  /** Null until the core service has answered. */
  state: AuthState | null
  /** Whether the host lets the user work without an account. */
  localAllowed: boolean
  setState: (state: AuthState | null) => void
  setLocalAllowed: (allowed: boolean) => void
}

/** The page's current idea of the sign-in. */
export const useAuthStore = create<AuthStore>((set) => ({
  state: null,
  localAllowed: false,
  setState: (state) => set({ state }),
  setLocalAllowed: (localAllowed) => set({ localAllowed }),
}))
