/*
 * Shows the comments page of the open project: the choice of board, a filter with counts, and the
 * list or whatever takes its place. One discussion object from useDiscussion feeds all parts,
 * while the filter lives in ProjectComments and is shared by the counts, the list and the details
 * given to the assistant. The source of the comments is checked before the list is, so that a
 * problem with the board is reported as such. After a change of status the page also looks after
 * the keyboard focus.
 */
import { counted } from '@orvenix/common/counted'
import { useEffect, useRef, useState } from 'react'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Loading } from '../../kit/feedback/loading.tsx'
import { Spoken } from '../../kit/feedback/spoken.tsx'
import { PageHead } from '../../kit/page-head.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import { COMMENT_FILTERS, type CommentFilter, hasPinOnDrawing, passesFilter } from './comment-filter.ts'
import { CommentList } from './comment-list.tsx'
import { CommentScope } from './comment-scope.tsx'
import { type Discussion, useDiscussion } from './use-discussion.ts'

/** The questions pinned to the open project's boards, and what agents have answered. */
export function ReviewComments() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  if (!projectId) return <EmptyState icon="pin" title="Choose a project to review comments" />
  // The key mounts everything anew for another project, so the filter and the choice of legacy
  // comments don't carry over.
  return <ProjectComments key={projectId} projectId={projectId} />
}

function ProjectComments({ projectId }: { projectId: string }) {
  const discussion = useDiscussion(projectId)
  const { source, isLegacy, board, isReady, comments } = discussion
  const [filter, setFilter] = useState<CommentFilter>('active')
  // Takes the choice as an argument because each option counts its own comments, not just those of
  // the current filter.
  const listedBy = (choice: CommentFilter) => comments.filter((comment) => passesFilter(comment, choice))

  // Gives the assistant what the user sees: the comments under the current filter and the board
  // they belong to.
  useAssistantSurface({
    projectId,
    label: 'Review / Comments',
    priority: 10,
    details: JSON.stringify({
      scope: isLegacy
        ? 'Legacy project-root comments; not an assembly member'
        : (source.row?.source.name ?? 'Main board'),
      board,
      filter,
      sourceReady: isReady,
      comments: listedBy(filter).map(({ id, question, status, anchor }) => ({ id, question, status, anchor })),
      instruction:
        'Inspect the displayed discussion source before answering. Pins record discussion, not validation. Legacy project comments must not be addressed using a remembered member-board selector.',
    }),
  })

  return (
    <div className="zq-page flex h-full flex-col" data-testid="review-comments">
      <div className="flex-none pb-3 empty:hidden">
        <CommentScope {...discussion} />
      </div>
      <PageHead title="Comments" text={subtitle(discussion)}>
        <Select
          size="sm"
          aria-label="Filter comments"
          value={filter}
          onChange={({ target }) => setFilter(target.value as CommentFilter)}
        >
          {(Object.keys(COMMENT_FILTERS) as CommentFilter[]).map((choice) => (
            <option key={choice} value={choice}>
              {COMMENT_FILTERS[choice] + (discussion.list.data ? ` (${listedBy(choice).length})` : '')}
            </option>
          ))}
        </Select>
      </PageHead>
      <Comments {...{ discussion, filter, setFilter }} />
    </div>
  )
}

function subtitle({ source: { assembly, row }, isLegacy }: Discussion): string {
  // Comes first because legacy comments exist only in an assembly, so the last text would
  // otherwise be used for them.
  if (isLegacy) return 'Earlier project-level discussion. These pins do not identify an assembly board.'
  if (!assembly) return 'Questions and answers pinned to this project’s design.'
  return `Discussion for ${row?.source.name ?? 'the selected source'}. Shared board instances use the same pins.`
}

interface CommentsProps {
  discussion: Discussion
  filter: CommentFilter
  setFilter: (filter: CommentFilter) => void
}

function Comments(props: CommentsProps) {
  const { source, isCertain, isReady, list } = props.discussion
  // The order of these checks matters: a failed check of the sources also leaves the discussion
  // not ready, and would otherwise look like a list that is still loading.
  if (isUnreadable(source.sources)) {
    return <ReadError title="Could not verify comment source" query={source.sources} />
  }
  // Until the sources are certain, not being ready says nothing about the board, so only a certain
  // answer may ask for another selection.
  if (isCertain && !isReady) return <UnavailableSource {...props.discussion} />
  if (isUnreadable(list)) return <ReadError title="Could not load comments" query={list} />
  if (!list.data) return <Loading /> // those that are there stay while the boards are checked again
  return <LoadedComments {...props} />
}

