/** Remote access to a core service: paired devices, what is pushed to them, and where they reach the computer. */
import * as z from 'zod'
import { AgentId, RuntimeMode } from './agents.ts'
import { EndpointKind } from './endpoints.ts'
import { count, someText, text } from './fields.ts'
import { RemoteSettings } from './settings.ts'

// Endpoints

export const EndpointScheme = z.enum(['http', 'https'])
export type EndpointScheme = z.infer<typeof EndpointScheme>

/** One address on which devices can reach the core service. */
export const CoreEndpoint = z.object({
  /** An IP address, or a DNS name for "tailscale-https". */
  host: z.string(),
  port: z.int(),
  kind: EndpointKind,
  /** The network interface. */
  iface: z.string(),
  /** Whether the pairing link lists it first. */
  default: z.boolean(),
  /** Older core services don't send it: read it through `endpointScheme`. */
  scheme: EndpointScheme.optional(),
  /** A DNS name to show in place of the bare address. */
  hostname: z.string().optional(),
})
export type CoreEndpoint = z.infer<typeof CoreEndpoint>

export function endpointScheme(endpoint: Pick<CoreEndpoint, 'scheme'>): EndpointScheme {
  return endpoint.scheme ?? 'http'
}

export function endpointBaseUrl(endpoint: Pick<CoreEndpoint, 'scheme' | 'host' | 'port'>): string {
  const scheme = endpointScheme(endpoint)
  const host = endpoint.host.includes(':') ? `[${endpoint.host}]` : endpoint.host
  return scheme === 'https' && endpoint.port === 443 ? `https://${host}` : `${scheme}://${host}:${endpoint.port}`
}

// Devices and pairing

export const DevicePlatform = z.enum(['ios', 'android', 'web', 'other'])
export type DevicePlatform = z.infer<typeof DevicePlatform>

/** How a device last reached the core service. */
export const DeviceVia = z.enum(['direct', 'relay'])
export type DeviceVia = z.infer<typeof DeviceVia>

export const Device = z.object({
  id: z.string(),
  /** The name under which it paired. */
  label: z.string(),
  platform: DevicePlatform,
  createdAt: z.string(),
  lastSeenAt: z.string().nullable(),
  via: DeviceVia.nullish(),
})
export type Device = z.infer<typeof Device>

/** What a person scans, opens or types to pair a device. */
export const PairingOffer = z.object({
  /** The secret that a device exchanges, once, for a token of its own. */
  pairingToken: z.string(),
  /** To be typed in place of the secret. */
  code: z.string(),
  expiresAt: z.string(),
  endpoints: z.array(CoreEndpoint),
  /** The link behind the QR code. */
  url: z.string(),
  /** The computer's name. */
  coreName: z.string(),
})
export type PairingOffer = z.infer<typeof PairingOffer>

/** What a browser opens to pair: the computer serves the page itself. Null when it has no address on a network. */
export function webPairLink({ endpoints, pairingToken }: PairingOffer): string | null {
  const [endpoint] = endpoints
  if (!endpoint) return null
  const address = endpointBaseUrl(endpoint)
  return `${address}/pair?host=${encodeURIComponent(address)}#token=${pairingToken}`
}

export const PairClaim = z.object({
  pairingToken: someText,
  label: text(1, 80),
  platform: DevicePlatform.default('other'),
})
export type PairClaim = z.infer<typeof PairClaim>

export const PairClaimResult = z.object({
  deviceToken: z.string(),
  device: Device,
  core: z.object({
    name: z.string(),
    version: z.string(),
    platform: z.string(),
    /** Older core services have none. */
    coreId: z.string().optional(),
  }),
})
export type PairClaimResult = z.infer<typeof PairClaimResult>

/** The preferences that a paired phone keeps. */
export const MobilePrefs = z.object({
  schema: z.literal(1),
  updatedAt: count,
  appearance: z.enum(['system', 'light', 'dark']).optional(),
  haptics: z.boolean().optional(),
  keepAwake: z.boolean().optional(),
  defaultAgent: AgentId.optional(),
  defaultRuntimeMode: RuntimeMode.optional(),
  errorReporting: z.boolean().optional(),
  notificationsEnabled: z.boolean().optional(),
})
export type MobilePrefs = z.infer<typeof MobilePrefs>

// Push notifications

/** The push service that a token belongs to. */
export const PushTokenKind = z.enum(['apns', 'fcm'])
export type PushTokenKind = z.infer<typeof PushTokenKind>

export const APNS_TOKEN_RE = /^[0-9a-fA-F]{64}$/
export const FCM_TOKEN_RE = /^[A-Za-z0-9_-]{20,}:[A-Za-z0-9_-]{40,}$/

export function pushTokenKindOf(token: string): PushTokenKind | null {
  if (APNS_TOKEN_RE.test(token)) return 'apns'
  return FCM_TOKEN_RE.test(token) ? 'fcm' : null
}

/** The notifications that a device wants. */
export const DevicePushPrefs = z.object({
  onDone: z.boolean().default(true),
  onFailed: z.boolean().default(true),
  /** A supervised run waits for an approval or an answer. */
  onNeedsInput: z.boolean().default(true),
  /** Long jobs: routing and rendering. */
  onJobs: z.boolean().default(false),
})
export type DevicePushPrefs = z.infer<typeof DevicePushPrefs>

