import type { BoardComment } from '@orvenix/model/comments'
import { useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardCommentMutations, useBoardComments } from '../../../data/accessors/comments.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { buildCommentsAskPrompt, buildCommentsUserPrompt } from '../../drawings/pins/comment-anchors.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/empty-state.tsx'
import { Select } from '../../kit/field.tsx'
import { Loading } from '../../kit/loading.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject, type OutputSource, useOutputSource } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { ReviewScope } from '../updates/widgets.tsx'
import { COMMENT_FILTERS, type CommentFilter, hasPinOnDrawing, passesFilter } from './comment-filter.ts'
import { CommentList } from './comment-list.tsx'

/** The questions pinned to the open project's boards, and what agents have answered. */
export function ReviewComments() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  if (!projectId) return <EmptyState icon="pin" title="Choose a project to review comments" />
  return <ProjectComments key={projectId} projectId={projectId} />
}

const NONE: readonly BoardComment[] = []

function ProjectComments({ projectId }: { projectId: string }) {
  const source = useOutputSource(projectId)
  const { assembly, sources, sourceId, row } = source
  /** An assembly can have comments from before it had several boards. */
  const [showsLegacy, setShowsLegacy] = useState(false)
  const [filter, setFilter] = useState<CommentFilter>('active')

  const isLegacy = assembly && showsLegacy
  const board = assembly && !isLegacy ? source.board.selection : undefined
  const isReady = certain(sources) !== undefined && (!assembly || isLegacy || source.ready)
  /** Whether there is a drawing with these pins. */
  const hasDrawing = !assembly || board !== undefined
  const list = useBoardComments(projectId, board, isReady)
  const { patch } = useBoardCommentMutations(projectId, board)
  const comments = list.data?.comments ?? NONE
  const shown = comments.filter((comment) => passesFilter(comment, filter))

  useAssistantSurface({
    projectId,
    label: 'Review / Comments',
    priority: 10,
    details: JSON.stringify({
      scope: isLegacy ? 'Legacy project-root comments; not an assembly member' : (row?.source.name ?? 'Main board'),
      board,
      filter,
      sourceReady: isReady,
      comments: shown.map(({ id, question, status, anchor }) => ({ id, question, status, anchor })),
      instruction:
        'Inspect the displayed discussion source before answering. Pins record discussion, not validation. Legacy project comments must not be addressed using a remembered member-board selector.',
    }),
  })

  const openBoard = (comment?: BoardComment) => {
    if (!isReady || !hasDrawing || !isActiveProject(projectId)) return
    const { assemblyBoardByProject, setAssemblyBoard, openBoardComment, setBoardTab } = useUiStore.getState()
    if (assembly) {
      const member =
        source.data &&
        sourceId &&
        captureAssemblySourceSelection(source.data, sourceId, assemblyBoardByProject[projectId])
      if (!member) return
      setAssemblyBoard(member)
    }
    const view = comment?.anchor.view
    if (view === 'pcb' || view === 'schematic') openBoardComment(comment!.id, view, board)
    else setBoardTab('pcb')
  }

  const ask = (comment: BoardComment) => {
    if (!isReady) return
    const { id, question, anchor } = comment
    const selector = board
      ? `Use the captured board selector ${JSON.stringify(board)} for comment_list, comment_answer and native inspection tools. Do not use a root or sibling comment.\n\n`
      : ''
    const details = JSON.stringify({
      instructions: selector + buildCommentsAskPrompt([comment]),
      board,
      sourceDirectory: board && row?.source.location === 'project' ? row.source.directory : undefined,
      comment: { id, question, anchor },
      scope: isLegacy
        ? 'Legacy project-root pin; not qualified for an assembly member. Verify its source before answering.'
        : 'Inspect this saved source before answering; a pin is not validation evidence.',
    })
    const label = 'Review / Comments / Selected pin'
    askAboutSurface({ projectId, label, details }, buildCommentsUserPrompt([comment]))
  }

  const countOf = (choice: CommentFilter) => comments.filter((comment) => passesFilter(comment, choice)).length
  return (
    <div className="zq-page h-full" data-testid="review-comments">
      <Scope {...source} isLegacy={isLegacy} setLegacy={setShowsLegacy} isSaving={patch.isPending} />
      <header className="flex flex-wrap items-end gap-2">
        <div className="min-w-0 flex-[1_1_16rem]">
          <h1 className="text-xl">Comments</h1>
          <p className="text-muted">{subtitle(source, isLegacy)}</p>
        </div>
        <Select
          size="sm"
          aria-label="Filter comments"
          value={filter}
          onChange={({ target }) => setFilter(target.value as CommentFilter)}
        >
          {(Object.keys(COMMENT_FILTERS) as CommentFilter[]).map((choice) => (
            <option key={choice} value={choice}>
              {`${COMMENT_FILTERS[choice]} (${countOf(choice)})`}
            </option>
          ))}
        </Select>
      </header>
      {isUnreadable(sources) ? (
        <ReadError title="Could not verify comment source" query={sources} />
      ) : // While the boards are checked again, the comments of this one stay.
      !sources.data || (sources.isFetching && !list.data) ? (
        <Loading />
      ) : !isReady && !sources.isFetching ? (
        <EmptyState
          title="Select an available board source"
          action={
            <Button
              disabled={!sourceId || row?.status !== 'available'}
              onClick={() => sourceId && source.choose(sourceId)}
            >
              Select source again
            </Button>
          }
        >
          Comments are never loaded from another board in its place.
        </EmptyState>
      ) : isUnreadable(list) ? (
        <ReadError title="Could not load comments" query={list} />
      ) : !list.data ? (
        <Loading />
      ) : (
        <>
          {patch.error && <ErrorNotice error={patch.error} />}
          {shown.length > 0 ? (
            <CommentList
              comments={shown}
              isSaving={patch.isPending}
              canShow={({ anchor }) => hasDrawing && hasPinOnDrawing(anchor, assembly)}
              onShow={openBoard}
              onAsk={ask}
              onStatus={({ id }, status) => patch.mutate({ commentId: id, patch: { status } })}
            />
          ) : (
            <NoComments
              {...{ filter, setFilter, hasDrawing, isLegacy }}
              hasComments={comments.length > 0}
              onOpenBoard={() => openBoard()}
            />
          )}
        </>
      )}
    </div>
  )
}

