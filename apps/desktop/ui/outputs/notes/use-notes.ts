/*
 * Joins the saved notes with the user's draft, which lives in the UI store under a key for core
 * and project. A draft remembers the saved text it began from as its `base`; when the file differs
 * from that, somebody else has written, and saving waits for the user's choice. A save sends the
 * base along, fetches the file again and then keeps only what was typed meanwhile.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useEffect, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardCommentMutations, useBoardNotes } from '../../../data/accessors/comments.ts'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { notesDraftKey } from '../../state/draft-key.ts'
import { isActiveProject, useProjectExitGuard } from '../../state/navigation.ts'
import { type NotesDraft, useUiStore } from '../../state/ui-store.ts'

/** The draft after a change of the text, or null when there is nothing left to save. */
export function editedDraft(draft: NotesDraft | undefined, saved: string, typed: string): NotesDraft | null {
  // Text fields know one kind of line end. The file keeps its own.
  const content = saved.includes('\r\n') ? typed.replace(/\r?\n/g, '\r\n') : typed
  // Typing back to the saved text ends the draft. For a file with \r\n, 'One\nTwo' was turned into
  // 'One\r\nTwo' above, or an unchanged text would look changed.
  if (content === saved) return null
  const isDirty = draft !== undefined && draft.content !== saved
  // A draft that already differs keeps its old base. With base A, saved text now C and more
  // typing, a base of C would hide that somebody else wrote.
  return { base: isDirty ? draft.base : saved, content }
}

/** What is left of the draft once a text of it was saved: what was typed meanwhile. */
export const draftAfterSaving = (draft: NotesDraft | undefined, submitted: string): NotesDraft | null =>
  !draft || draft.content === submitted ? null : { base: submitted, content: draft.content }

const CHANGED_AGAIN = 'Saved notes changed again. Your draft is kept; review the latest file.'

/** The project's notes and the user's draft of them, which stays until it is saved. Others may write the same file. */
export function useNotes(projectId: string, focusEditor: () => void) {
  const { baseUrl } = useCore()
  const key = notesDraftKey(baseUrl, projectId)
  const notes = useBoardNotes(projectId)
  const { writeNotes } = useBoardCommentMutations(projectId)
  const draft = useUiStore((ui) => ui.notesDrafts[key])
  const [saving, setSaving] = useState(false)
  const [problem, setProblem] = useState<string | null>(null)

  const isLoaded = notes.data !== undefined
  const saved = notes.data?.content ?? ''
  const text = draft?.content ?? saved
  const dirty = text !== saved
  // Not judged during a save: the file may already hold the new text while the draft still has the
  // old base.
  const changedOutside = !saving && isLoaded && draft !== undefined && dirty && draft.base !== saved
  const isFresh = certain(notes) !== undefined
  const canSave = isFresh && dirty && !changedOutside && !saving

  useProjectExitGuard(projectId, saving ? 'Notes are being saved. Wait for the save to finish.' : null)

  // The file can come to match the draft without a save from here. The draft is then dropped, but
  // not during a save, which settles the draft itself.
  const caughtUp = isLoaded && !saving && draft?.content === saved
  useEffect(() => {
    if (caughtUp) setDraft(key, null)
  }, [caughtUp, key])

  /** Ends what the user had to decide. */
  function settle(next: NotesDraft | null) {
    setDraft(key, next)
    setProblem(null)
    focusEditor()
  }

  async function save() {
    if (!canSave || !isActiveProject(projectId)) return
    setSaving(true)
    setProblem(null)
    try {
      // `saved` equals the draft's base here, because `canSave` rules out a change from outside.
      // The core compares it with the file before writing.
      await writeNotes.mutateAsync({ content: text, base: saved })
      const found = await notes.refetch()
      if (found.isError) {
        setProblem('Notes were saved, but could not be rechecked. Your local draft is kept.')
      } else if ((found.data?.content ?? '') === text) {
        // The draft is read from the store again because `draft` is the one from when the save
        // began. If 'One' was sent and 'One, two' is there now, that stays with 'One' as its base.
        setDraft(key, draftAfterSaving(useUiStore.getState().notesDrafts[key], text))
        focusEditor()
      } else setProblem(CHANGED_AGAIN)
    } catch (error) {
      // 412 means that the file no longer had the base that was sent, so nothing was written.
      const isOvertaken = error instanceof CoreHttpError && error.status === 412
      setProblem(isOvertaken ? CHANGED_AGAIN : messageOf(error) || 'Could not save project notes. Your draft is kept.')
    } finally {
      // Runs after a failure too; otherwise the exit guard would hold the user in the project.
      setSaving(false)
    }
  }

  return {
    key,
    notes,
    saved,
    text,
    hasDraft: draft !== undefined,
    dirty,
    changedOutside,
    saving,
    problem,
    canSave,
    canDiscard: isFresh && dirty && !saving,
    save,
    edit(content: string) {
      setDraft(key, editedDraft(draft, saved, content))
      setProblem(null)
    },
    takeSaved: () => settle(null),
    keepDraft: () => settle({ base: saved, content: text }),
  }
}

const setDraft = (key: string, draft: NotesDraft | null) => useUiStore.getState().setNotesDraft(key, draft)
