/*
 * Builds the store actions that change unsent input: texts, attachments, board contexts, notes,
 * pin edits and assistant surfaces. They write copies of maps by key, so entries under other keys
 * are kept. For most of these maps null takes the entry out, while attachment lists are emptied in
 * place. Adopting a sketch project is the one action that moves input from one key to another, in
 * the same write that opens the project.
 */
import type { PinMap } from '@orvenix/model/pin-map'
import { DRAFT_KEY_NEW, newChatDraftKey } from '../draft-key.ts'
import { withEntry } from '../entries.ts'
import {
  type AssistantSurface,
  type DraftAttachment,
  type DraftBoardContext,
  NO_CHANGE,
  type NotesDraft,
  type Write,
} from '../ui-state.ts'

/** What the user is writing, and what goes along with a message. */
export interface DraftOperations {
  setDraft: (key: string, text: string) => void
  addAttachment: (key: string, attachment: DraftAttachment) => void
  removeAttachment: (key: string, path: string) => void
  clearAttachments: (key: string) => void
  /** Attaches a context in place of the one from the same source; null detaches all of them. */
  setDraftBoardContext: (key: string, context: DraftBoardContext | null) => void
  setNotesDraft: (key: string, draft: NotesDraft | null) => void
  setPinEdits: (key: string, edits: PinMap | null) => void
  /** Opens the project that was made for a sketch, with the message begun before there was one. */
  adoptSketchProject: (projectId: string) => void
  setAssistantSurface: (id: string, surface: AssistantSurface | null) => void
}

export function draftOperations(write: Write): DraftOperations {
  // Reads the list inside the write, so each change builds on the latest state. A key without a
  // list starts from an empty one.
  const setAttachments = (key: string, change: (attachments: DraftAttachment[]) => DraftAttachment[]) =>
    write(({ attachments }) => ({ attachments: { ...attachments, [key]: change(attachments[key] ?? []) } }))

  return {
    // Empty text removes the entry instead of storing an empty string, so cleared drafts don't
    // pile up in the map.
    setDraft: (key, text) => write((state) => ({ drafts: withEntry(state.drafts, key, text || null) })),
    addAttachment: (key, attachment) => setAttachments(key, (attachments) => [...attachments, attachment]),
    removeAttachment: (key, path) =>
      setAttachments(key, (attachments) => attachments.filter((attachment) => attachment.path !== path)),
    clearAttachments: (key) => setAttachments(key, () => []),

    setDraftBoardContext: (key, context) =>
      write(({ draftBoardContexts: contexts }) => {
        // With contexts from sources a and b, a new one from a gives b followed by the new a. For
        // null this list goes unused, as the `&&` below passes null on and the whole entry is
        // dropped.
        const others = contexts[key]?.filter((other) => other.sourceKey !== context?.sourceKey) ?? []
        return { draftBoardContexts: withEntry(contexts, key, context && [...others, context]) }
      }),
    setNotesDraft: (key, draft) => write((state) => ({ notesDrafts: withEntry(state.notesDrafts, key, draft) })),
    setPinEdits: (key, edits) => write((state) => ({ pinEdits: withEntry(state.pinEdits, key, edits) })),

    adoptSketchProject: (projectId) =>
      write(({ activeProjectId, activeThreadId, drafts, attachments }) => {
        // An open project or chat has a draft key of its own, so the sketch's input is not moved
        // over it.
        if (activeProjectId || activeThreadId) return NO_CHANGE
        // For the project amp this is `__new__:amp`, the key that the composer shows as soon as
        // amp is active without a thread. Text and attachments therefore have to move in the same
        // write as the project id. The text replaces what is under that key, while the attachments
        // are added behind those already there.
        const key = newChatDraftKey(projectId)
        return {
          activeProjectId: projectId,
          projectPickerOpen: false,
          drafts: { ...drafts, [key]: drafts[DRAFT_KEY_NEW] ?? '', [DRAFT_KEY_NEW]: '' },
          attachments: {
            ...attachments,
            [key]: [...(attachments[key] ?? []), ...(attachments[DRAFT_KEY_NEW] ?? [])],
            [DRAFT_KEY_NEW]: [],
          },
        }
      }),

    setAssistantSurface: (id, surface) =>
      write((state) => ({ assistantSurfaces: withEntry(state.assistantSurfaces, id, surface) })),
  }
}
