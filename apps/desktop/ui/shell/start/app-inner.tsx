/*
 * Chooses what the window shows once there is a client for the core service: waiting or failure,
 * the privacy question, the sign-in, or the workspace. The choice is made anew at every render
 * from the auth store, the settings and the privacy answer, and the first condition that isn't met
 * returns its screen. So no screen leads to the next by itself; it changes the data, and the
 * render that follows moves on. Beside this, two effects ask the host about local sign-in and
 * watch for a session that ends.
 */
import type { Settings } from '@orvenix/model/settings'
import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useState } from 'react'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import type { CoreSupervisorStatus } from '../../../bridge/contract/channels.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { privacyScreenRequired, usePrivacy } from '../../../data/accessors/privacy.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useSettings } from '../../../data/accessors/service.ts'
import { useAuthState } from '../../../data/accessors/sign-in.ts'
import { Button } from '../../kit/button.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { onDemand } from '../../kit/on-demand.tsx'
import { hasComputers, openComputers, useSavedHosts } from '../browser/use-saved-hosts.ts'
import { FirstInstallPrivacy } from './first-install-privacy.tsx'
import { LoginScreen } from './login-screen.tsx'
import { StartCard } from './start-card.tsx'
import { StartFrame } from './start-frame.tsx'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'

/**
 * Both components below come from one module, which is loaded only once, so preloading the first
 * brings the code of the second too.
 */
const loadMainScreen = () => import('../main-screen.tsx')
const MainScreen = onDemand(async () => (await loadMainScreen()).MainScreen)
const ProfileWindow = onDemand(async () => (await loadMainScreen()).ProfileWindow)
void MainScreen.preload() // while the core service starts and answers

/** The gates before the workspace, always in this order: core service reached, privacy choice made, signed in. */
export function AppInner({ coreStatus }: { coreStatus?: CoreSupervisorStatus | null }) {
  const { host } = useCore()
  const auth = useAuthState()
  const settings = useSettings()
  const privacyScreen = privacyScreenRequired(usePrivacy())
  const authState = useAuthStore((store) => store.state)
  const hasBeenSignedIn = useEver(authState?.status === 'signed_in')
  useLocalSignIn(host)
  useEffect(askToSignInAgain, [])

  // The auth state comes from the store and not from the query, so a change from elsewhere counts
  // as well. `null` for the privacy screen means undecided, and waiting then avoids showing a
  // screen that would vanish again.
  if (!authState || !settings.data || privacyScreen === null) {
    const retry = () => {
      void auth.refetch()
      void settings.refetch()
    }
    return (
      <Connecting error={auth.error ?? settings.error} busy={auth.isFetching || settings.isFetching} onRetry={retry} />
    )
  }
  if (needsPrivacyScreen(settings.data, privacyScreen)) return <FirstInstallPrivacy />
  // Whoever signs out keeps the workspace with what they were doing.
  if (hasBeenSignedIn) return <MainScreen coreStatus={coreStatus} />
  return (
    <>
      <LoginScreen />
      <ProfileWindow />
    </>
  )
}

/**
 * A complete choice wins: with `privacyScreen` true and the choice complete, nothing is asked.
 */
const needsPrivacyScreen = (settings: Settings, privacyScreen: boolean): boolean =>
  privacyScreen && !settings.usageArchiveChoiceComplete

/** Whether it has been so since the component was first shown. */
function useEver(now: boolean): boolean {
  // For false, true, false it gives false, true, true. A component that is mounted anew starts
  // over.
  const [ever, setEver] = useState(now)
  // Setting state while rendering makes React render again at once; the check of `ever` keeps that
  // from going on without end.
  if (now && !ever) setEver(true)
  return ever || now
}

function useLocalSignIn(host: AppHost): void {
  useEffect(() => {
    const { setLocalAllowed } = useAuthStore.getState()
    // A host that fails to answer counts as one that doesn't allow it.
    host.localAuthAllowed().then(setLocalAllowed, () => setLocalAllowed(false))
  }, [host])
}

/** Opens the profile window when a cloud session ends under the user's hands. The result ends the watch. */
const askToSignInAgain = () =>
  useAuthStore.subscribe(({ state }, { state: before }) => {
    // True only for the step out of `signed_in`: later changes, such as signed out to pending,
    // have another state before them and don't open the window again.
    const hasEnded = before?.status === 'signed_in' && state?.mode === 'tallvine' && state.status !== 'signed_in'
    const { profileOpen, setProfileOpen } = useUiStore.getState()
    if (hasEnded && !profileOpen && SCREENS.profile) setProfileOpen(true)
  })

interface ConnectingProps {
  error: Error | null
  /** It is being tried again. */
  busy: boolean
  onRetry: () => void
}

function Connecting({ error, busy, onRetry }: ConnectingProps) {
  // Stands before the early return because hooks must run in the same order at every render.
  const canSwitch = useSavedHosts(hasComputers)
  if (!error) {
    return (
      <StartFrame>
        <main className="zq-late flex h-full items-center justify-center gap-2" role="status">
          <Spinner />
          Connecting to core...
        </main>
      </StartFrame>
    )
  }
  return (
    <StartCard>
      <div role="alert">
        <p className="text-danger">Could not reach the core daemon.</p>
        <p className="mt-2 text-muted">{messageOf(error)}</p>
      </div>
      <div className="zq-actions">
        {canSwitch && <Button onClick={openComputers}>Computers</Button>}
        <Button variant="primary" disabled={busy} onClick={onRetry}>
          Retry
        </Button>
      </div>
    </StartCard>
  )
}
