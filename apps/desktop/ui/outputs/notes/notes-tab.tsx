/*
 * Shows the notes of the active project as a text field, a rendered preview of the draft, or a
 * review of the saved file. `useNotes` owns the texts, the draft and the saving; the editor here
 * keeps only which of the three is seen and whether it asks about discarding. When the file has
 * changed under a draft, the user reviews it, takes it or keeps the draft, and the last two lead
 * back to the field. `useNotes` calls back into `focusEditor` when the cursor should return there.
 */
import { NOTES_PATH } from '@orvenix/model/project-files'
import { type KeyboardEvent, useRef, useState } from 'react'
import { useProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { Markdown } from '../../widgets/markdown.tsx'
import { LongText } from '../explorer/long-text.tsx'
import { useNotes } from './use-notes.ts'

/** As much of a draft as the assistant is told. */
const TOLD_LENGTH = 4000

/** Lines no longer than one can read, on a paper as wide as the page. */
const LINES = 'py-4 ps-4 pe-[max(1rem,100%-56rem)]'

/**
 * The keys are the values of `mode`. The names label the section, so a screen reader hears which
 * text it is in, and the tests find the review by its name.
 */
const PAPERS = {
  review: 'Saved notes review',
  preview: 'Project notes preview',
  editor: 'Project notes editor',
}

/** What everybody who works on a project should know, in one text. */
export function NotesTab() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // The key makes React build a new editor for another project, so an open preview, review or
  // question does not carry over.
  if (projectId) return <NotesEditor key={projectId} projectId={projectId} />
  return <EmptyState title="Project notes">Choose a project for its decisions and open questions.</EmptyState>
}

