import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { askBeforeClosing } from '../../kit/closing.ts'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { projectNavigationState } from '../../state/navigation-rules.ts'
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

/** What is kept: all that a person writes and hasn't sent or saved. */
const draftsOf = ({ drafts, attachments, notesDrafts }: UiState) => ({ drafts, attachments, notesDrafts })
type Drafts = ReturnType<typeof draftsOf>

/** The chat in which something was written last. */
type OpenChat = Pick<UiState, 'activeProjectId' | 'activeThreadId' | 'assistantOpen'>

function showAgain(kept: unknown): void {
  if (!record(kept)) return
  const open = kept as OpenChat
  useUiStore.setState((state) => ({
    ...(state.activeProjectId !== open.activeProjectId && projectNavigationState(state, open.activeProjectId)),
    ...open,
  }))
}

/**
 * The browser writes the page's plain storage up to a minute late: its crash would take what was typed since. So the
 * drafts are also kept here, where they are written at once. Resolves when those of the last time are back.
 */
export async function keepDrafts(): Promise<() => void> {
  const warn = (error: unknown) => console.warn(`Drafts are not safe from a crash. ${messageOf(error)}`)
  const storage = pageStorage()
  let changedAt = Number(storage?.getItem(CHANGED_KEY) ?? 0)

  const restore = async () => {
    const { changedAt: keptAt, open, ...drafts } = record(await draftsDatabase.read('all')) ?? {}
    if (typeof keptAt !== 'number' || keptAt <= changedAt) return
    changedAt = keptAt
    useUiStore.setState(drafts as Partial<Drafts>) // an earlier version kept fewer
    showAgain(open)
  }
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
  await Promise.race([restore().catch(warn), patience])

  let timer: ReturnType<typeof setTimeout> | undefined
  const write = () => {
    timer = undefined
    const state = useUiStore.getState()
    const { activeProjectId, activeThreadId, assistantOpen } = state
    const open = { activeProjectId, activeThreadId, assistantOpen }
    const told = (draftsAtRisk: boolean) => useUiStore.setState({ draftsAtRisk })
    draftsDatabase.write('all', { changedAt, ...draftsOf(state), open }).then(
      () => told(false),
      (error: unknown) => {
        warn(error)
        told(true)
      },
    )
  }
  // On a full disk the plain storage loses them as well, and says nothing.
  askBeforeClosing(() => {
    const state = useUiStore.getState()
    if (state.draftsAtRisk) write() // there may be room by now, for the next time
    return (
      state.draftsAtRisk && Object.values(draftsOf(state)).some((drafts) => Object.values(drafts).flat().length > 0)
    )
  })
  const ending = useUiStore.subscribe((state, before) => {
    const old = draftsOf(before)
    if (Object.entries(draftsOf(state)).every(([field, drafts]) => drafts === old[field as keyof Drafts])) return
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
