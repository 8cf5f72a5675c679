import { PairingRefusedError } from '../../../data/connection/pairing.ts'
import { messageOf } from '@orvenix/common/message-of'

const MESSAGES = {
  'missing-host': "This pairing link names no computer. Copy it again from the desktop's pairing dialog.",
  'invalid-host':
    "The computer's address in this link is not a URL. It should look like https://my-computer.my-tailnet.ts.net.",
  'insecure-host':
    'This page is served over HTTPS, so the browser will not let it talk to a plain-HTTP computer. Give the computer an HTTPS address (a Tailscale HTTPS endpoint) and pair again, or pair from the phone app instead.',
  'missing-token':
    'This pairing link carries no code. It expires three minutes after the desktop shows it; open a fresh one.',
}

type PairLink =
  | { ok: true; host: string; token: string }
  | { ok: false; reason: keyof typeof MESSAGES; message: string }

export const isPairPath = (path: string): boolean => path.replace(/\/+$/, '') === '/pair'

/** What a pair link says. Its code stands behind the "#", which no web server gets to see. */
export function parsePairLink({ search, hash, pageProtocol }: Record<'search' | 'hash' | 'pageProtocol', string>) {
  const named = new URLSearchParams(search).get('host')
  if (!named) return failure('missing-host')
  const host = normalizeHost(named)
  if (!host) return failure('invalid-host')
  if (pageProtocol === 'https:' && host.startsWith('http:')) return failure('insecure-host')
  const token = new URLSearchParams(hash.replace(/^#/, '')).get('token')?.trim()
  return token ? ({ ok: true, host, token } satisfies PairLink) : failure('missing-token')
}

const failure = (reason: keyof typeof MESSAGES) => ({ ok: false, reason, message: MESSAGES[reason] }) satisfies PairLink

/** The origin of a web address; null for all others, and for one with a user's name in it. */
export function normalizeHost(raw: string): string | null {
  const url = URL.parse(raw.trim())
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password) return null
  return url.origin
}

/** Most browsers name others, too: the first match counts. */
const BROWSERS = { 'Edg/': 'Edge', 'OPR/': 'Opera', 'Firefox/': 'Firefox', 'Chrome/': 'Chrome', 'Safari/': 'Safari' }
const SYSTEMS = {
  iPhone: 'iPhone',
  iPad: 'iPad',
  Android: 'Android',
  'Mac OS X': 'macOS',
  Windows: 'Windows',
  Linux: 'Linux',
}

/** What the computer calls this browser in its list. */
export function browserLabel(userAgent: string): string {
  const first = (names: Record<string, string>) => Object.entries(names).find(([sign]) => userAgent.includes(sign))?.[1]
  const system = first(SYSTEMS)
  return `${first(BROWSERS) ?? 'Browser'}${system ? ` on ${system}` : ''}`
}

export function describeClaimFailure(error: unknown, host: string): string {
  if (error instanceof PairingRefusedError) {
    return error.status === 401
      ? 'The computer did not accept this code — it has expired, was already used, or too many attempts were made. Show a new one.'
      : `The computer refused: ${error.message}`
  }
  return `Could not reach ${host} from this page (${messageOf(error)}). Check that the computer is awake and this device is on the same tailnet, that its remote listener allows this site's origin, and that the browser trusts its certificate (open the address in a new tab).`
}
