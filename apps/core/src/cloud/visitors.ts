import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { sha256 } from '@orvenix/common/node/sha256'
import { Hash, uuid } from '@orvenix/model/fields'
import * as z from 'zod'
import { now } from '../base/clock.ts'
import { storedRecord, type StoredRecord } from '../base/stored-record.ts'

/** Whose eyes a browser has. */
const Visitor = z.object({
  subject: z.string(),
  /** The only project that it may look at. Absent for a browser of the account's own. */
  projectId: uuid.optional(),
})
export type Visitor = z.infer<typeof Visitor>

/** What a secret is known by: nobody can get in with what is stored. */
const Admitted = Visitor.extend({ secretSha256: Hash, until: z.number() })
type Admitted = z.infer<typeof Admitted>
const Stored = z.object({ invitations: z.array(Admitted), browsers: z.array(Admitted) })

const DAY_MS = 24 * 60 * 60_000
export const INVITATION_DAYS = 7
export const BROWSER_DAYS = 180

/** The browsers that may see the pages of invited people, and the links that let one more in. */
export class Visitors {
  readonly #stored: StoredRecord<z.infer<typeof Stored>>

  constructor(home: string) {
    this.#stored = storedRecord(join(home, 'cloud/visitors.json'), Stored, { invitations: [], browsers: [] })
  }

  /** The secret part of a link that lets one browser in, once. */
  invite(visitor: Visitor): string {
    return this.#add('invitations', visitor, INVITATION_DAYS)
  }

  invited(secret: string): Visitor | undefined {
    return this.#find('invitations', secret)
  }

  /** Uses up the invitation, and gives what the browser shows from now on. */
  accept(secret: string): string | undefined {
    const invitation = this.#find('invitations', secret)
    if (!invitation) return undefined
    this.#keep('invitations', (one) => one !== invitation)
    return this.admit(invitation)
  }

  admit({ subject, projectId }: Visitor): string {
    return this.#add('browsers', { subject, projectId }, BROWSER_DAYS)
  }

  find(secret: string): Visitor | undefined {
    return this.#find('browsers', secret)
  }

  /** Forgets the browsers of whoever was signed in here, and lets none in that was about to come. Guests stay. */
  forgetOwn(): void {
    const isGuest = ({ projectId }: Admitted) => projectId !== undefined
    this.#keep('browsers', isGuest)
    this.#keep('invitations', isGuest)
  }

  #add(kind: keyof z.infer<typeof Stored>, visitor: Visitor, days: number): string {
    const secret = randomBytes(24).toString('base64url')
    const admitted = { ...visitor, secretSha256: sha256(secret), until: now() + days * DAY_MS }
    const stored = this.#stored.get()
    const valid = stored[kind].filter(({ until }) => until > now())
    this.#stored.set({ ...stored, [kind]: [...valid, admitted] })
    return secret
  }

  #find(kind: keyof z.infer<typeof Stored>, secret: string): Admitted | undefined {
    const wanted = sha256(secret)
    return this.#stored.get()[kind].find(({ secretSha256, until }) => secretSha256 === wanted && until > now())
  }

  #keep(kind: keyof z.infer<typeof Stored>, isKept: (one: Admitted) => boolean): void {
    const stored = this.#stored.get()
    const kept = stored[kind].filter(isKept)
    if (kept.length < stored[kind].length) this.#stored.set({ ...stored, [kind]: kept })
  }
}
