import { record } from '@orvenix/common/record'
import { type DevicePlatform, PairClaimResult } from '@orvenix/model/devices'

/** The other computer answered, but doesn't take this code: with status 401 it has expired or is used up. */
export class PairingRefusedError extends Error {
  override readonly name = 'PairingRefusedError'
  readonly status: number

  constructor(message: string, status: number) {
    super(message)
    this.status = status
  }
}

export interface PairingOptions {
  /** What this device is called in the other computer's list. */
  label: string
  platform: DevicePlatform
  fetch?: typeof fetch
  timeoutMs?: number
}

/** Asks another computer's core service for a token of its own. Gives up soon when nobody answers at that address. */
export async function claimPairing(
  baseUrl: string,
  pairingToken: string,
  { label, platform, fetch: send = fetch, timeoutMs = 5000 }: PairingOptions,
): Promise<PairClaimResult> {
  const limit = withTimeout(timeoutMs)
  try {
    const response = await send(`${baseUrl.replace(/\/$/, '')}/v1/devices/pair/claim`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ pairingToken, label, platform }),
      signal: limit.signal,
    })
    if (response.ok) return PairClaimResult.parse(await response.json())
    const body = record(await response.json().catch(() => null))
    const error = record(body?.error)?.message ?? body?.error
    const message = typeof error === 'string' ? error : `pairing failed (${response.status})`
    throw new PairingRefusedError(message, response.status)
  } finally {
    limit.done()
  }
}

/** A signal that aborts when the time is over; `done` ends the waiting. */
export function withTimeout(milliseconds: number): { signal: AbortSignal; done: () => void } {
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), milliseconds)
  return { signal: controller.signal, done: () => clearTimeout(timer) }
}
