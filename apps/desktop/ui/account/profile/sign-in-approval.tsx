import type { AuthState } from '@orvenix/model/sign-in'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'

interface Props {
  pending: NonNullable<AuthState['pending']>
  busy: boolean
  onOpenBrowser: (url: string) => void
  onCancel: () => void
}

/** The code that the user approves in the browser. */
export function SignInApproval({ pending, busy, onOpenBrowser, onCancel }: Props) {
  const expires = new Date(pending.expiresAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
  return (
    <section aria-label="Browser sign-in" className="flex flex-col items-center gap-3 text-center">
      <p>Approve this code in your browser:</p>
      <output className="font-mono text-2xl font-semibold select-all">{pending.userCode}</output>
      <div className="zq-actions justify-center">
        <Button variant="ghost" disabled={busy} onClick={onCancel}>
          Cancel sign-in
        </Button>
        <Button variant="primary" disabled={busy} onClick={() => onOpenBrowser(pending.verificationUriComplete)}>
          Open browser
          <Icon name="externalLink" width={16} height={16} aria-hidden />
        </Button>
      </div>
      <p role="status" className="zq-hint flex items-center gap-2">
        <Spinner aria-hidden />
        Waiting for approval · expires {expires}
      </p>
    </section>
  )
}
