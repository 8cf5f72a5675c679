import { computerOf } from '@orvenix/common/loopback'
import { messageOf } from '@orvenix/common/message-of'
import type { ProjectPartsFile } from '@orvenix/model/offboard-parts'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { ProjectRecord } from '../../../data/accessors/project-record.ts'
import { emptyParts } from './parts-file.ts'

/** What the user has done to the hardware. It is laid over whatever the file holds when it is saved. */
export type HardwareEdit = (parts: ProjectPartsFile) => ProjectPartsFile

export interface HardwareEdits {
  /** Those that aren't saved yet, in the order in which they were made. */
  unsaved: readonly HardwareEdit[]
  /** How many of them are on their way. */
  saving: number
  /** Why the last ones couldn't be saved. */
  failure: string | null
}

const NOTHING: HardwareEdits = { unsaved: [], saving: 0, failure: null }

const stores = new Map<string, StoreApi<HardwareEdits>>()

/** They outlive the screen, and the core service as well: what couldn't be saved when it ended is saved by the next one. */
export function hardwareEdits(baseUrl: string, projectId: string): StoreApi<HardwareEdits> {
  const key = JSON.stringify([computerOf(baseUrl), projectId])
  const store = stores.get(key) ?? createStore(() => NOTHING)
  stores.set(key, store)
  return store
}

export const withEdits = (parts: ProjectPartsFile, edits: readonly HardwareEdit[]): ProjectPartsFile =>
  edits.reduce((edited, edit) => edit(edited), parts)

/** Saves all that isn't saved yet, also what failed before. Answers what the file holds then, or null after a failure. */
export async function saveHardware(
  store: StoreApi<HardwareEdits>,
  file: Pick<ProjectRecord<ProjectPartsFile>, 'change'>,
  ...edits: HardwareEdit[]
): Promise<ProjectPartsFile | null> {
  const { getState, setState } = store
  setState(({ unsaved, saving }) => ({ unsaved: [...unsaved, ...edits], saving: saving + 1 }))
  let sent: readonly HardwareEdit[] = []
  try {
    const saved = await file.change((now) => {
      sent = getState().unsaved
      return withEdits(now ?? emptyParts, sent)
    })
    setState(({ unsaved }) => ({ unsaved: unsaved.filter((edit) => !sent.includes(edit)), failure: null }))
    return saved
  } catch (error) {
    setState({ failure: messageOf(error) })
    return null
  } finally {
    setState(({ saving }) => ({ saving: saving - 1 }))
  }
}
