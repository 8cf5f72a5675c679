import { isLoopback } from '@orvenix/common/loopback'
import { type EnclosureDesign, MechanicalDesignSchema } from '@orvenix/model/enclosure'
import { Hash } from '@orvenix/model/fields'
import * as z from 'zod'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { isSameJson } from '../../kit/undo.ts'
import { createUnsavedCopies, type FoundCopy } from '../../kit/unsaved-copies.ts'
import { pageStorage } from '../../state/page-storage.ts'

/** A design that isn't saved yet, as this device keeps it. */
export interface EnclosureRecoveryCopy {
  design: EnclosureDesign
  /** The saved design from which the draft began. */
  baseRevision: string | null
  /** In milliseconds. */
  savedAt: number
}

const OlderCopy = z.object({ design: z.unknown(), baseRevision: Hash.nullable(), savedAt: z.number() })

export const designCopies = createUnsavedCopies({
  storage: createDeviceDatabase({
    name: 'orvenix-enclosure',
    store: 'drafts',
    messages: {
      unavailable: 'This device keeps no drafts.',
      busy: 'Drafts on this device are in use elsewhere.',
      interrupted: 'The draft could not be kept.',
    },
  }),
  older(text) {
    const { design, baseRevision, savedAt } = OlderCopy.parse(JSON.parse(String(text)))
    return { begunBeside: [baseRevision], keptAt: savedAt, value: design }
  },
  plainStorage: pageStorage,
})

/** A core service of this computer is the same on any port. */
export function enclosureRecoveryKey(baseUrl: string, projectId: string, path: string): string {
  const { origin, pathname } = new URL(baseUrl)
  const scope = isLoopback(baseUrl) ? 'local' : origin + pathname.replace(/\/$/, '')
  return `zq:enclosure-recovery:${JSON.stringify([scope, projectId, path])}`
}

export const recoveryCopy = ({ value, begunBeside, keptAt }: FoundCopy): EnclosureRecoveryCopy => ({
  design: MechanicalDesignSchema.parse(value),
  baseRevision: begunBeside[0] ?? null,
  savedAt: keptAt,
})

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
