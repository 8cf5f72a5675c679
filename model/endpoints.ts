import * as z from 'zod'

/** The kinds of network path to a core service, the preferred one first. A relay only matters when nothing else answers. */
export const ENDPOINT_KIND_ORDER = ['tailscale-https', 'tailscale', 'lan', 'other', 'loopback', 'relay'] as const

export const EndpointKind = z.enum(ENDPOINT_KIND_ORDER)
export type EndpointKind = z.infer<typeof EndpointKind>

/** The port on which paired phones reach the core service, unless the settings name another. */
export const REMOTE_DEFAULT_PORT = 47820
