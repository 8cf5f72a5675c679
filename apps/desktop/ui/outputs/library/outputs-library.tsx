/*
 * Shows the saved outputs of a project and leads every action on them to the right dialog or hook.
 * `useLibrary` holds the files, filters, selection and freshness; this component adds which file
 * is previewed, what is being trashed and whether the render dialog is open. Cards pass their
 * actions up through one `actions` object, and the results flow back as a new selection, an error
 * text or a refetch. Load failures and waiting are settled before the page itself is drawn.
 */
import { type KeyboardEvent, useDeferredValue, useMemo, useRef, useState } from 'react'
import { useRefreshOutputs } from '../../../data/accessors/project-blobs.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { hasNoBoardRoute } from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { OutputPreviewDialog } from '../embed/output-preview-dialog.tsx'
import { isViewableModel } from '../explorer/project-files.ts'
import type { SavedOutput } from '../saved/saved-outputs.ts'
import { BoardImageOutput } from './board-image-output.tsx'
import { useSteadyActions } from './card-actions.ts'
import { LibraryFilters } from './library-filters.tsx'
import { LibraryHead } from './library-head.tsx'
import { OutputCards } from './output-cards.tsx'
import { OutputFiles } from './output-files.tsx'
import { OutputTrashDialog } from './output-trash-dialog.tsx'
import { SelectionBar } from './selection-bar.tsx'
import { useDownload } from './use-download.ts'
import { useLibrary } from './use-library.ts'

/**
 * Decides both which of the two lists a card goes to and, with viewable models, what opens in the
 * preview.
 */
const isPicture = ({ kind }: SavedOutput) => kind === 'images' || kind === 'videos'

/** Whether it opens large in a dialog. */
const isPreviewed = (file: SavedOutput): file is SavedOutput & { kind: 'images' | 'videos' | 'models' } =>
  isPicture(file) || (file.kind === 'models' && isViewableModel(file.path))