function LoadedComments({ discussion, filter, setFilter }: CommentsProps) {
  const { source, hasDrawing, comments, openBoard, ask, setStatus, isSaving, savingError } = discussion
  const shown = comments.filter((comment) => passesFilter(comment, filter))
  const boxRef = useRef<HTMLDivElement>(null)
  /** The place of a comment that may leave the list with its new status, and the focus with it. */
  const changedAt = useRef(0)
  const count = shown.length
  // Holds the count from the last run of the effect, to tell a list that shrank from one that
  // grew.
  const countBefore = useRef(count)
  useEffect(() => {
    const hasLost = count < countBefore.current
    countBefore.current = count
    // With more comments than before, no focused item has to be replaced.
    if (!hasLost) return undefined
    return focusIfLost(() => {
      // The comment that moved up into the gap gets the focus, or the last one if there is none.
      // With three comments, resolving index 2 leaves a count of 2, and min(2, 1) picks index 1.
      // With none left the index is -1, which finds no item, so the box with its empty state is
      // searched instead.
      const next = boxRef.current?.querySelectorAll('li')[Math.min(changedAt.current, count - 1)] ?? boxRef.current
      // In an item this is the button for the status, the last of its group, so several comments
      // can be resolved in a row from the keyboard.
      return next?.querySelector<HTMLElement>('button:last-of-type')
    })
  }, [count])
  return (
    <div ref={boxRef} className="contents">
      <Spoken>{`${COMMENT_FILTERS[filter]}: ${counted(count, 'comment')}`}</Spoken>
      {savingError && (
        <div className="mt-4">
          <ErrorNotice error={savingError} />
        </div>
      )}
      {count > 0 ? (
        <CommentList
          comments={shown}
          isSaving={isSaving}
          canShow={({ anchor }) => hasDrawing && hasPinOnDrawing(anchor, source.assembly)}
          onShow={openBoard}
          onAsk={ask}
          onStatus={(comment, status) => {
            // Noted before the change is sent, since afterwards the comment may no longer be in
            // the shown list.
            changedAt.current = shown.indexOf(comment)
            setStatus(comment, status)
          }}
        />
      ) : (
        <NoComments {...{ discussion, filter, setFilter }} />
      )}
    </div>
  )
}

/**
 * Chooses the same source id again, which renews a selection made under an earlier manifest. The
 * button needs a source that is available now; otherwise another one has to be picked in the scope
 * above.
 */
const UnavailableSource = ({ source: { sourceId, row, choose } }: Discussion) => (
  <EmptyState
    title="Select an available board source"
    action={
      <Button disabled={!sourceId || row?.status !== 'available'} onClick={() => sourceId && choose(sourceId)}>
        Select source again
      </Button>
    }
  >
    Comments are never loaded from another board in its place.
  </EmptyState>
)

function NoComments({ discussion: { comments, hasDrawing, isLegacy, openBoard }, filter, setFilter }: CommentsProps) {
  const hasComments = comments.length > 0
  // Names the filter that has something to show. If comments exist but none is active, they are
  // all resolved, and the other way round. The filter for all comments is empty only when there
  // are none, and then this isn't used.
  const other = filter === 'active' ? 'resolved' : 'active'
  return (
    <EmptyState
      icon="pin"
      title={hasComments ? 'No comments in this view' : 'No comments yet'}
      action={
        <div className="zq-actions justify-center">
          {hasComments && <Button onClick={() => setFilter(other)}>View {other} comments</Button>}
          {hasDrawing ? (
            <Button onClick={() => openBoard()}>Open PCB</Button>
          ) : (
            <Button onClick={() => useUiStore.getState().setBoardTab('notes')}>Open project notes</Button>
          )}
        </div>
      }
    >
      {hasComments ? NONE_LISTED[other] : isLegacy ? NO_LEGACY : 'Select a location on the PCB and choose Pin comment.'}
    </EmptyState>
  )
}

/** By what can be listed instead. */
const NONE_LISTED = {
  resolved: 'All saved comments are resolved. You can review them or add a new pin on the drawing.',
  active: 'No resolved comments yet. Switch back to the active discussion.',
}
/**
 * Shown when an assembly has no legacy comments; it leads to the boards instead of inviting a pin
 * here.
 */
const NO_LEGACY = 'Keep new board questions with the selected source. Choose a board in Scope to review its discussion.'
