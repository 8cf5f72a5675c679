import type { AuthMode, AuthState, Principal } from '@orvenix/model/sign-in'
import { hasTallvineSession } from '../../../data/connection/auth-store.ts'

/** How the application calls somebody. */
export function principalLabel(principal: Principal | undefined, mode: AuthMode): string {
  if (!principal) return mode === 'local' ? 'Local user' : 'Signed in'
  const { displayName, handle, email, subject } = principal
  return [displayName, handle, email].map((name) => name?.trim()).find(Boolean) ?? subject
}

/** One or two capital letters for a name or an e-mail address. */
export function principalInitials(label: string): string {
  const words = label
    .replace(/@.*/s, '')
    .split(/[\s._-]+/)
    .filter(Boolean)
  const named = words.length > 1 ? [words[0], words.at(-1)] : words
  return named.map((word) => String.fromCodePoint(word?.codePointAt(0) ?? 0).toUpperCase()).join('') || '?'
}

/** The signed-in cloud account by its name; empty without one. */
export const accountLabel = (state: AuthState | null): string =>
  hasTallvineSession(state) ? principalLabel(state?.principal, 'tallvine') || 'Tallvine account' : ''
