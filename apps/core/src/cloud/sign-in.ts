import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { isLoopback } from '@orvenix/common/loopback'
import { sha256 } from '@orvenix/common/node/sha256'
import type { CloudStatus } from '@orvenix/model/core-answers'
import { type AuthState, Principal } from '@orvenix/model/sign-in'
import * as z from 'zod'
import { now } from '../base/clock.ts'
import type { EventHub } from '../base/events.ts'
import { storedRecord } from '../base/stored-record.ts'
import { Refusal } from '../base/refusal.ts'
import { typedCode } from '../base/typed-code.ts'

const CODE_MS = 10 * 60_000
const CODE_LETTERS = 'BCDFGHJKLMNPQRSTVWXZ'

const newKey = () => randomBytes(24).toString('base64url')

/** Who can sign in to the cloud that this core service keeps in a folder. */
export const ACCOUNTS: Principal[] = [
  { subject: 'acc_mira', handle: 'mira', displayName: 'Mira Holm', email: 'mira@example.com' },
  { subject: 'acc_jonas', handle: 'jonas', displayName: 'Jonas Weber', email: 'jonas@example.com' },
]

/** All accounts belong to it, and each has one of its own. */
export const SAMPLE_TEAM = { id: 'org_garden', name: 'Garden Lab' }

/** The state of the sign-in. In local mode somebody is always signed in; else by a code that is approved in the browser. */
export class SignIn {
  readonly #mode: AuthState['mode']
  readonly #events: EventHub
  readonly #team: { id: string; name: string }
  readonly #account
  #pending?: { code: string; expires: number }
  #error?: string
  /** Where this core service is reached; its sign-in page lies there. */
  address = 'http://127.0.0.1'
  /** Where browsers reach the pages of what is shared. */
  sharingAddress: () => string = () => this.address
  #toldAddress?: string
  /** Whether nobody else reaches them, be it that nobody may or that there is no network. */
  isSharedHereOnly = (): boolean => isLoopback(this.sharingAddress())
  /** The end of the dashboard's address, which lets one browser in as the account that is signed in here. */
  #browserKey = newKey()
  /** Who can sign in, as far as the sign-in page has asked for it. */
  accounts = ACCOUNTS

  constructor(home: string, mode: AuthState['mode'], events: EventHub, team = SAMPLE_TEAM, file = 'sign-in.json') {
    this.#mode = mode
    this.#events = events
    this.#team = team
    const Account = z.object({ account: Principal.nullable().default(null) })
    this.#account = storedRecord(join(home, 'cloud', file), Account, { account: null })
  }

  state(): AuthState {
    const mode = this.#mode
    if (mode === 'local') return { mode, status: 'signed_in' }
    this.#toldAddress = this.sharingAddress()
    const dashboardUrl = `${this.#toldAddress}/dashboard`
    const principal = this.account()
    if (principal) {
      return { mode, status: 'signed_in', principal, dashboardUrl: `${dashboardUrl}/${this.#browserKey}` }
    }
    if (this.#pending && this.#pending.expires <= now()) {
      this.#pending = undefined
      this.#error = 'The sign-in code has expired. Start again to get a new one.'
    }
    if (this.#error) return { mode, status: 'error', error: this.#error, dashboardUrl }
    if (!this.#pending) return { mode, status: 'signed_out', dashboardUrl }
    const verificationUri = `${this.address}/sign-in`
    const pending = {
      userCode: this.#pending.code,
      verificationUri,
      verificationUriComplete: `${verificationUri}?code=${this.#pending.code}`,
      expiresAt: new Date(this.#pending.expires).toISOString(),
    }
    return { mode, status: 'pending', pending, dashboardUrl }
  }

  /** The account that is signed in to the cloud; nobody in local mode. */
  account(): Principal | undefined {
    return (this.#mode === 'tallvine' && this.#account.get().account) || undefined
  }

  /** Those of the signed-in account. */
  organisations(): CloudStatus['orgs'] {
    const account = this.account()
    return account
      ? [
          { id: account.subject, name: account.displayName ?? account.subject, personal: true },
          { ...this.#team, personal: false },
        ]
      : []
  }

  /** Begins a sign-in whose code the user approves on the sign-in page. */
  begin(): AuthState {
    if (this.#mode === 'local') {
      return { ...this.state(), error: 'The core service runs in local mode, which knows no accounts.' }
    }
    return this.#change({ pending: { code: typedCode(CODE_LETTERS), expires: now() + CODE_MS } })
  }

  fail(error: string): AuthState {
    return this.#change({ error })
  }

  /** Refuses another code than the one that waits. */
  check(code: string): void {
    const state = this.state()
    if (!state.pending || state.pending.userCode !== code.trim().toUpperCase()) {
      throw new Refusal(404, 'unknown_code', 'This code is not known or has expired.')
    }
  }

  /** Signs the account in, if the code is the one that waits. */
  approve(code: string, subject: string): void {
    this.check(code)
    const account = this.accounts.find((one) => one.subject === subject)
    if (!account) throw new Refusal(404, 'unknown_account', 'This account no longer exists. Choose another one.')
    this.#change({ account })
  }

  end(): AuthState {
    return this.#change({})
  }

  /** The account for which a browser comes with this key. The next one needs another. */
  accountOfBrowser(key: string): Principal | undefined {
    if (sha256(key) !== sha256(this.#browserKey)) return undefined
    this.renewBrowserKey()
    return this.account()
  }

  /** Whoever knows the key of before doesn't get in with it any more. */
  renewBrowserKey(): void {
    this.#browserKey = newKey()
    this.#tell()
  }

  /** Tells the windows when the shared pages are reached under another address, such as in another network. */
  followAddress(): void {
    if (this.#mode === 'local') return // no address is told, so none can be outdated
    if (this.#toldAddress !== this.sharingAddress()) this.#tell()
  }

  #tell(): void {
    this.#events.emit({ topic: 'auth.state', state: this.state() })
    this.#events.emit({ topic: 'cloud.changed' })
  }

  #change(next: {
    account?: Principal | undefined
    pending?: { code: string; expires: number }
    error?: string
  }): AuthState {
    if (this.#mode !== 'local') {
      this.#pending = next.pending
      this.#error = next.error
      this.#account.set({ account: next.account ?? null })
      this.#browserKey = newKey()
    }
    const state = this.state()
    this.#events.emit({ topic: 'auth.state', state })
    return state
  }
}
