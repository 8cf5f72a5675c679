import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { StoppedWork } from './stopped-work.tsx'
import type { Credentials } from './use-account-actions.ts'

interface Props {
  isLocal: boolean
  busy: boolean
  /** Undefined while a password would be of no use. */
  onSignIn: ((credentials: Credentials) => void) | undefined
  onToggleLocalMode: (() => void) | undefined
}

/** For those who work on the application itself. */
export const DevelopmentOptions = ({ isLocal, busy, onSignIn, onToggleLocalMode }: Props) => (
  <details>
    <DisclosureSummary
      icon="terminal"
      label={`Development options${isLocal ? ' · Local mode' : ''}`}
      variant="compact"
    />
    <div className="flex flex-col items-start gap-3 pt-3">
      <p className="zq-hint">
        Local mode uses no Tallvine account. Changing local mode restarts the development daemon. Password sign-in is
        for staging/local environments only.
      </p>
      {onSignIn && <PasswordForm busy={busy} onSubmit={onSignIn} />}
      {onToggleLocalMode && (
        <>
          <Button size="sm" disabled={busy} onClick={onToggleLocalMode}>
            {isLocal ? 'Leave local mode' : 'Use local mode'}
          </Button>
          <StoppedWork />
        </>
      )}
    </div>
  </details>
)

function PasswordForm({ busy, onSubmit }: { busy: boolean; onSubmit: (credentials: Credentials) => void }) {
  const [name, setName] = useState('')
  const [password, setPassword] = useState('')
  const email = name.trim()
  return (
    <form
      className="flex w-full flex-col items-start gap-3"
      onSubmit={(event) => {
        event.preventDefault()
        onSubmit({ email, password })
      }}
    >
      <Field label="Email or handle" className="w-full">
        <Input
          value={name}
          disabled={busy}
          autoComplete="username"
          inputMode="email"
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <Field label="Password" className="w-full">
        <Input
          type="password"
          value={password}
          disabled={busy}
          autoComplete="current-password"
          onChange={({ target }) => setPassword(target.value)}
        />
      </Field>
      <Button type="submit" size="sm" disabled={busy || !email || !password}>
        Sign in with password
      </Button>
    </form>
  )
}
