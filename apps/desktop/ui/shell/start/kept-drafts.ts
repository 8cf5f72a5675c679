import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { pageStorage } from '../../state/page-storage.ts'
import { type UiState, useUiStore } from '../../state/ui-store.ts'

const CHANGED_KEY = 'orvenix-drafts-changed'
const REST_MS = 200
/** A database that doesn't open must not keep the window closed. */
const PATIENCE_MS = 1000

export const draftsDatabase = createDeviceDatabase({
  name: 'orvenix-drafts',
  store: 'drafts',
  messages: { unavailable: 'No database.', busy: 'The database is busy.', interrupted: 'The browser has given up.' },
})

type Drafts = Pick<UiState, 'drafts' | 'attachments'>

/**
 * The browser writes the page's plain storage up to a minute late: its crash would take what was typed since. So the
 * drafts are also kept here, where they are written at once. Resolves when those of the last time are back.
 */
export async function keepDrafts(): Promise<() => void> {
  const warn = (error: unknown) => console.warn(`Drafts are not safe from a crash. ${messageOf(error)}`)
  const storage = pageStorage()
  let changedAt = Number(storage?.getItem(CHANGED_KEY) ?? 0)

  const restore = async () => {
    const kept = record(await draftsDatabase.read('all'))
    const { changedAt: keptAt, drafts, attachments } = kept ?? {}
    if (typeof keptAt !== 'number' || keptAt <= changedAt) return
    changedAt = keptAt
    useUiStore.setState({ drafts, attachments } as Drafts)
  }
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
  await Promise.race([restore().catch(warn), patience])

  let timer: ReturnType<typeof setTimeout> | undefined
  const write = () => {
    timer = undefined
    const { drafts, attachments } = useUiStore.getState()
    draftsDatabase.write('all', { changedAt, drafts, attachments }).catch(warn)
  }
  const ending = useUiStore.subscribe(({ drafts, attachments }, before) => {
    if (drafts === before.drafts && attachments === before.attachments) return
    changedAt = Math.max(Date.now(), changedAt + 1) // also when the clock was put back
    try {
      storage?.setItem(CHANGED_KEY, String(changedAt))
    } catch {
      // it is full: then what is kept here is the newer one
    }
    timer ??= setTimeout(write, REST_MS)
  })
  return () => {
    ending()
    clearTimeout(timer)
  }
}
