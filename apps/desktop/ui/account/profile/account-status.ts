import type { AuthState } from '@orvenix/model/sign-in'
import { hasTallvineSession } from '../../../data/connection/auth-store.ts'
import type { BadgeTone } from '../../kit/marks.tsx'
import type { ProfileReason } from '../../state/ui-store.ts'

/** How the sign-in stands, as the account window tells it. */
export interface AccountStatus {
  isSignedIn: boolean
  /** The session has ended by itself, or another screen's request was turned away. */
  isExpired: boolean
  /** The sign-in that waits for approval. */
  pending: AuthState['pending']
  text: string
  tone: BadgeTone
  /** What the button to sign in says. */
  action: string
}

export function accountStatus(state: AuthState | null, reason: ProfileReason | null): AccountStatus {
  const isSignedIn = hasTallvineSession(state)
  const isExpired = reason === 'expired' || (state?.status === 'signed_out' && Boolean(state.error))
  const hasFailed = state?.status === 'error'
  const pending = state?.status === 'pending' ? state.pending : undefined
  const texts: [boolean, string][] = [
    [pending !== undefined, 'Signing in'],
    [isExpired, 'Session expired'],
    [isSignedIn, 'Signed in'],
    [hasFailed, 'Sign-in failed'],
  ]
  return {
    isSignedIn,
    isExpired,
    pending,
    text: texts.find(([applies]) => applies)?.[1] ?? 'Signed out',
    tone: isExpired || hasFailed ? 'warning' : isSignedIn ? 'success' : 'neutral',
    action: isExpired || hasFailed ? 'Sign in again' : 'Sign in with Tallvine',
  }
}
