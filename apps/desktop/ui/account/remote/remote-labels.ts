import type { TailscaleState } from '@orvenix/model/devices'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'

/** The port that a text names; null when it names none. */
export function portIn(text: string): number | null {
  const port = Number(text)
  return Number.isInteger(port) && port > 0 && port < 65_536 ? port : null
}

/** What stands in the way of HTTPS in the private network, or where it leads. */
export function tailscaleDetail(tailscale: TailscaleState | null): string {
  if (!tailscale) return 'Tailscale is not installed on this machine.'
  const { ip, dnsName, serve, httpsEnabled } = tailscale
  if (!dnsName) {
    return ip
      ? 'MagicDNS is off for this tailnet, so there is no name to issue a certificate for.'
      : 'Tailscale is not connected.'
  }
  if (serve) {
    const port = serve.port === 443 ? '' : `:${serve.port}`
    return `https://${dnsName}${port} — reachable from any device on the tailnet, with a certificate it already trusts.`
  }
  return httpsEnabled
    ? `Runs \`tailscale serve\` so phones reach ${dnsName} over HTTPS.`
    : `Runs \`tailscale serve\` for ${dnsName}. The tailnet's HTTPS certificates feature looks off — turn it on in the Tailscale admin console under DNS first.`
}

/** What the core service itself says of a failure: a general sentence for its status would hide which port is taken. */
export const daemonError = (error: Error): string =>
  error instanceof CoreHttpError ? errorPayload(error).message : error.message
