import { randomUUID } from 'node:crypto'
import { Principal } from '@orvenix/model/sign-in'
import * as z from 'zod'
import { type Cloud, cloudRecord } from './cloud.ts'

const ACCOUNTS = cloudRecord(z.array(Principal))
const PATH = 'accounts.json'

/** Who belongs to a cloud that a team shares: everybody who can write to it. */
export class People {
  readonly #cloud: Cloud

  constructor(cloud: Cloud) {
    this.#cloud = cloud
  }

  async list(): Promise<Principal[]> {
    return (await ACCOUNTS.read(await this.#cloud.files(), PATH)) ?? []
  }

  /** Adds somebody, who is then one of them. Whoever is there already under this address stays who he is. */
  join(displayName: string, email: string): Promise<Principal> {
    return this.#cloud.change(`${displayName} joins the team`, async (draft) => {
      const all = (await ACCOUNTS.read(draft, PATH)) ?? []
      const known = all.find((account) => account.email?.toLowerCase() === email.toLowerCase())
      if (known) return known
      const account = { subject: `acc_${randomUUID()}`, handle: email.replace(/@.*/, ''), displayName, email }
      ACCOUNTS.write(draft, PATH, [...all, account])
      return account
    })
  }
}
