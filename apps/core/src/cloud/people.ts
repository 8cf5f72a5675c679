import { randomUUID } from 'node:crypto'
import { Principal } from '@orvenix/model/sign-in'
import * as z from 'zod'
import { type Cloud, cloudRecord } from './cloud.ts'

/** Guests have been invited to single projects; they need no way to the repository. */
const Person = Principal.extend({ isGuest: z.literal(true).optional() })
const ACCOUNTS = cloudRecord(z.array(Person))
const PATH = 'accounts.json'

/** Who belongs to a cloud that a team shares: everybody who can write to it. */
export class People {
  readonly #cloud: Cloud

  constructor(cloud: Cloud) {
    this.#cloud = cloud
  }

  async list(): Promise<Principal[]> {
    return (await this.withGuests()).filter(({ isGuest }) => !isGuest)
  }

  async withGuests(): Promise<z.infer<typeof Person>[]> {
    return (await ACCOUNTS.read(await this.#cloud.files(), PATH)) ?? []
  }

  /** Adds somebody, who is then one of them. Whoever is there already under this address stays who he is. */
  join(displayName: string, email: string): Promise<Principal> {
    return this.#add({ displayName, email }, `${displayName} joins the team`)
  }

  invite(displayName: string, email: string): Promise<Principal> {
    return this.#add({ displayName, email, isGuest: true }, `Invite ${displayName}`)
  }

  #add(person: Omit<z.infer<typeof Person>, 'subject'> & { email: string }, title: string): Promise<Principal> {
    return this.#cloud.change(title, async (draft) => {
      const all = (await ACCOUNTS.read(draft, PATH)) ?? []
      const known = all.find(({ email }) => email?.toLowerCase() === person.email.toLowerCase())
      if (known && (person.isGuest || !known.isGuest)) return known
      const { subject = `acc_${randomUUID()}` } = known ?? {}
      const account = { subject, handle: person.email.replace(/@.*/, ''), ...person }
      ACCOUNTS.write(draft, PATH, [...all.filter((one) => one !== known), account])
      return account
    })
  }
}
