import { base64ToBytes } from '@orvenix/common/base64'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { type CopyStatus, createUnsavedCopies } from '../../kit/unsaved-copies.ts'
import { pageStorage } from '../../state/page-storage.ts'

/** What the user reads when a crash would take their edits. */
export const RECOVERY_FAILED = 'Recovery unavailable — save or download your session'

export const RECOVERY_TEXTS: Record<CopyStatus, string> = {
  waiting: 'Saving recovery copy…',
  kept: 'Recovery copy saved on this device',
  failed: RECOVERY_FAILED,
  ended: 'No unsaved changes',
  stuck: 'Device recovery unavailable',
}

/** Unsaved drafts as this device keeps them: the texts that would be saved in their projects. */
export const draftCopies = createUnsavedCopies({
  storage: createDeviceDatabase({
    name: 'placement-lab-autosave',
    store: 'sessions',
    messages: {
      unavailable: 'Browser autosave is unavailable.',
      busy: 'Browser autosave is in use elsewhere.',
      interrupted: 'Browser autosave transaction aborted.',
    },
  }),
  older: (value) => ({ begunBeside: [null], keptAt: value instanceof File ? value.lastModified : 0, value }),
  plainStorage: pageStorage,
})

const GZIP = '{"storageFormat":"placement-lab/gzip-v1"'

/** The text of a copy. Earlier versions have also kept it as it is, or compressed. */
export async function copiedText(value: unknown): Promise<string> {
  if (value instanceof Blob) return value.text()
  if (typeof value !== 'string') throw new Error('Invalid browser autosave.')
  if (!value.startsWith(GZIP)) return value
  const { data } = JSON.parse(value) as { data: string }
  const text = new Blob([base64ToBytes(data)]).stream().pipeThrough(new DecompressionStream('gzip'))
  return new Response(text).text()
}
