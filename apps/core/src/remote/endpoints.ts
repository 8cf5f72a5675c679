/*
 * Works out the addresses at which the remote listener can be reached, and tells private addresses
 * from public ones. The IPv4 addresses of the network interfaces that fit the bound host each get
 * a kind, the HTTPS name of the private network joins them when it is served, and sorting by kind
 * decides which one is the default. The address ranges at the end serve both the choice of a kind
 * and the privacy check.
 */
import { BlockList, isIPv4 } from 'node:net'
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
  // Bound to an unspecified host, the listener takes every interface. Otherwise only the identical
  // address counts, so a name such as "localhost" matches none.
  const isEverywhere = host === '0.0.0.0' || host === '::'
  const found = Object.entries(interfaces).flatMap(([iface, addresses = []]) =>
    addresses
      .filter(({ address }) => isIPv4(address) && (isEverywhere || address === host))
      .map(({ address, internal }): CoreEndpoint => {
        const kind = internal ? 'loopback' : kindOf(address, iface)
        const hostname = (kind === 'tailscale' && tailscale?.dnsName) || undefined
        return { host: address, port, kind, iface, default: false, scheme: 'http', hostname }
      }),
  )
  if (tailscale?.dnsName && tailscale.serve) {
    const { dnsName, serve } = tailscale
    found.push({ host: dnsName, port: serve.port, kind: 'tailscale-https', iface: '', default: false, scheme: 'https' })
  }
  // The preferred kind ranks -1, ahead of index 0. The sort is stable, so equal kinds keep the
  // order of the interfaces.
  const rank = ({ kind }: CoreEndpoint) => (kind === preferred ? -1 : ENDPOINT_KIND_ORDER.indexOf(kind))
  return found.toSorted((a, b) => rank(a) - rank(b)).map((endpoint, index) => ({ ...endpoint, default: index === 0 }))
}

/** Of containers and virtual machines on this computer. Nobody else is in these networks. */
const VIRTUAL = /^(?:docker|br-|veth|virbr|vmnet|vboxnet|vEthernet|VMware|VirtualBox)/

/** Tailscale's networks use the range 100.64.0.0/10. */
function kindOf(address: string, iface: string): EndpointKind {
  if (VIRTUAL.test(iface)) return 'other'
  if (TAILSCALE.check(address)) return 'tailscale'
  return LAN.check(address) ? 'lan' : 'other'
}

/** Whether only computers near it can have this address. */
export const isPrivateAddress = (address: string): boolean =>
  [LAN, TAILSCALE, LOCAL].some((range) => range.check(address, isIPv4(address) ? 'ipv4' : 'ipv6'))

const TAILSCALE = ranges('100.64.0.0/10')
const LAN = ranges('10.0.0.0/8', '172.16.0.0/12', '192.168.0.0/16')
const LOCAL = ranges('127.0.0.0/8', '169.254.0.0/16', '::1/128', 'fc00::/7', 'fe80::/10')

function ranges(...subnets: string[]): BlockList {
  const list = new BlockList()
  for (const subnet of subnets) {
    const [network = '', bits] = subnet.split('/')
    // Without a family, addSubnet assumes IPv4 and would throw on "::1".
    list.addSubnet(network, Number(bits), isIPv4(network) ? 'ipv4' : 'ipv6')
  }
  return list
}
