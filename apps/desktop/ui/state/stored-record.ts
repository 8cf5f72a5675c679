import { record } from '@orvenix/common/record'
import { parsePersistedThemeId, UI_THEME_STORAGE_KEY } from '@orvenix/common/themes'
import { DRAFT_KEY_NEW, newChatDraftKey } from './draft-key.ts'
import { workspaceAreaForView } from './view-facts.ts'
import { withEntry } from './entries.ts'
import { isBoardTab } from './view-facts.ts'
import { normalizeSidebarListTab } from './tables.ts'
import { INITIAL_PERSISTED_FIELDS, type PersistedUiFields } from './ui-state.ts'

export type TextStorage = Pick<Storage, 'getItem' | 'setItem'>

/** Raise it when stored fields change their meaning, and bring older records up to date in `migrate`. */
const VERSION = 7
const FIELDS = Object.keys(INITIAL_PERSISTED_FIELDS) as (keyof PersistedUiFields)[]

/** The fields that the storage holds. What it lacks, or can't be read, keeps its initial value. */
export function readRecord(storage: Pick<TextStorage, 'getItem'>): Partial<PersistedUiFields> {
  try {
    const text = storage.getItem(UI_THEME_STORAGE_KEY)
    const stored = text ? record(JSON.parse(text)) : null
    // The page's first paint has read the theme by the same rule.
    const themeId = parsePersistedThemeId(text)
    const state = record(stored?.['state'])
    const version = stored?.['version']
    if (!state || typeof version !== 'number') return { themeId }

    const fields = version === VERSION ? state : migrate(state, version)
    const known = FIELDS.filter((field) => fields[field] !== undefined).map((field) => [field, fields[field]])
    return { ...Object.fromEntries(known), themeId }
  } catch {
    return {}
  }
}

/** In characters. Up to here a record is written at every key without holding up the next one. */
const QUICK_RECORD = 300_000
const REST_MS = 300
/** In characters. Longer drafts are given up when the storage is too small for everything. */
const LONG_DRAFT = 100_000

/** What people write. Each window of a browser changes entries of it, and leaves those of the others as they are. */
const WRITTEN = ['drafts', 'draftBoardContexts', 'attachments', 'notesDrafts'] as const
type Written = Pick<PersistedUiFields, (typeof WRITTEN)[number]>

/** The stored entries with what has changed between two states of this window. */
function withChangedEntries(stored: Partial<Written>, before: Written, after: Written): Written {
  const fields = WRITTEN.map((field) => {
    const [entries = {}, old, now]: (Record<string, unknown> | undefined)[] = [
      stored[field],
      before[field],
      after[field],
    ]
    const keys = old === now ? [] : Object.keys({ ...old, ...now }).filter((key) => old?.[key] !== now?.[key])
    return [field, keys.reduce((map, key) => withEntry(map, key, now?.[key] ?? null), entries)]
  })
  return Object.fromEntries(fields) as Written
}

/**
 * Writes the record after each change of the state; `loaded` is the first one. Texts of fields that haven't changed are kept,
 * since this runs at every key that the user types.
 */
export function recordWriter(storage: TextStorage, loaded: PersistedUiFields): (fields: PersistedUiFields) => void {
  const members = new Map<string, { value: unknown; text: string }>()
  const memberText = (field: string, value: unknown) => {
    const kept = members.get(field)
    if (kept && kept.value === value) return kept.text
    const text = `${JSON.stringify(field)}:${JSON.stringify(value)}`
    members.set(field, { value, text })
    return text
  }
  const recordText = (fields: PersistedUiFields) => {
    const state = FIELDS.map((field) => memberText(field, fields[field])).join(',')
    return `{"state":{${state}},"version":${VERSION}}`
  }
  let length = 0
  /** Of what this window has written, all that is stored. */
  let saved: Written = loaded
  /** The record of this window's last write: another one is that of another window. */
  let last: { text: string; written: Written } | null = null
  /** Tells whether the storage took it. A full or blocked one must not stop the user's work. */
  const store = (text: string, written: Written, own: Written) => {
    try {
      storage.setItem(UI_THEME_STORAGE_KEY, text)
    } catch {
      return false
    }
    saved = own
    last = { text, written }
    return true
  }
  const write = (fields: PersistedUiFields) => {
    const stored = last && isStored(storage, last.text) ? last.written : readRecord(storage)
    const written = withChangedEntries(stored, saved, fields)
    const text = recordText({ ...fields, ...written })
    length = text.length
    if (store(text, written, fields)) return
    const rest = withoutLong(written)
    store(recordText({ ...fields, ...rest }), rest, withoutLong(fields))
  }

  let waiting: PersistedUiFields | null = null
  const writeWaiting = () => {
    if (waiting) write(waiting)
    waiting = null
  }
  return (fields) => {
    if (length <= QUICK_RECORD) return write(fields)
    if (!waiting) {
      setTimeout(writeWaiting, REST_MS)
      globalThis.addEventListener?.('pagehide', writeWaiting, { once: true })
    }
    waiting = fields
  }
}

function isStored(storage: TextStorage, text: string): boolean {
  try {
    return storage.getItem(UI_THEME_STORAGE_KEY) === text
  } catch {
    return false
  }
}

function withoutLong(written: Written): Written {
  const short = <Draft>(drafts: Record<string, Draft>) =>
    Object.fromEntries(Object.entries(drafts).filter(([, draft]) => JSON.stringify(draft).length < LONG_DRAFT))
  return { ...written, drafts: short(written.drafts), notesDrafts: short(written.notesDrafts) }
}

function migrate(stored: Record<string, unknown>, version: number): Record<string, unknown> {
  const { activeProjectId, boardTab, sidebarListTab, drafts = {}, attachments = {} } = stored
  return {
    ...stored,
    ...(version < VERSION && {
      canvasMode: true,
      assistantOpen: false,
      workspaceArea: workspaceAreaForView(typeof boardTab === 'string' ? boardTab : 'pcb'),
      workspaceByProject: {},
    }),
    ...(typeof activeProjectId === 'string' && {
      drafts: migrateProjectDraftSlot(drafts, activeProjectId),
      attachments: migrateProjectDraftSlot(attachments, activeProjectId),
    }),
    boardTab: isBoardTab(boardTab) ? boardTab : 'schematic',
    sidebarListTab: normalizeSidebarListTab(sidebarListTab),
  }
}

/** New chats once shared one draft: it belongs to the project that was open. */
function migrateProjectDraftSlot(slots: unknown, projectId: string): unknown {
  const drafts = record(slots)
  const key = newChatDraftKey(projectId)
  if (!drafts || !Object.hasOwn(drafts, DRAFT_KEY_NEW) || Object.hasOwn(drafts, key)) return slots
  const { [DRAFT_KEY_NEW]: shared, ...others } = drafts
  return { ...others, [key]: shared }
}
