import type { TailscaleState } from '@orvenix/model/devices'
import { Button } from '../../kit/button.tsx'
import { Badge } from '../../kit/marks.tsx'
import { RowGroup } from '../settings/widgets.tsx'
import { tailscaleDetail } from './remote-labels.ts'

interface Props {
  tailscale: TailscaleState | null
  pending: boolean
  onChange: (enabled: boolean) => void
}

/** HTTPS in the private network, which browsers ask for before they let a page use the microphone or the clipboard. */
export const TailscaleRow = ({ tailscale, pending, onChange }: Props) => (
  <RowGroup label="Tailscale HTTPS" hint="TLS via `tailscale serve`">
    <Badge tone={tailscale?.serve ? 'success' : 'neutral'}>{tailscale?.serve ? 'on' : 'off'}</Badge>
    <span className="zq-hint min-w-40 flex-1 break-words">{tailscaleDetail(tailscale)}</span>
    {tailscale?.serve ? (
      <Button size="sm" disabled={pending} onClick={() => onChange(false)}>
        Turn off
      </Button>
    ) : (
      tailscale?.dnsName && (
        <Button size="sm" variant="primary" disabled={pending} onClick={() => onChange(true)}>
          Set up
        </Button>
      )
    )}
  </RowGroup>
)
