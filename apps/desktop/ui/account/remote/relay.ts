import { CLOUD_DOMAIN } from '@orvenix/common/addresses'
import type { RemoteStatus } from '@orvenix/model/devices'
import type { RemoteSettings } from '@orvenix/model/settings'
import { durationLabel } from './durations.ts'

interface RelayPresentation {
  /** "unsupported": this core service knows of no relay. */
  state: 'unsupported' | 'off' | 'connecting' | 'connected'
  title: string
  detail: string
  /** A button, and what it sets. */
  action?: { label: string; next: 'auto' | 'off' } | undefined
}

type RelaySettings = Pick<RemoteSettings, 'relay' | 'relayUrl'>

/** How the relay stands, through which phones reach this computer from outside its own networks. */
export function relayPresentation(
  relay: RemoteStatus['relay'],
  setting: RelaySettings,
  now = Date.now(),
): RelayPresentation {
  const title = `Relay via ${relayHostLabel(relay ? relay.url : setting.relayUrl)}`
  const hasSwitch = setting.relay !== undefined
  const turnOff = hasSwitch ? ({ label: 'Turn off', next: 'off' } as const) : undefined
  if (relay === undefined) {
    const detail = 'There is none here. Phones reach this computer only on the tailnet or LAN.'
    return { state: 'unsupported', title, detail }
  }
  if (setting.relay === 'off') {
    const detail = 'Off. Phones reach this computer only on the tailnet or LAN.'
    return { state: 'off', title, detail, action: { label: 'Turn on', next: 'auto' } }
  }
  if (relay === null && hasSwitch) {
    const detail = `Waiting for a ${CLOUD_DOMAIN} sign-in with remote access on.`
    return { state: 'connecting', title, detail, action: turnOff }
  }
  if (relay === null) {
    const detail = `Not configured. Set a relay URL below, or update the daemon to use ${CLOUD_DOMAIN}'s by default.`
    return { state: 'off', title, detail }
  }
  if (relay.connected) {
    const detail = `Phones can reach this computer from anywhere${uptime(relay.since, now)}.`
    return { state: 'connected', title, detail, action: turnOff }
  }
  const detail = `Not connected · ${relay.error || relay.lastError || 'Connecting…'}`
  return { state: 'connecting', title, detail, action: turnOff }
}

function uptime(since: string | undefined, now: number): string {
  const time = now - Date.parse(since ?? '')
  return time >= 0 ? ` · up ${durationLabel(time)}` : '' // also without a time that can be read
}

/** Whose relay it is: the maker's own stands under one name, whichever of its servers answers. */
export function relayHostLabel(url: string | null | undefined): string {
  if (!url) return CLOUD_DOMAIN
  const [, bracketed, plain] = /^(?:wss?|https?):\/\/(?:\[([^\]]+)\]|([^/:?#[\]]+))/i.exec(url.trim()) ?? []
  const host = (bracketed ?? plain ?? url).toLowerCase()
  return host === CLOUD_DOMAIN || host.endsWith(`.${CLOUD_DOMAIN}`) ? CLOUD_DOMAIN : host
}
