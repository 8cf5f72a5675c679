import { isLoopback } from '@orvenix/common/loopback'
import { type EnclosureDesign, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import { Hash } from '@orvenix/model/fields'
import * as z from 'zod'
import { isSameJson } from '../../kit/undo.ts'

/** In letters, for reading and writing alike. */
const LARGEST = 1_000_000

const RecoveryCopy = z.object(
  {
    version: z.literal(1),
    design: z.unknown(),
    /** The saved design from which the draft began. */
    baseRevision: Hash.nullable(),
    savedAt: z.number(),
  },
  { error: 'The enclosure recovery copy is not valid.' },
)

/** A design that isn't saved yet, as this browser keeps it. */
export type EnclosureRecoveryCopy = z.infer<typeof RecoveryCopy> & { design: EnclosureDesign }

/** A core service of this computer is the same on any port. */
export function enclosureRecoveryKey(baseUrl: string, projectId: string, path: string): string {
  const { origin, pathname } = new URL(baseUrl)
  const scope = isLoopback(baseUrl) ? 'local' : origin + pathname.replace(/\/$/, '')
  return `zq:enclosure-recovery:${JSON.stringify([scope, projectId, path])}`
}

/** What becomes of a copy that is found when a design is opened. */
export function enclosureRecoveryAction(
  copy: EnclosureRecoveryCopy | null,
  saved: EnclosureDesign,
  revision: string | null,
): 'none' | 'discard' | 'restore' | 'conflict' {
  if (!copy) return 'none'
  if (isSameJson(copy.design, saved)) return 'discard'
  return copy.baseRevision === revision ? 'restore' : 'conflict'
}

/** All windows share the storage, so each takes away only what it has written or read itself. */
export class EnclosureRecoveryStore {
  readonly #storage: Storage
  readonly #key: string
  #owned: string | null = null

  constructor(storage: Storage, key: string) {
    this.#storage = storage
    this.#key = key
  }

  load(): EnclosureRecoveryCopy | null {
    const text = this.#storage.getItem(this.#key)
    if (!text) return null
    if (text.length > LARGEST) throw new Error('The enclosure recovery copy is too large.')
    const { data: copy } = RecoveryCopy.safeParse(JSON.parse(text))
    if (!copy) throw new Error('The enclosure recovery copy is not valid.')
    const design = MechanicalDesignSchema.parse(copy.design)
    this.#owned = text
    return { ...copy, design }
  }

  /** Tells whether there is a copy now: incomplete designs get none. */
  store(design: EnclosureDesign, baseRevision: string | null, savedAt = Date.now()): boolean {
    const { data } = MechanicalDesignSchema.safeParse(design)
    if (!data) return false
    const text = JSON.stringify({ version: 1, design: data, baseRevision, savedAt })
    if (text.length > LARGEST) throw new Error('The enclosure recovery copy is too large.')
    this.#storage.setItem(this.#key, text)
    this.#owned = text
    return true
  }

  clear(): void {
    const owned = this.#owned
    this.#owned = null
    if (owned !== null && this.#storage.getItem(this.#key) === owned) this.#storage.removeItem(this.#key)
  }
}
