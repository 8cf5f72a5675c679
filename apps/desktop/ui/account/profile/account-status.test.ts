import type { AuthState } from '@orvenix/model/sign-in'
import { expect, test } from 'vitest'
import type { ProfileReason } from '../../state/ui-store.ts'
import { accountStatus } from './account-status.ts'

const pending = { userCode: 'VINE-4711', verificationUri: '', verificationUriComplete: '', expiresAt: '' }

test.each<[string, Partial<AuthState> | null, ProfileReason | null, text: string, tone: string, action: string]>([
  ['nobody knows yet', null, null, 'Signed out', 'neutral', 'Sign in with Tallvine'],
  ['local mode', { mode: 'local', status: 'signed_in' }, null, 'Signed out', 'neutral', 'Sign in with Tallvine'],
  ['a session that ended', { error: 'Revoked.' }, null, 'Session expired', 'warning', 'Sign in again'],
  ['a session turned away', { status: 'signed_in' }, 'expired', 'Session expired', 'warning', 'Sign in again'],
  ['a new sign-in after it', { status: 'pending', pending }, 'expired', 'Signing in', 'warning', 'Sign in again'],
  ['an expired code', { status: 'error' }, null, 'Sign-in failed', 'warning', 'Sign in again'],
  ['an account', { status: 'signed_in' }, 'sharing', 'Signed in', 'success', 'Sign in with Tallvine'],
])('%s', (_case, change, reason, text, tone, action) => {
  const state: AuthState | null = change && { mode: 'tallvine', status: 'signed_out', ...change }
  expect(accountStatus(state, reason)).toMatchObject({ text, tone, action })
})
