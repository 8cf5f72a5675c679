import { useCallback, useEffect, useRef } from 'react'
import { cloudAccountId, hasTallvineSession, useAuthStore } from '../connection/auth-store.ts'
import { CoreHttpError } from '../connection/http-error.ts'
import type { ACCOUNT_DATA } from '../connection/query-keys.ts'

/** The signed-in cloud account; empty without one. */
export const useCloudAccount = (): string => useAuthStore(({ state }) => cloudAccountId(state))

/** The key of something that belongs to the account: no other account's answer can stand in for it. */
export function useAccountKey<const Narrower extends unknown[]>(
  data: (typeof ACCOUNT_DATA)[number],
  ...narrower: Narrower
) {
  return [data, ...narrower, useCloudAccount()] as const
}

const POLL_MS = 5000 // others share, invite and publish meanwhile

const SIGNED_OUT = JSON.stringify({ code: 'cloud_signed_out', message: 'Sign in to your Tallvine account first.' })

/** Keeps asking what only an account is told. While nobody is signed in, the refusal is known without asking. */
export function useAccountPolling<T>(ask: () => Promise<T>) {
  const isSignedOut = useAuthStore(({ state }) => state !== null && !hasTallvineSession(state))
  return {
    queryFn: isSignedOut ? () => Promise.reject<T>(new CoreHttpError(401, '', SIGNED_OUT)) : ask,
    refetchInterval: isSignedOut ? (false as const) : POLL_MS,
  }
}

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
