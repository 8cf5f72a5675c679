import { record } from '@orvenix/common/record'

/** A computer that this browser was paired with. */
export interface SavedHost {
  /** The address of its core service, which tells it from the others. */
  host: string
  /** Whoever has it gets in. */
  deviceToken: string
  coreName: string
  coreId: string | null
  /** What that computer calls this browser. */
  deviceId: string
  pairedAt: string
}

export interface SavedHosts {
  v: 1
  /** The host that is connected to. */
  active: string | null
  /** The last one paired first. */
  hosts: SavedHost[]
}

export const SAVED_HOSTS_KEY = 'orvenix.web-hosts'

/** Entries that can't be used are left out; whatever else is wrong reads as an empty list. */
export function readSavedHosts(storage: Pick<Storage, 'getItem'>): SavedHosts {
  let stored: Record<string, unknown> | null | undefined
  try {
    stored = record(JSON.parse(storage.getItem(SAVED_HOSTS_KEY) ?? 'null'))
  } catch {
    stored = null // damaged, or a storage that may not be read
  }
  const hosts = Array.isArray(stored?.['hosts']) ? stored['hosts'].flatMap(readHost) : []
  const active = hosts.find(({ host }) => host === stored?.['active'])?.host ?? null
  return { v: 1, active, hosts }
}

function readHost(value: unknown): SavedHost[] {
  const { host, deviceToken, coreName, coreId, deviceId, pairedAt } = record(value) ?? {}
  if (typeof host !== 'string' || typeof deviceToken !== 'string' || typeof coreName !== 'string') return []
  return [
    {
      host,
      deviceToken,
      coreName,
      coreId: typeof coreId === 'string' ? coreId : null,
      deviceId: typeof deviceId === 'string' ? deviceId : '',
      pairedAt: typeof pairedAt === 'string' ? pairedAt : '',
    },
  ]
}

export const writeSavedHosts = (storage: Pick<Storage, 'setItem'>, saved: SavedHosts): void =>
  storage.setItem(SAVED_HOSTS_KEY, JSON.stringify(saved))

const others = ({ hosts }: SavedHosts, gone: string) => hosts.filter(({ host }) => host !== gone)

/** Puts the computer first and connects to it. Whoever pairs again gets a new token. */
export const withHost = (saved: SavedHosts, added: SavedHost): SavedHosts => ({
  v: 1,
  active: added.host,
  hosts: [added, ...others(saved, added.host)],
})

export function withoutHost(saved: SavedHosts, gone: string): SavedHosts {
  const hosts = others(saved, gone)
  return { v: 1, active: saved.active === gone ? (hosts[0]?.host ?? null) : saved.active, hosts }
}

export const withActive = (saved: SavedHosts, active: string | null): SavedHosts =>
  active === null || saved.hosts.some(({ host }) => host === active) ? { ...saved, active } : saved

export const activeHost = ({ active, hosts }: SavedHosts): SavedHost | undefined =>
  hosts.find(({ host }) => host === active)