/** Sent by a phone at every connect, since its token can change. */
export const PushRegistration = z
  .object({
    pushToken: someText,
    /** Absent: told from the token's form. */
    tokenKind: PushTokenKind.optional(),
    platform: DevicePlatform,
    appVersion: z.string().optional(),
    prefs: DevicePushPrefs.prefault({}),
  })
  .transform((registration, context) => {
    const tokenKind = registration.tokenKind ?? pushTokenKindOf(registration.pushToken)
    if (tokenKind) return { ...registration, tokenKind }
    context.addIssue({ code: 'custom', path: ['pushToken'], message: 'pushToken must be an APNs or FCM token' })
    return z.NEVER
  })
export type PushRegistration = z.infer<typeof PushRegistration>

/** A device's registration as the core service keeps it. */
export const DevicePushState = z.object({
  registeredAt: z.string(),
  platform: DevicePlatform,
  tokenKind: PushTokenKind,
  prefs: DevicePushPrefs,
})
export type DevicePushState = z.infer<typeof DevicePushState>

export const DeviceWithPush = Device.extend({ push: DevicePushState.nullable() })
export type DeviceWithPush = z.infer<typeof DeviceWithPush>

export const PushRegistrationResult = z.object({ device: Device, push: z.object({ registeredAt: z.string() }) })
export type PushRegistrationResult = z.infer<typeof PushRegistrationResult>

export const PushKind = z.enum(['run.done', 'run.failed', 'run.needs_input', 'job.done'])
export type PushKind = z.infer<typeof PushKind>

/** What a notification tells the phone's application. */
export const PushData = z.object({
  v: z.literal(1),
  kind: PushKind,
  /** Tells two paired computers apart. */
  coreId: z.string(),
  coreName: z.string(),
  threadId: z.string().optional(),
  runId: z.string().optional(),
  jobId: z.string().optional(),
  projectId: z.string().optional(),
})
export type PushData = z.infer<typeof PushData>

/** One notification as the core service hands it to the cloud. */
export const PushMessage = z.object({
  /** The device's token. */
  to: someText,
  tokenKind: PushTokenKind,
  title: text(0, 80),
  body: text(0, 200),
  data: PushData,
  sound: z.literal('default').optional(),
  badge: z.int().optional(),
  /** Android's notification channel; "runs" when absent. */
  channelId: z.string().optional(),
  /** Seconds, at most a day. */
  ttl: z.int().min(0).max(86_400).optional(),
  priority: z.enum(['default', 'normal', 'high']).optional(),
  /** The action category on iOS. */
  categoryId: z.string().optional(),
})
export type PushMessage = z.infer<typeof PushMessage>

export const PUSH_BATCH_MAX = 20

export const PushBatch = z.object({ messages: z.array(PushMessage).min(1).max(PUSH_BATCH_MAX) })
export type PushBatch = z.infer<typeof PushBatch>

/** The cloud's answer for one message. */
export const PushTicket = z.discriminatedUnion('status', [
  z.object({ status: z.literal('ok'), id: z.string() }),
  z.object({
    status: z.literal('error'),
    message: z.string(),
    details: z.object({ error: z.string() }).optional(),
  }),
])
export type PushTicket = z.infer<typeof PushTicket>

export const PushBatchResult = z.object({
  tickets: z.array(PushTicket),
  /** Present when the delivery goes on as a job. */
  queued: z.object({ jobId: z.string(), expiresAt: z.string() }).optional(),
})
export type PushBatchResult = z.infer<typeof PushBatchResult>

export const PushJobStatus = z.enum(['queued', 'running', 'completed', 'failed', 'expired'])
export type PushJobStatus = z.infer<typeof PushJobStatus>

/** What became of one message of a batch. */
export const PushOutcome = z.object({
  /** The message's position in the batch. */
  index: count,
  provider: z.string().optional(),
  outcome: z.enum(['accepted', 'device_not_registered', 'rejected', 'expired']),
  id: z.string().optional(),
  error: z.string().optional(),
  message: z.string().optional(),
})
export type PushOutcome = z.infer<typeof PushOutcome>

export const PushJobReport = z.object({
  jobId: z.string(),
  status: PushJobStatus,
  outcomes: z.array(PushOutcome).default([]),
})
export type PushJobReport = z.infer<typeof PushJobReport>

// The state of remote access

/** The private network as the core service sees it. */
export const TailscaleState = z.object({
  ip: z.string().nullable(),
  /** Without the trailing dot. */
  dnsName: z.string().nullable(),
  /** Whether the network issues certificates, so that HTTPS can stand before the remote listener. */
  httpsEnabled: z.boolean(),
  /** The port on which HTTPS is forwarded to the remote listener. */
  serve: z.object({ port: z.int() }).nullable(),
})
export type TailscaleState = z.infer<typeof TailscaleState>

export const TailscaleServeInput = z.object({ enabled: z.boolean() })
export type TailscaleServeInput = z.infer<typeof TailscaleServeInput>

export const RelayStatus = z.object({
  connected: z.boolean(),
  /** The relay in use or wanted; empty when none is known. */
  url: z.string(),
  /** When `connected` last changed. */
  since: z.string().optional(),
  /** Why the link is down now. */
  error: z.string().optional(),
  lastError: z.string().optional(),
})
export type RelayStatus = z.infer<typeof RelayStatus>

export const RemoteStatus = z.object({
  /** Whether the remote listener runs, and where. */
  enabled: z.boolean(),
  /** Why it doesn't, though it should. */
  error: z.string().optional(),
  host: z.string().optional(),
  port: z.number().optional(),
  setting: RemoteSettings,
  /** The default first. */
  endpoints: z.array(CoreEndpoint),
  /** Null without a Tailscale program; absent from older core services. */
  tailscale: TailscaleState.nullish(),
  /** Null when switched off; absent from older core services. */
  relay: RelayStatus.nullish(),
})
export type RemoteStatus = z.infer<typeof RemoteStatus>
