import { messageOf } from '@orvenix/common/message-of'
import type { AuthState } from '@orvenix/model/sign-in'
import { useEffect, useEffectEvent, useState } from 'react'
import { isMac } from '../../../bridge/adapters.ts'
import type { AppHost } from '../../../bridge/contract/app-host.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { isApprovedElsewhere, useSignIn, useSignInPolling } from '../../../data/accessors/sign-in.ts'
import { Button } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Badge, Spinner } from '../../kit/marks.tsx'
import { timeOfDayText } from '../../kit/times.ts'
import { hasComputers, openComputers, useSavedHosts } from '../browser/use-saved-hosts.ts'
import { StartCard } from './start-card.tsx'

type Run = (action: () => unknown) => Promise<void>

export function LoginScreen() {
  const { host } = useCore()
  const state = useAuthStore((store) => store.state)
  const session = useSignIn()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const revealed = useRevealedDevOptions(host)
  const showDevOptions = showDevSignInOptions({ devBuild: host.devBuild ?? false, revealed })
  useSignInPolling()
  const canSwitch = useSavedHosts(hasComputers)

  const run: Run = async (action) => {
    setBusy(true)
    setError('')
    try {
      await action()
    } catch (reason) {
      setError(messageOf(reason))
    }
    setBusy(false)
  }
  const pending = state?.status === 'pending' ? state.pending : undefined
  const message = error || state?.error
  const isPending = pending !== undefined
  // The button that was pressed has gone by then.
  useEffect(() => (busy ? undefined : focusIfLost(nextButton)), [busy, isPending])

  const signsInNext = useAuthStore((store) => store.signsInNext)
  const goOn = useEffectEvent(() => {
    useAuthStore.getState().setSignsInNext(false)
    session.signIn().catch((reason: unknown) => setError(messageOf(reason)))
  })
  useEffect(() => {
    if (signsInNext) goOn()
  }, [signsInNext])

  return (
    <StartCard>
      <p className="text-muted">Sign in with your Tallvine account to start designing boards.</p>
      {pending ? (
        <Approval
          pending={pending}
          busy={busy}
          onOpen={() => void run(() => host.openExternal(pending.verificationUriComplete))}
          onCancel={() => void run(() => session.signOut())}
        />
      ) : (
        <>
          <Button
            variant="primary"
            className="w-full"
            disabled={busy}
            data-testid="sign-in"
            onClick={() => void run(() => session.signIn())}
          >
            {busy ? 'Starting sign-in...' : 'Sign in with Tallvine'}
          </Button>
          {showDevOptions && (
            <PasswordForm
              busy={busy}
              onSubmit={(credentials) =>
                void run(async () => {
                  const answer = await session.signIn(credentials)
                  if (answer?.status === 'error' && answer.error) setError(answer.error)
                })
              }
            />
          )}
        </>
      )}
      {message && (
        <p role="alert" className="text-danger">
          {message}
        </p>
      )}
      {canSwitch && <Button onClick={openComputers}>Computers</Button>}
      {showDevOptions && host.setLocalAuth && (
        <div className="flex flex-col items-start gap-3 border-t border-line pt-4">
          <p className="zq-hint">
            <Badge tone="warning">dev</Badge> Local mode skips sign-in and restarts the core daemon with --local-auth.
          </p>
          <Button disabled={busy} onClick={() => void run(() => host.setLocalAuth?.(true))}>
            Continue in local mode
          </Button>
        </div>
      )}
      {showDevOptions && !host.devBuild && (
        <p className="zq-hint">{isMac(host.platform) ? '⌘L' : 'Ctrl+L'} hides these options again.</p>
      )}
    </StartCard>
  )
}

const nextButton = () =>
  document.querySelector<HTMLElement>('main :is([data-variant="primary"], .zq-actions > :only-child)')

interface ApprovalProps {
  pending: NonNullable<AuthState['pending']>
  busy: boolean
  onOpen: () => void
  onCancel: () => void
}

function Approval({ pending, busy, onOpen, onCancel }: ApprovalProps) {
  const isElsewhere = isApprovedElsewhere(pending, useCore().baseUrl)
  return (
    <>
      <p>
        Approve this code {isElsewhere ? 'at the computer itself,' : 'in the browser'} at {pending.verificationUri}:
      </p>
      <output className="text-center font-mono text-2xl font-semibold select-all">{pending.userCode}</output>
      <div className="zq-actions">
        <Button disabled={busy} onClick={onCancel}>
          Cancel sign-in
        </Button>
        {!isElsewhere && (
          <Button variant="primary" disabled={busy} onClick={onOpen}>
            Open browser
          </Button>
        )}
      </div>
      <p className="zq-hint flex items-center gap-2">
        <Spinner /> Waiting for approval... expires {timeOfDayText(pending.expiresAt)}
      </p>
    </>
  )
}

interface PasswordFormProps {
  busy: boolean
  onSubmit: (credentials: { email: string; password: string }) => void
}

function PasswordForm({ busy, onSubmit }: PasswordFormProps) {
  const [name, setName] = useState('')
  const [password, setPassword] = useState('')
  const email = name.trim()
  return (
    <form
      className="flex flex-col gap-2"
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit({ email, password })
      }}
    >
      <p className="zq-hint">Staging/local only. Password login is not available in production.</p>
      <Input
        value={name}
        onChange={(event) => setName(event.target.value)}
        placeholder="email or handle"
        aria-label="email or handle"
        autoComplete="username"
        inputMode="email"
      />
      <Input
        type="password"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
        placeholder="password"
        aria-label="password"
        autoComplete="current-password"
      />
      <Button type="submit" disabled={busy || !email || !password}>
        {busy ? 'Signing in...' : 'Sign in with password'}
      </Button>
    </form>
  )
}

export const showDevSignInOptions = ({ devBuild, revealed }: { devBuild: boolean; revealed: boolean }): boolean =>
  devBuild || revealed

/** Whether the user has brought up the options with a key that nobody presses by chance. */
function useRevealedDevOptions({ devBuild, platform }: AppHost): boolean {
  const [revealed, setRevealed] = useState(false)
  useEffect(() => {
    if (devBuild) return undefined
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isRevealDevOptionsShortcut(event, platform)) return
      event.preventDefault()
      setRevealed((shown) => !shown)
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [devBuild, platform])
  return revealed
}

type Keys = Pick<KeyboardEvent, 'key' | 'altKey' | 'shiftKey' | 'metaKey' | 'ctrlKey'>

export function isRevealDevOptionsShortcut(event: Keys, platform: AppHost['platform']): boolean {
  const { key, altKey, shiftKey, metaKey, ctrlKey } = event
  const modifier = isMac(platform) ? metaKey && !ctrlKey : ctrlKey && !metaKey
  return modifier && !altKey && !shiftKey && key.toLowerCase() === 'l'
}