/** Everything that was made of a project, with a word on whether it still fits its boards. */
export function OutputsLibrary({ projectId }: { projectId: string }) {
  const library = useLibrary(projectId)
  const { project, filter, cards, selected, selectedFiles, error, setError } = library
  // Downloads report through the same `setError` as refreshing, so the page has a single notice
  // for both.
  const { busy: downloading, download } = useDownload(projectId, setError)
  // Holds a path, not the file, so the preview is looked up afresh in the current outputs at each
  // render.
  const [previewPath, setPreviewPath] = useState<string | null>(null)
  const [renders, setRenders] = useState(false)
  /** The files to move to the trash, "restore" for those that lie there. */
  const [trashing, setTrashing] = useState<string[] | 'restore' | null>(null)
  // Limits the search for a card's checkbox to this page when the selection is cleared.
  const rootRef = useRef<HTMLDivElement>(null)
  const refresh = useRefresh(projectId, setError)
  // At first without them: hundreds of outputs would hold up the page for as long as they take to draw.
  const drawsLists = useDeferredValue(true, false)

  // If the file is gone from the outputs, or is of a kind that has no preview, `preview` is null
  // and the dialog closes by itself.
  const previewed = library.outputs.find(({ path }) => path === previewPath)
  const preview = previewed && isPreviewed(previewed) ? previewed : null
  const status = preview && library.freshness.get(preview.path)
  // With a preview open the label and the priority change from those of the library to those of
  // the file. At most 20 selected paths are passed on, which keeps the details short for large
  // selections.
  useAssistantSurface({
    projectId,
    label: preview ? `Output preview · ${basename(preview.path)}` : 'Outputs / Library',
    priority: preview ? 40 : 5,
    details: JSON.stringify({
      view: 'Saved output library',
      preview: preview && {
        path: preview.path,
        sourceId: preview.sourceId,
        sourceName: preview.sourceName,
        status: status?.label,
      },
      selected: [...selected].slice(0, 20),
      sourceFilter: filter.scope,
      kindFilter: filter.kind,
      needsReviewOnly: filter.reviewOnly,
    }),
  })

  // Each card goes to exactly one list, by the kind of its primary file, and keeps its order
  // there.
  const [pictures, others] = useMemo(
    () => [cards.filter(({ card }) => isPicture(card.primary)), cards.filter(({ card }) => !isPicture(card.primary))],
    [cards],
  )
  const showInFiles = ({ path }: SavedOutput) => useUiStore.getState().openProjectFile(path)
  const actions = useSteadyActions({
    toggle: ({ card, isSelected }) => {
      // A card stands for all its files, so they are selected and deselected together. With a, b
      // and c selected, toggling off a card of b and c leaves a.
      const paths = card.files.map((file) => file.path)
      library.select(isSelected ? [...selected].filter((path) => !paths.includes(path)) : [...selected, ...paths])
      // An earlier failure no longer concerns the new selection.
      setError(null)
    },
    open: ({ card, file }) => {
      // The order matters: a manufacturing card with several files opens as layers whichever file
      // was hit, then comes the preview, and what has neither is shown among the project's files.
      if (file.kind === 'manufacturing' && card.files.length > 1) library.showLayers()
      else if (isPreviewed(file)) setPreviewPath(file.path)
      else showInFiles(file)
    },
    chooseFormat: library.chooseFormat,
    showInFiles,
    download: (file) => void download([file]),
    downloading,
    // Takes only this file, whatever is selected; the trash dialog still asks before it moves.
    moveToTrash: (file) => setTrashing([file.path]),
    removalReason: library.removalReason,
  })

  const { boards } = library
  // The outputs of a product lie with its boards.
  const mayHaveMore = library.outputs.length === 0 && !boards.data && !hasNoBoardRoute(boards.error, project.data)
  // A failure to read the project always counts, one of the boards only while they could change
  // the answer. The first unreadable query is the one that the retry button fetches again.
  const unread = [project, ...(mayHaveMore ? [boards] : [])].find(isUnreadable)
  if (unread) return <LoadError title="Could not load outputs" onRetry={() => void unread.refetch()} />
  // These returns stand below all hooks of the component, because React needs the same hooks in
  // the same order at each render.
  if (!project.data || mayHaveMore) return <EmptyState icon={<Spinner />} />

  const clearSelection = () => {
    // Finds the card that holds the first selected file. Its key is escaped since it goes into a
    // CSS selector, where quotes or backslashes would break the match.
    const first = cards.find(({ card }) => card.files.some(({ path }) => path === selectedFiles[0]?.path))
    const key = first && CSS.escape(first.card.key)
    // Focus moves before the selection is emptied. The bar's buttons vanish with the selection,
    // and keyboard users would lose their place if one of them still had the focus.
    rootRef.current?.querySelector<HTMLElement>(`[data-select="${key}"]`)?.focus()
    library.select([])
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape is left alone if something inside has already handled it, if nothing is selected, or
    // if the preview or the trash dialog is open. React passes key events up from child dialogs
    // too, so without this check closing one could also clear the selection.
    if (event.key !== 'Escape' || event.defaultPrevented || selected.size === 0 || preview || trashing) return
    event.preventDefault()
    // Once used here, the key must not act on anything further out as well.
    event.stopPropagation()
    clearSelection()
  }

  return (
    <div ref={rootRef} className="zq-page h-full" data-testid="outputs-library" onKeyDown={onKeyDown}>
      <LibraryHead
        projectId={projectId}
        library={library}
        refresh={refresh}
        onRender={() => setRenders(true)}
        onTrash={() => setTrashing('restore')}
      />
      <LibraryFilters library={library} />
      <div className="mt-3 grid gap-3 empty:hidden">
        {library.trash.isError && (
          <FeedbackNotice
            tone="warning"
            title="Output removal check unavailable"
            actions={
              <Button size="sm" onClick={() => void library.trash.refetch()}>
                Retry removal check
              </Button>
            }
          >
            Preview and download remain available.
          </FeedbackNotice>
        )}
        {error && (
          <FeedbackNotice tone="error" title="Output action did not finish">
            {error}
          </FeedbackNotice>
        )}
      </div>
      {cards.length === 0 ? (
        <NoOutputs isFiltered={library.outputs.length > 0} />
      ) : (
        <>
          <SelectionBar
            library={library}
            downloading={downloading}
            onDownload={() => void download(selectedFiles)}
            onTrash={() => setTrashing(selectedFiles.map(({ path }) => path))}
            onClear={clearSelection}
          />
          {drawsLists && pictures.length > 0 && (
            <OutputCards projectId={projectId} cards={pictures} actions={actions} />
          )}
          {drawsLists && others.length > 0 && <OutputFiles cards={others} actions={actions} />}
        </>
      )}
      {trashing && (
        <OutputTrashDialog
          key={String(trashing)}
          projectId={projectId}
          paths={trashing === 'restore' ? null : trashing}
          onClose={() => setTrashing(null)}
          onChanged={(paths) => {
            // Files that have moved must leave the selection, or later actions would still name
            // them. With an empty list the selection stays, but both queries are read again all
            // the same.
            library.select([...selected].filter((path) => !paths.includes(path)))
            // Otherwise the path would stay remembered and the preview would open by itself once
            // the file was restored.
            if (previewPath && paths.includes(previewPath)) setPreviewPath(null)
            void project.refetch()
            void library.trash.refetch()
          }}
        />
      )}
      <Dialog open={renders} title="Render board image" onClose={() => setRenders(false)}>
        <BoardImageOutput projectId={projectId} onAsk={() => setRenders(false)} />
      </Dialog>
      {preview && (
        <OutputPreviewDialog
          key={preview.path}
          projectId={projectId}
          output={preview}
          status={status?.label ?? ''}
          warning={status?.warning ?? false}
          onClose={() => setPreviewPath(null)}
        />
      )}
    </div>
  )
}

/**
 * The caller passes whether there are any outputs at all, which separates filters that match
 * nothing from a project without outputs.
 */
const NoOutputs = ({ isFiltered }: { isFiltered: boolean }) => (
  <div className="mt-16">
    <EmptyState icon="image" title={isFiltered ? 'No outputs match these filters' : 'Your outputs will appear here'}>
      {isFiltered
        ? 'Try another name or source, or clear the filters to see all saved outputs.'
        : 'Create images, a board model, a video or export files from the menu above.'}
    </EmptyState>
  </div>
)

/** Reads the project's files and the pictures on show again. */
function useRefresh(projectId: string, tell: (error: string | null) => void) {
  const refreshOutputs = useRefreshOutputs()
  const [busy, setBusy] = useState(false)
  const run = async () => {
    // A second call during a refresh does nothing.
    if (busy) return
    setBusy(true)
    // Removes the message of the last attempt, so that what shows afterwards belongs to this one.
    tell(null)
    try {
      await refreshOutputs(projectId)
    } catch {
      // The user may have switched projects while waiting; a failure of the former one is then
      // dropped.
      if (isActiveProject(projectId)) {
        tell(
          'Could not refresh all outputs. Check the connection, then use Refresh outputs to try again. Saved files have not been changed.',
        )
      }
    }
    // Reached after success and failure alike, as the catch above doesn't throw again.
    setBusy(false)
  }
  return { busy, run }
}
