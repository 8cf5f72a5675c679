import { isIPv4 } from 'node:net'
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os'
import type { CoreEndpoint, TailscaleState } from '@orvenix/model/devices'
import { ENDPOINT_KIND_ORDER, type EndpointKind } from '@orvenix/model/endpoints'

interface Listener {
  host: string
  port: number
  preferred: EndpointKind | null | undefined
  tailscale: TailscaleState | null
}

/** Where devices reach the remote listener, the default first. */
export function endpointsOf(
  { host, port, preferred, tailscale }: Listener,
  interfaces: NodeJS.Dict<NetworkInterfaceInfo[]> = networkInterfaces(),
): CoreEndpoint[] {
  const isEverywhere = host === '0.0.0.0' || host === '::'
  const found = Object.entries(interfaces).flatMap(([iface, addresses = []]) =>
    addresses
      .filter(({ address }) => isIPv4(address) && (isEverywhere || address === host))
      .map(({ address, internal }): CoreEndpoint => {
        const kind = internal ? 'loopback' : kindOf(address)
        const hostname = (kind === 'tailscale' && tailscale?.dnsName) || undefined
        return { host: address, port, kind, iface, default: false, scheme: 'http', hostname }
      }),
  )
  if (tailscale?.dnsName && tailscale.serve) {
    const { dnsName, serve } = tailscale
    found.push({ host: dnsName, port: serve.port, kind: 'tailscale-https', iface: '', default: false, scheme: 'https' })
  }
  const rank = ({ kind }: CoreEndpoint) => (kind === preferred ? -1 : ENDPOINT_KIND_ORDER.indexOf(kind))
  return found.toSorted((a, b) => rank(a) - rank(b)).map((endpoint, index) => ({ ...endpoint, default: index === 0 }))
}

/** Private networks use the range 100.64.0.0/10 for themselves. */
function kindOf(address: string): EndpointKind {
  const [a = 0, b = 0] = address.split('.').map(Number)
  if (a === 100 && b >= 64 && b < 128) return 'tailscale'
  return a === 10 || (a === 172 && b >= 16 && b < 32) || (a === 192 && b === 168) ? 'lan' : 'other'
}
