import { isLoopback } from '@orvenix/common/loopback'
import type { AuthState } from '@orvenix/model/sign-in'
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { acceptAuthSnapshot, useAuthStore } from '../connection/auth-store.ts'
import { useCore, useCoreClient } from '../connection/provider.tsx'
import { authKey } from '../connection/query-keys.ts'

/** The sign-in state. Whoever shows the application keeps the store up to date by using this. */
export function useAuthState() {
  const client = useCoreClient()
  const query = useQuery({ queryKey: authKey, queryFn: () => client.authState(), staleTime: 10_000 })
  const { data } = query
  useEffect(() => {
    if (data) useAuthStore.getState().setState(data)
  }, [data])
  return query
}

/** Whether the page on which the sign-in is approved opens only at the core service's own computer, which isn't this one. */
export const isApprovedElsewhere = (pending: NonNullable<AuthState['pending']>, baseUrl: string): boolean =>
  isLoopback(pending.verificationUri) && !isLoopback(baseUrl)

/**
 * Signing in and out. With a device code, approved in the browser, unless there are credentials. Both resolve to the
 * answer, or to null when a newer state has overtaken it.
 */
export function useSignIn() {
  const client = useCoreClient()
  const { host, baseUrl } = useCore()
  const cache = useQueryClient()

  async function take(request: () => Promise<AuthState>): Promise<AuthState | null> {
    const before = useAuthStore.getState().state
    const answer = await request()
    return acceptAuthSnapshot(cache, before, answer) ? answer : null
  }

  return {
    async signIn(credentials?: { email: string; password: string }) {
      await cache.cancelQueries({ queryKey: authKey }) // the answers under way tell of the time before
      const answer = await take(() => client.login(credentials))
      const { state } = useAuthStore.getState()
      const pending = state?.status === 'pending' ? state.pending : undefined
      if (!credentials && pending && !isApprovedElsewhere(pending, baseUrl)) {
        await host.openExternal(pending.verificationUriComplete)
      }
      return answer
    },
    /** Ends a sign-in that waits for approval, too. Who has left local mode for that one is back in it. */
    async signOut() {
      const { state, leftLocalMode, setLeftLocalMode } = useAuthStore.getState()
      await cache.cancelQueries({ queryKey: authKey })
      await client.logout()
      if (leftLocalMode && state?.status === 'pending' && host.setLocalAuth) {
        setLeftLocalMode(false)
        await host.setLocalAuth(true)
        return null
      }
      return take(() => client.authState())
    },
  }
}

/**
 * Asks every 2.5 s whether a sign-in has been approved, and tells whether asking fails. Several screens may use this: they
 * share the requests.
 */
export function useSignInPolling(): boolean {
  const client = useCoreClient()
  const isPending = useAuthStore(({ state }) => state?.status === 'pending')
  const { isError } = useQuery({
    queryKey: [...authKey, 'poll'],
    queryFn: isPending
      ? async ({ client: cache }) => {
          const before = useAuthStore.getState().state
          return acceptAuthSnapshot(cache, before, await client.authState())
        }
      : skipToken,
    retry: false,
    refetchInterval: 2500,
    refetchIntervalInBackground: true, // the user is in the browser
  })
  return isPending && isError
}
