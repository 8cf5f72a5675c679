import { useCallback, useEffect, useRef } from 'react'
import { cloudAccountId, useAuthStore } from './auth-store.ts'

/** The signed-in cloud account; empty without one. */
export const useCloudAccount = (): string => useAuthStore(({ state }) => cloudAccountId(state))

/**
 * For screens that show what belongs to a cloud account. The function tells whether the screen is still open and the account
 * still signed in: if not, whatever it has waited for is no longer wanted.
 */
export function useAccountScope(): () => boolean {
  const account = useCloudAccount()
  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  return useCallback(() => isOpen.current && cloudAccountId(useAuthStore.getState().state) === account, [account])
}
