import { isIP } from 'node:net'
import { hostname, networkInterfaces } from 'node:os'
import { createSharedTask } from '@orvenix/common/tasks'
import { isLongAgo, now } from '../base/clock.ts'
import { isPrivateAddress } from './endpoints.ts'
import { inspectTailscale } from './tailscale.ts'

const LOOK_AGAIN_MS = 60_000

/** Tells this computer's own names, and those of computers near it, from all others. */
export class Neighbourhood {
  /** This computer's name in its private network, which may come up at any time. */
  #dnsName = ''
  #lookedAt = -Infinity
  readonly #look = createSharedTask<void>()

  /** Whether a request was meant for this computer: another website's name can be made to lead here. */
  async isOwnHost(host: string): Promise<boolean> {
    const name = nameIn(`http://${host}`)
    return name !== null && (this.#isOwn(name) || (await this.#privateName()) === name)
  }

  /**
   * Whether a page may ask from a browser. A browser that works with several computers has its page from one of them;
   * what lies on the web has no business here.
   */
  async isNearPage(origin: string): Promise<boolean> {
    const name = nameIn(origin)
    if (name === null) return false
    if (this.#isOwn(name) || (isIP(name) ? isPrivateAddress(name) : !name.includes('.') || name.endsWith('.local'))) {
      return true
    }
    const network = (await this.#privateName()).replace(/^[^.]*/, '')
    return network !== '' && name.endsWith(network)
  }

  #isOwn(name: string): boolean {
    const own = hostname().toLowerCase()
    const addresses = Object.values(networkInterfaces()).flatMap((found) => found?.map(({ address }) => address) ?? [])
    return ['localhost', own, `${own}.local`, this.#dnsName.split('.')[0], ...addresses].includes(name)
  }

  async #privateName(): Promise<string> {
    if (isLongAgo(this.#lookedAt, LOOK_AGAIN_MS)) {
      // A page asks for many things at once: all of them wait for the same look.
      await this.#look(async () => {
        this.#dnsName = (await inspectTailscale(undefined))?.dnsName?.toLowerCase() ?? ''
        this.#lookedAt = now()
      })
    }
    return this.#dnsName
  }
}

/** The host of an address, in lower case and without a port; null when there is none. */
function nameIn(address: string): string | null {
  return URL.canParse(address) ? new URL(address).hostname.replace(/^\[|\]$/g, '').toLowerCase() || null : null
}
