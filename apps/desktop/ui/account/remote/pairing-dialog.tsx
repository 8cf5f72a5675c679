/*
 * Shows a pairing code as a drawing, as text and as a link to copy, and changes to a confirmation
 * once usePairing names a device. Offer counts down to the expiry by itself, while word that the
 * code was ended early comes from usePairing. An offer that is over stays in view, dimmed and with
 * copying disabled, until the dialog is closed; no new code is asked for here.
 */
import { type PairingOffer, webPairLink } from '@orvenix/model/devices'
import type { RemoteSettings } from '@orvenix/model/settings'
import { useEffect, useMemo, useState } from 'react'
import { usePairing } from '../../../data/accessors/remote.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useCopy } from '../../widgets/use-copy.ts'
import { EndpointList } from '../settings/widgets.tsx'
import { unreachableReason } from './endpoint-labels.ts'
import { qrSvg } from './qr-code.ts'

/**
 * The countdown shows whole seconds, so two ticks a second keep it at most about half a second
 * behind.
 */
const TICK_MS = 500
const COPIED_MS = 1500

interface Props {
  pairing: PairingOffer
  setting: RemoteSettings
  onClose: () => void
}

/** Shows a code until a device has come in with it. */
export function PairingDialog({ pairing, setting, onClose }: Props) {
  // paired stays undefined until a device has come in, and hasEnded counts as false until it is
  // reported.
  const { paired, hasEnded = false } = usePairing(pairing)
  return (
    <Dialog open title="Pair a device" className="w-[460px]" onClose={onClose}>
      {paired === undefined ? (
        <Offer {...{ pairing, setting, hasEnded }} />
      ) : (
        <>
          <p role="status" className="text-lg font-medium break-words">
            {paired} is paired
          </p>
          <p className="pt-1 text-muted">It can now reach this machine while remote access is on.</p>
          <div className="zq-actions pt-4">
            <Button variant="primary" onClick={onClose}>
              Done
            </Button>
          </div>
        </>
      )}
    </Dialog>
  )
}

function Offer({ pairing, setting, hasEnded }: Omit<Props, 'onClose'> & { hasEnded: boolean }) {
  const { url, code, expiresAt, endpoints } = pairing
  const left = useTimeLeft(expiresAt)
  const webLink = webPairLink(pairing)
  const link = webLink ?? url // phones open it in their browser; the other kind is for an application of ours on them
  // The countdown renders this component twice a second, and the memo spares encoding the same
  // link each time. The markup is inserted as raw HTML, which relies on qrSvg putting no part of
  // the link into it.
  const markup = useMemo(() => qrSvg(link), [link])
  // Either is enough. Where both hold, the text below gives the early end as the reason.
  const isOver = hasEnded || left <= 0
  const warning = unreachableReason(setting, endpoints)

  return (
    <>
      <p>Point the camera of your phone or tablet at this code, or send another computer the link.</p>
      <div className="flex flex-col items-center gap-1 border-b border-line py-4">
        <div className={cn('w-[220px]', isOver && 'opacity-30')} dangerouslySetInnerHTML={{ __html: markup }} />
        <p className="pt-3 font-mono text-xl tracking-[0.25em] select-text">{code}</p>
        <p role={hasEnded ? 'alert' : undefined} className="zq-hint">
          {hasEnded
            ? 'This code no longer works: it was tried wrongly too often, or another one was shown. Close this and pair again.'
            : isOver
              ? 'This code has expired.'
              : `Expires in ${Math.ceil(left / 1000)}s`}
        </p>
        <div className="zq-actions pt-2">
          <CopyButton label={webLink ? 'Copy web link' : 'Copy link'} text={link} disabled={isOver} />
        </div>
      </div>
      <h3 className="pt-3 pb-1">Reachable at</h3>
      <EndpointList endpoints={endpoints} />
      {warning && <FeedbackNotice tone="warning" title={warning} className="mt-3" />}
    </>
  )
}

function CopyButton({ label, text, disabled }: { label: string; text: string; disabled: boolean }) {
  const { isCopied, copy } = useCopy(text, COPIED_MS)
  return (
    <Button size="sm" disabled={disabled} onClick={copy}>
      <Icon name="copy" width={15} height={15} aria-hidden />
      {isCopied ? 'Copied' : label}
    </Button>
  )
}

/**
 * Milliseconds until the end, negative once it has passed. With 4200 left the caller rounds up to
 * "5s", so "0s" is not shown before the code counts as expired.
 */
function useTimeLeft(end: string): number {
  const [now, setNow] = useState(() => Date.now())
  useEffect(() => {
    // The clock is read anew instead of subtracting a tick, so late or skipped ticks add up to no
    // error.
    const timer = setInterval(() => setNow(Date.now()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return Date.parse(end) - now
}
