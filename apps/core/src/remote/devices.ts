import { randomBytes, randomUUID } from 'node:crypto'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import {
  type CoreEndpoint,
  Device,
  endpointBaseUrl,
  type PairClaim,
  type PairClaimResult,
  type PairingOffer,
} from '@orvenix/model/devices'
import * as z from 'zod'
import { isLongAgo, now, timestamp } from '../base/clock.ts'
import { logError } from '../base/log-error.ts'
import type { EventHub } from '../base/events.ts'
import { Refusal } from '../base/refusal.ts'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'
import { typedCode } from '../base/typed-code.ts'
import { VERSION } from '../base/version.ts'

/** What a token is known by: nobody can get in with what is stored. */
const StoredDevice = Device.extend({ tokenSha256: z.string() })
type StoredDevice = z.infer<typeof StoredDevice>

const OFFER_MS = 3 * 60_000
const TRIES = 5
const SEEN_EVERY_MS = 60_000
/** Without signs that look alike. */
const CODE_SIGNS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

interface Offer {
  token: string
  code: string
  expiresAt: number
  tries: number
}

/** The phones and browsers that may come in from elsewhere, and the one that is being let in. */
export class Devices {
  readonly #stored: StoredRecord<StoredDevice[]>
  readonly #events: EventHub
  readonly #coreId: () => string
  readonly #leaving = new Map<string, AbortController>()
  #offer?: Offer

  constructor({ home, events, coreId }: { home: string; events: EventHub; coreId: () => string }) {
    this.#stored = storedRecord(join(home, 'devices.json'), z.array(StoredDevice), [])
    this.#events = events
    this.#coreId = coreId
  }

  list(): Device[] {
    return this.#stored.get().map(withoutToken)
  }

  /** Lets one device in, within three minutes. An earlier offer ends. */
  offer(endpoints: CoreEndpoint[]): PairingOffer {
    this.withdrawOffer()
    const token = randomBytes(32).toString('base64url')
    const code = typedCode(CODE_SIGNS)
    const expiresAt = now() + OFFER_MS
    this.#offer = { token, code, expiresAt, tries: 0 }
    const query = new URLSearchParams(endpoints.map((endpoint): [string, string] => ['h', endpointBaseUrl(endpoint)]))
    query.set('t', token)
    return {
      pairingToken: token,
      code,
      expiresAt: new Date(expiresAt).toISOString(),
      endpoints,
      url: `orvenix://pair?${query.toString()}`,
      coreName: hostname(),
    }
  }

  /** Those who have paired stay. Windows that show the code are told that it no longer holds. */
  withdrawOffer(): void {
    if (!this.#offer) return
    const expiresAt = new Date(this.#offer.expiresAt).toISOString()
    this.#offer = undefined
    this.#events.emit({ topic: 'device.offer_ended', expiresAt })
  }

  claim({ pairingToken, label, platform }: PairClaim): PairClaimResult {
    const offer = this.#offer
    if (!offer || offer.expiresAt <= now()) throw refused('This code has expired. Show a new one on the computer.')
    const typed = pairingToken.replaceAll(/[\s-]/g, '').toUpperCase()
    // Comparing digests tells nothing of how near a guess was.
    if (sha256(pairingToken) !== sha256(offer.token) && sha256(typed) !== sha256(offer.code.replace('-', ''))) {
      offer.tries++
      if (offer.tries >= TRIES) this.withdrawOffer()
      throw refused('This code is wrong.')
    }
    this.#offer = undefined
    const deviceToken = randomBytes(32).toString('base64url')
    const device: Device = { id: randomUUID(), label, platform, createdAt: timestamp(), lastSeenAt: null }
    this.#stored.set([...this.#stored.get(), { ...device, tokenSha256: sha256(deviceToken) }])
    this.#events.emit({ topic: 'device.paired', deviceId: device.id, label })
    const core = { name: hostname(), version: VERSION, platform: process.platform, coreId: this.#coreId() }
    return { deviceToken, device, core }
  }

  /** Whose token this is. */
  find(token: string): Device | undefined {
    const wanted = sha256(token)
    const devices = this.#stored.get()
    const device = devices.find(({ tokenSha256 }) => tokenSha256 === wanted)
    if (!device) return undefined
    if (!device.lastSeenAt || isLongAgo(Date.parse(device.lastSeenAt), SEEN_EVERY_MS)) {
      try {
        this.#stored.set(devices.map((other) => (other === device ? { ...device, lastSeenAt: timestamp() } : other)))
      } catch (error) {
        logError(error) // a full disk shuts nobody out
      }
    }
    return withoutToken(device)
  }

  revoke(id: string): void {
    const devices = this.#stored.get()
    if (!devices.some((device) => device.id === id)) {
      throw new Refusal(404, 'device_not_found', 'There is no such device.')
    }
    this.#stored.set(devices.filter((device) => device.id !== id))
    this.#leaving.get(id)?.abort()
    this.#leaving.delete(id)
    this.#events.emit({ topic: 'device.revoked', deviceId: id })
  }

  /** Ends what the device still has open once it is shut out. */
  until(id: string): AbortSignal {
    let leaving = this.#leaving.get(id)
    if (!leaving) this.#leaving.set(id, (leaving = new AbortController()))
    return leaving.signal
  }
}

const withoutToken = (stored: StoredDevice): Device => Device.parse(stored)

const refused = (message: string) => new Refusal(401, 'pairing_refused', message)
