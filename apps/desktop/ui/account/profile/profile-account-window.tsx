import { isLoopback } from '@orvenix/common/loopback'
import type { AuthState } from '@orvenix/model/sign-in'
import { useAuthState, useSignInPolling } from '../../../data/accessors/sign-in.ts'
import { cloudAccountId, useAuthStore } from '../../../data/connection/auth-store.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Badge, Spinner } from '../../kit/marks.tsx'
import { type ProfileReason, useUiStore } from '../../state/ui-store.ts'
import { AgentConnections, Organisation, SharedProjects } from './account-links.tsx'
import { accountLabel } from './account-label.ts'
import { accountStatus, type AccountStatus } from './account-status.ts'
import { Avatar } from './avatar.tsx'
import { Callout } from './callout.tsx'
import { DevelopmentOptions } from './development-options.tsx'
import { profileButton } from './profile-button.tsx'
import { SignInApproval } from './sign-in-approval.tsx'
import { StoppedWork } from './stopped-work.tsx'
import { useAccountActions } from './use-account-actions.ts'

/** Why the window was opened, where another screen needs an account. */
const REASONS: Record<ProfileReason, string> = {
  invitation:
    'Use the email address this invitation was sent to. After signing in, close this window to return to the same invitation.',
  sharing: 'Sign in to manage this project’s sharing. Close this window to return to Share.',
  expired: 'Your Tallvine session was rejected or expired. Sign in again, then return to the sharing window and retry.',
}

/** Signs in to the cloud and out of it, and shows whose account it is. */
export function ProfileAccountWindow({ onShared }: { onShared: () => void }) {
  const state = useAuthStore((store) => store.state)
  const localAllowed = useAuthStore((store) => store.localAllowed)
  const reason = useUiStore((ui) => ui.profileReason)
  const auth = useAuthState()
  const pollingFails = useSignInPolling()
  const isHere = isLoopback(useCore().baseUrl)
  const actions = useAccountActions()
  const { isBusy } = actions
  const status = accountStatus(state, reason)
  const isLocal = state?.mode === 'local'
  const error = actions.error || state?.error
  const accountId = cloudAccountId(state)
  const close = () => useUiStore.getState().setProfileOpen(false)

  return (
    <Dialog
      open
      title="Profile & account"
      className="zq-profile-dialog w-[480px]"
      closeDisabled={isBusy}
      onClose={close}
      fallbackFocus={profileButton}
    >
      <div className="flex flex-col gap-4">
        <Identity state={state} status={status} />
        {reason && <Callout alert={reason === 'expired'}>{REASONS[reason]}</Callout>}
        {actions.isSwitching && (
          <p role="status" className="text-muted">
            Choose the other account in your browser. If the browser is already signed in, switch accounts there before
            approving the code.
          </p>
        )}
        {status.pending ? (
          <SignInApproval
            pending={status.pending}
            busy={isBusy}
            onOpenBrowser={actions.openBrowser}
            onCancel={actions.signOut}
          />
        ) : status.isSignedIn && !status.isExpired ? (
          <div className="zq-actions">
            <Button variant="ghost" disabled={isBusy} onClick={actions.signOut}>
              Sign out
            </Button>
            <Button disabled={isBusy} onClick={actions.switchAccount}>
              Switch account
            </Button>
          </div>
        ) : (
          <>
            <Button variant="primary" className="w-full" disabled={isBusy || !state} onClick={() => actions.signIn()}>
              {isBusy && <Spinner aria-hidden />}
              {isBusy ? 'Starting sign-in…' : status.action}
            </Button>
            {isLocal && actions.toggleLocalMode && <StoppedWork />}
          </>
        )}
        {error && <Callout alert>{error}</Callout>}
        {(auth.isError || pollingFails) && (
          <Callout
            alert
            action={
              <Button size="sm" onClick={() => void auth.refetch()}>
                Retry
              </Button>
            }
          >
            Could not refresh account status.
          </Callout>
        )}
        <p className="zq-hint">
          {isHere
            ? 'Local projects and edits stay on this device when you sign out or switch accounts. They aren’t transferred to the next account. Shared pages stay open.'
            : 'This is the account of your computer. Whoever signs out here is signed out there, too, and can only sign in again at the computer itself.'}
        </p>
        <div className="flex flex-col gap-3 border-t border-line pt-3">
          <SharedProjects busy={isBusy} onOpen={onShared} />
          <AgentConnections busy={isBusy} />
          {accountId && <Organisation key={accountId} dashboardUrl={state?.dashboardUrl} />}
          {localAllowed && (
            <DevelopmentOptions
              isLocal={isLocal}
              busy={isBusy}
              onSignIn={status.isSignedIn || status.pending || isLocal ? undefined : actions.signIn}
              onToggleLocalMode={actions.toggleLocalMode}
            />
          )}
        </div>
        <div className="zq-actions">
          <Button disabled={isBusy} onClick={close}>
            Done
          </Button>
        </div>
      </div>
    </Dialog>
  )
}

function Identity({ state, status }: { state: AuthState | null; status: AccountStatus }) {
  const label = accountLabel(state)
  const unnamed = cloudAccountId(state)
    ? 'No email provided by this account'
    : 'Account details are unavailable. You can sign out and try again.'
  return (
    <section aria-label="Tallvine identity" className="flex items-center gap-3">
      <Avatar size="lg" label={label} />
      <div className="min-w-0 flex-1">
        <h3 className="text-lg wrap-anywhere">{label || 'Tallvine account'}</h3>
        {status.isSignedIn && <p className="wrap-anywhere text-muted">{state?.principal?.email || unnamed}</p>}
      </div>
      {/* Changes while the user is in the browser. */}
      <span role="status">
        <Badge tone={status.tone}>{status.text}</Badge>
      </span>
    </section>
  )
}