function NotesEditor({ projectId }: { projectId: string }) {
  const rootRef = useRef<HTMLDivElement>(null)
  const textRef = useRef<HTMLTextAreaElement>(null)
  const [previews, setPreviews] = useState(false)
  const [reviews, setReviews] = useState(false)
  /** The draft that the user is asked about. */
  const [discards, setDiscards] = useState<string | null>(null)

  // Waits for the next frame because callers may have just left the preview or review. Until React
  // has drawn that, the field is still hidden and can't take the focus.
  const focusEditor = () =>
    void requestAnimationFrame(() => {
      const focused = document.activeElement
      // Who has begun to write elsewhere during a save goes on there.
      const isFree = !focused || focused === document.body || rootRef.current?.contains(focused)
      // The project is checked again here, as the user may have left it while a save was running.
      if (isFree && isActiveProject(projectId)) textRef.current?.focus()
    })
  const draft = useNotes(projectId, focusEditor)
  const isAtRisk = useUiStore((ui) => ui.draftsAtRisk)
  const { notes, saved, text, dirty, changedOutside, saving } = draft
  const files = useProject(projectId).data?.files
  // Also false while the project is still loading, so the footer and the save button then speak of
  // notes that are yet to be saved.
  const hasFile = files?.some(({ path }) => path === NOTES_PATH) ?? false
  // The state holds the key of a draft rather than a yes or no. The key depends on the core's
  // address as well as the project, so a question about one draft does not turn into a question
  // about another.
  const asksToDiscard = discards === draft.key

  // The draft is told only while it differs from the file. One of 5000 characters is sent as its
  // first 4000 with `draftTruncated` true, so the assistant knows that it sees a part. The call
  // stands above the early return because hooks must run at every render.
  useAssistantSurface({
    projectId,
    label: 'Project notes',
    priority: 10,
    details: JSON.stringify({
      file: NOTES_PATH,
      previewMode: previews,
      unsavedChanges: dirty,
      changedOutside,
      saving,
      discardConfirmationOpen: asksToDiscard,
      ...(dirty && { unsavedDraft: text.slice(0, TOLD_LENGTH), draftTruncated: text.length > TOLD_LENGTH }),
    }),
  })

  // Someone with a draft gets the editor even when the saved notes are still loading or can't be
  // loaded; only without one is there nothing to show.
  if (!notes.data && !draft.hasDraft) {
    if (notes.isError) return <LoadError title="Could not load project notes" onRetry={() => void notes.refetch()} />
    return (
      <div className="grid h-full place-items-center">
        <Spinner aria-label="Loading project notes" />
      </div>
    )
  }

  const backToText = () => {
    setReviews(false)
    setPreviews(false)
  }
  // Closing the dialog in any way but discarding ends here, and the user goes on writing.
  const stopAsking = () => {
    setDiscards(null)
    focusEditor()
  }
  // Review wins over preview, and both can be set. Whoever opens the review from a preview has
  // `mode` 'review', and "Return to draft" clears only `reviews`, which leads back to the preview.
  const mode = reviews ? 'review' : previews ? 'preview' : 'editor'

  function onKeyDown(event: KeyboardEvent) {
    // Lower case also catches the S that Caps Lock gives. Shift and Alt are left out, so other
    // shortcuts with the same letter keep working.
    if (event.key.toLowerCase() !== 's' || !(event.ctrlKey || event.metaKey) || event.shiftKey || event.altKey) return
    // Done even when there is nothing to save, or the browser would open its own dialog for saving
    // the page. `save` itself decides whether it may run.
    event.preventDefault()
    event.stopPropagation()
    void draft.save()
  }

  return (
    <div ref={rootRef} className="zq-page flex h-full flex-col gap-3" onKeyDown={onKeyDown}>
      <PageHead title="Project notes" text="Decisions, requirements and open questions shared across this project.">
        <Button
          variant="ghost"
          size="sm"
          aria-pressed={reviews || previews}
          onClick={() => (reviews ? setReviews(false) : setPreviews(!previews))}
        >
          {reviews ? 'Return to draft' : previews ? 'Edit notes' : 'Preview'}
        </Button>
        <WorkspaceMenu label={<Icon name="more" aria-hidden />} ariaLabel="More notes tools" align="end">
          <button type="button" disabled={notes.isFetching || saving} onClick={() => void notes.refetch()}>
            Recheck saved notes
          </button>
          <button type="button" disabled={!draft.canDiscard} onClick={() => setDiscards(draft.key)}>
            Discard unsaved draft…
          </button>
          <button type="button" disabled={!hasFile} onClick={() => useUiStore.getState().openProjectFile(NOTES_PATH)}>
            Show saved file
          </button>
          <p className="zq-menu-caption">Saved as NOTES.md. Markdown formatting is optional.</p>
        </WorkspaceMenu>
        <Button variant="primary" size="sm" disabled={!draft.canSave} onClick={() => void draft.save()}>
          {saving ? 'Saving…' : !dirty && hasFile ? 'Saved' : 'Save notes'}
        </Button>
      </PageHead>

      {changedOutside && (
        <FeedbackNotice
          tone="error"
          title="Saved notes changed while you were editing. Your draft is kept."
          actions={
            <>
              <Button size="sm" onClick={() => setReviews(true)}>
                Review saved notes
              </Button>
              <Button
                size="sm"
                onClick={() => {
                  // Both papers are closed along with the choice, so the field is there when
                  // `takeSaved` asks for the focus.
                  backToText()
                  draft.takeSaved()
                }}
              >
                Use saved notes
              </Button>
              <Button
                size="sm"
                onClick={() => {
                  backToText()
                  // Nothing is written yet. The draft only takes the file's present text as its
                  // base, which ends the conflict and lets the next save replace that text.
                  draft.keepDraft()
                }}
              >
                Keep my draft
              </Button>
            </>
          }
        />
      )}
      {notes.isError && (
        <FeedbackNotice
          tone="error"
          title="Saved notes could not be refreshed."
          actions={
            <Button size="sm" onClick={() => void notes.refetch()}>
              Retry
            </Button>
          }
        />
      )}
      {draft.problem && <FeedbackNotice tone="error" title={draft.problem} />}

      <section aria-label={PAPERS[mode]} className="flex min-h-40 flex-1 flex-col">
        {/* It stays while another text is read, with the place of its cursor and what can be undone. */}
        <textarea
          ref={textRef}
          aria-label="Project notes"
          className={cn('zq-field min-h-0 flex-1 bg-panel', LINES, mode !== 'editor' && 'hidden')}
          placeholder={
            'What should everyone working on this project know?\n\nWrite decisions, requirements, open questions or bring-up notes…'
          }
          value={text}
          onChange={(event) => draft.edit(event.target.value)}
        />
        {mode !== 'editor' && (
          <div className={cn('min-h-0 flex-1 overflow-auto rounded-md border border-line bg-panel', LINES)}>
            {reviews && <p className="zq-hint pb-3">Saved file · Your draft is kept</p>}
            <Rendered
              text={reviews ? saved : text}
              empty={reviews ? 'The saved file is empty.' : 'Your notes preview will appear here.'}
            />
          </div>
        )}
      </section>
      <footer>
        {dirty ? (
          <Status state="unsaved">
            Unsaved draft ·{' '}
            {isAtRisk
              ? 'This device can’t keep it: save it before you close Tallvine'
              : 'Kept on this device until you save or discard it'}
          </Status>
        ) : (
          <Status state={hasFile ? 'saved' : 'changed'}>
            {hasFile ? 'Saved notes stay with this project' : 'Notes will be saved with this project'}
          </Status>
        )}
      </footer>

      <Dialog open={asksToDiscard} title="Discard unsaved notes?" className="w-narrow" onClose={stopAsking}>
        <p>Your saved NOTES.md file stays unchanged. The unsaved draft for this project will be removed.</p>
        <div className="zq-actions">
          <Button onClick={stopAsking}>Keep editing</Button>
          <Button
            variant="danger"
            disabled={!draft.canDiscard}
            onClick={() => {
              // The dialog belongs to one project; once another is active, its button must no
              // longer remove a draft.
              if (!isActiveProject(projectId)) return
              setDiscards(null)
              backToText()
              // Without a draft the field falls back to the saved text. The file itself is not
              // touched.
              draft.takeSaved()
            }}
          >
            Discard draft
          </Button>
        </div>
      </Dialog>
    </div>
  )
}

/** In characters. Beyond it, Markdown would hold up the page for seconds. */
const LONGEST_RENDERED = 200_000

/**
 * Picks the cheapest way to show a text. Nothing but white space counts as empty, up to and
 * including 200,000 characters it is rendered as Markdown, and anything longer is shown as plain
 * text with its line breaks kept.
 */
function Rendered({ text, empty }: { text: string; empty: string }) {
  if (!text.trim()) return <p className="text-muted">{empty}</p>
  if (text.length <= LONGEST_RENDERED) return <Markdown text={text} />
  return (
    <>
      <p className="zq-hint pb-3">These notes are long, so they are shown as they are written.</p>
      <div className="wrap-anywhere whitespace-pre-wrap select-text">
        <LongText text={text} />
      </div>
    </>
  )
}
