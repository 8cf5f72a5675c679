import { type CoreEndpoint, endpointBaseUrl, endpointScheme } from '@orvenix/model/devices'
import { ENDPOINT_KIND_ORDER, type EndpointKind } from '@orvenix/model/endpoints'
import type { RemoteSettings } from '@orvenix/model/settings'

export const KIND_LABEL: Record<EndpointKind, string> = {
  'tailscale-https': 'Tailscale HTTPS',
  tailscale: 'Tailscale',
  lan: 'LAN',
  other: 'Other',
  loopback: 'This machine only',
  relay: 'Relay',
}

/** What people compare with the address in their browser. */
export function endpointLabel(endpoint: CoreEndpoint): string {
  if (endpointScheme(endpoint) === 'https') return endpointBaseUrl(endpoint)
  return `${endpoint.hostname ?? endpoint.host}:${endpoint.port}`
}

/** The kinds that can be listed first in the pairing code, and the one that was chosen, also while it has no address. */
export const preferableKinds = (endpoints: CoreEndpoint[], chosen: EndpointKind | null | undefined): EndpointKind[] =>
  ENDPOINT_KIND_ORDER.filter(
    (kind) => kind === chosen || (kind !== 'loopback' && endpoints.some((endpoint) => endpoint.kind === kind)),
  )

export const canBecomeDefault = (endpoint: CoreEndpoint, preferred: EndpointKind | null | undefined): boolean =>
  !endpoint.default && endpoint.kind !== 'loopback' && endpoint.kind !== preferred

/** Why phones can't connect to any of these addresses; null when they probably can. */
export function unreachableReason({ host }: Pick<RemoteSettings, 'host'>, endpoints: CoreEndpoint[]): string | null {
  if (endpoints.some(({ kind }) => kind === 'tailscale-https')) return null
  if (/^(?:127\..*|localhost|::1)$/i.test(host)) {
    return `Remote access is bound to ${host}, which only this machine can reach. Phones cannot connect — set the host to 0.0.0.0 (all interfaces) or to this machine's tailnet or LAN address.`
  }
  if (endpoints.length === 0) {
    return 'No network address found — is this machine on a tailnet or LAN? A phone has nothing to connect to.'
  }
  const isAlone = endpoints.every(({ kind }) => kind === 'loopback')
  return isAlone ? 'The only address on offer is loopback, which phones cannot reach.' : null
}
