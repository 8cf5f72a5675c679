import { type ReactNode, useEffect, useRef, useState } from 'react'
import { claimPairing } from '../../../data/connection/pairing.ts'
import { Button } from '../../kit/button.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { StartCard } from '../start/start-card.tsx'
import { browserLabel, describeClaimFailure, parsePairLink } from './pair-link.ts'
import type { SavedHost } from './saved-hosts.ts'
import { useSavedHosts } from './use-saved-hosts.ts'

type Step =
  | { kind: 'claiming' }
  | { kind: 'paired'; computer: SavedHost }
  | { kind: 'failed'; host: string; message: string }

/** Turns the code of a pair link into a token that this browser keeps. */
export function PairRoute({ onPaired }: { onPaired: (computer: SavedHost) => void }) {
  const [link] = useState(() => parsePairLink({ ...linkParts(), pageProtocol: location.protocol }))
  const [step, setStep] = useState<Step>({ kind: 'claiming' })
  const isKept = useSavedHosts((state) => state.isKept)
  const hasBegun = useRef(false)

  useEffect(() => {
    if (hasBegun.current) return // a code serves once
    hasBegun.current = true
    history.replaceState(null, '', location.pathname + location.search) // nobody finds it in the address or the history
    if (!link.ok) return
    void pair(link.host, link.token).then(setStep)
  }, [link])

  useEffect(() => {
    // A fresh link to the same computer differs behind the "#" only, so the browser stays on this page.
    const onLink = () => new URLSearchParams(location.hash.slice(1)).has('token') && location.reload()
    addEventListener('hashchange', onLink)
    return () => removeEventListener('hashchange', onLink)
  }, [])

  if (!link.ok) return <Failed title="This link cannot be used">{link.message}</Failed>
  if (step.kind === 'failed') {
    return (
      <Failed title="Pairing failed">
        {step.message}
        <span className="zq-ref block pt-2 break-all">{step.host}</span>
      </Failed>
    )
  }
  if (step.kind === 'claiming') {
    return (
      <StartCard title={TITLE}>
        <p role="status" className="flex items-center gap-2">
          <Spinner />
          Pairing with {link.host}…
        </p>
      </StartCard>
    )
  }
  const { computer } = step
  return (
    <StartCard title={TITLE}>
      <p role="status">
        Paired with <b>{computer.coreName}</b>. This browser is now listed under Settings › Remote access on that
        computer, where it can be revoked.
      </p>
      {!isKept && (
        <p className="text-warning">This browser can’t remember it: once this page is closed, pair it again.</p>
      )}
      <div className="zq-actions">
        <Button variant="primary" onClick={() => onPaired(computer)}>
          Open Tallvine
        </Button>
      </div>
    </StartCard>
  )
}

const TITLE = 'Pair this browser'

const linkParts = () => ({ search: location.search, hash: location.hash })

async function pair(host: string, token: string): Promise<Step> {
  try {
    const label = browserLabel(navigator.userAgent)
    const { deviceToken, device, core } = await claimPairing(host, token, { label, platform: 'web' })
    const { id: deviceId, createdAt: pairedAt } = device
    const computer = { host, deviceToken, coreName: core.name, coreId: core.coreId ?? null, deviceId, pairedAt }
    useSavedHosts.getState().add(computer)
    return { kind: 'paired', computer }
  } catch (error) {
    return { kind: 'failed', host, message: describeClaimFailure(error, host) }
  }
}

const Failed = ({ title, children }: { title: string; children: ReactNode }) => (
  <StartCard title={TITLE}>
    <div role="alert">
      <p className="text-danger">{title}</p>
      <div className="pt-2">{children}</div>
    </div>
    <p className="zq-hint">
      On the computer: Settings › Remote access › Pair a device shows a fresh link. It is good for three minutes.
    </p>
  </StartCard>
)
