/*
 * Shows the code of a sign-in that waits for approval, in one of two forms that
 * isApprovedElsewhere picks from the pending sign-in and the base URL of the core service. It
 * keeps no state and does nothing by itself: the caller passes in the pending sign-in and handles
 * both buttons.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { isApprovedElsewhere } from '../../../data/accessors/sign-in.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { timeOfDayText } from '../../kit/times.ts'
import { Spinner } from '../../kit/marks.tsx'

interface Props {
  pending: NonNullable<AuthState['pending']>
  busy: boolean
  onOpenBrowser: (url: string) => void
  onCancel: () => void
}

/** The code that the user approves in the browser. */
export function SignInApproval({ pending, busy, onOpenBrowser, onCancel }: Props) {
  // Where this is true, the user has to go to another machine, so the text names the plain address
  // to type there and the "Open browser" button is left out. Otherwise that button passes on the
  // complete address.
  const isElsewhere = isApprovedElsewhere(pending, useCore().baseUrl)
  return (
    <section aria-label="Browser sign-in" className="flex flex-col items-center gap-3 text-center">
      <p className="wrap-anywhere">
        {isElsewhere
          ? `Approve this code at the computer itself, at ${pending.verificationUri}:`
          : 'Approve this code in your browser:'}
      </p>
      <output className="font-mono text-2xl font-semibold select-all">{pending.userCode}</output>
      <div className="zq-actions justify-center">
        <Button variant="ghost" disabled={busy} onClick={onCancel}>
          Cancel sign-in
        </Button>
        {!isElsewhere && (
          <Button variant="primary" disabled={busy} onClick={() => onOpenBrowser(pending.verificationUriComplete)}>
            Open browser
            <Icon name="externalLink" width={16} height={16} aria-hidden />
          </Button>
        )}
      </div>
      <p role="status" className="zq-hint flex items-center gap-2">
        <Spinner aria-hidden />
        Waiting for approval · expires {timeOfDayText(pending.expiresAt)}
      </p>
    </section>
  )
}
