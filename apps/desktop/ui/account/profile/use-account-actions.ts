import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useState } from 'react'
import { useSignIn } from '../../../data/accessors/sign-in.ts'
import { hasTallvineSession, useAuthStore } from '../../../data/connection/auth-store.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useUiStore } from '../../state/ui-store.ts'

export type Credentials = Parameters<ReturnType<typeof useSignIn>['signIn']>[0]

/** The core service starts anew without it, and the page with it. Its login screen goes on. */
async function leaveLocalMode(setLocalAuth: (enabled: boolean) => Promise<void>): Promise<void> {
  const { setSignsInNext, setLeftLocalMode } = useAuthStore.getState()
  setSignsInNext(true)
  setLeftLocalMode(true)
  await setLocalAuth(false).catch((error: unknown) => {
    setSignsInNext(false)
    setLeftLocalMode(false)
    throw error
  })
  useUiStore.getState().setProfileOpen(false) // it would hide that screen, and what goes wrong there
}

/** What the account window can do, one at a time. */
export function useAccountActions() {
  const { host } = useCore()
  const session = useSignIn()
  const [isBusy, setBusy] = useState(false)
  const [isSwitching, setSwitching] = useState(false)
  const [error, setError] = useState('')

  useEffect(
    () =>
      useAuthStore.subscribe(({ state }, { state: before }) => {
        if (!before || !hasTallvineSession(state) || hasTallvineSession(before)) return
        setSwitching(false)
        setError('')
        const { profileReason, setProfileOpen } = useUiStore.getState()
        if (profileReason === 'expired') setProfileOpen(true) // what it was opened for is settled
      }),
    [],
  )

  async function attempt(action: () => unknown): Promise<void> {
    setBusy(true)
    setError('')
    try {
      await action()
    } catch (reason) {
      setError(messageOf(reason))
    }
    setBusy(false)
  }
  const run = (action: () => unknown) => {
    if (!isBusy) void attempt(action)
  }

  const isLocal = () => useAuthStore.getState().state?.mode === 'local'
  const signIn = async (credentials?: Credentials) => {
    if (isLocal() && host.setLocalAuth) return leaveLocalMode(host.setLocalAuth)
    const answer = await session.signIn(credentials)
    // Local mode keeps no failures: with the next look at its state the reason would be gone.
    if (answer?.mode === 'local' && answer.error) throw new Error(answer.error)
    return undefined
  }

  return {
    isBusy,
    isSwitching,
    error,
    /** With a code that is approved in the browser, unless there are credentials. Who is signed in is signed out first. */
    signIn: (credentials?: Credentials) =>
      run(async () => {
        if (hasTallvineSession(useAuthStore.getState().state)) await session.signOut()
        await signIn(credentials)
      }),
    signOut: () => run(() => session.signOut()),
    switchAccount: () =>
      run(async () => {
        setSwitching(true)
        await session.signOut()
        await signIn()
      }),
    /** Undefined where the host has no such choice. */
    toggleLocalMode: host.setLocalAuth && (() => run(() => host.setLocalAuth?.(!isLocal()))),
    openBrowser: (url: string) => run(() => host.openExternal(url)),
  }
}