function subtitle({ assembly, row }: OutputSource, isLegacy: boolean): string {
  if (isLegacy) return 'Earlier project-level discussion. These pins do not identify an assembly board.'
  if (!assembly) return 'Questions and answers pinned to this project’s design.'
  return `Discussion for ${row?.source.name ?? 'the selected source'}. Shared board instances use the same pins.`
}

const LEGACY = '__project__'

interface ScopeProps extends OutputSource {
  isLegacy: boolean
  setLegacy: (isLegacy: boolean) => void
  isSaving: boolean
}

/** Whose comments are listed. */
function Scope({ assembly, data, sources, sourceId, choose, isLegacy, setLegacy, isSaving }: ScopeProps) {
  if (!data) return null
  if (!assembly)
    return (
      <ReviewScope>
        <b className="font-medium text-fg">Main board</b>
      </ReviewScope>
    )
  return (
    <ReviewScope>
      <SourceSelect
        id="comment-source"
        size="sm"
        aria-label="Comment board source"
        label={null}
        placeholder="Choose a board source…"
        sources={data.sources}
        value={isLegacy ? LEGACY : sourceId}
        missing={null}
        disabled={sources.isFetching || isSaving}
        onChoose={(id) => {
          setLegacy(id === LEGACY)
          if (id !== LEGACY) choose(id)
        }}
      >
        <option value={LEGACY}>Legacy project comments</option>
      </SourceSelect>
    </ReviewScope>
  )
}

interface NoCommentsProps {
  filter: CommentFilter
  setFilter: (filter: CommentFilter) => void
  hasComments: boolean
  isLegacy: boolean
  hasDrawing: boolean
  onOpenBoard: () => void
}

function NoComments({ filter, setFilter, hasComments, isLegacy, hasDrawing, onOpenBoard }: NoCommentsProps) {
  const other = filter === 'active' ? 'resolved' : 'active'
  return (
    <EmptyState
      icon="pin"
      title={hasComments ? 'No comments in this view' : 'No comments yet'}
      action={
        <div className="zq-actions justify-center">
          {hasComments && <Button onClick={() => setFilter(other)}>View {other} comments</Button>}
          {hasDrawing ? (
            <Button onClick={onOpenBoard}>Open PCB</Button>
          ) : (
            <Button onClick={() => useUiStore.getState().setBoardTab('notes')}>Open project notes</Button>
          )}
        </div>
      }
    >
      {hasComments
        ? filter === 'active'
          ? 'All saved comments are resolved. You can review them or add a new pin on the drawing.'
          : 'No resolved comments yet. Switch back to the active discussion.'
        : isLegacy
          ? 'Keep new board questions with the selected source. Choose a board in Scope to review its discussion.'
          : 'Select a location on the PCB and choose Pin comment.'}
    </EmptyState>
  )
}
