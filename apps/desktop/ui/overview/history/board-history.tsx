/*
 * Shows the history of one board: a bar for choosing and saving, the timeline as cards, and the
 * comparison of two revisions. The timeline's entries give an index, and the index gives a pair; a
 * pair chosen by hand goes before that one. The pair decides which comparison is fetched, and its
 * data goes to the view, the filter check and the assistant's details. Once the view reports its
 * drawings through onDrawn, the steps on either side are fetched ahead. Keys, cards and step
 * buttons all end in stepTo, which also drops a pair chosen by hand.
 */
import type { PartChange, ProjectBoard } from '@orvenix/model/board-workspace'
import { useCallback, useState } from 'react'
import {
  useBoardComparison,
  useBoardTimeline,
  usePartLinks,
  usePrefetchBoardComparisons,
} from '../../../data/accessors/board-workspace.ts'
import { useSettledValue } from '../../../data/accessors/settled-value.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { DamagedFile } from '../pairs/damaged-file.tsx'
import { HistoryBar } from './history-bar.tsx'
import { HistoryProblems } from './history-problems.tsx'
import { RevisionComparisonView } from './revision-comparison-view.tsx'
import { useStepKeys } from './step-keys.ts'
import { TimelineCards } from './timeline-cards.tsx'
import {
  defaultTimelineIndex,
  type RevisionPair,
  timelineIndexForCard,
  timelineIndexOf,
  timelinePair,
  timelineStep,
} from './timeline.ts'
import { Waiting } from './waiting.tsx'

interface Props {
  projectId: string
  board: ProjectBoard
  boards: readonly ProjectBoard[]
  listsChanges: boolean
  setListsChanges: (isOpen: boolean) => void
}

/**
 * Caps the changes put into the assistant's details. Of 60 changes the first 40 go in, while the
 * summary is passed on whole.
 */
const DESCRIBED_CHANGES = 40
/** Whoever steps faster than this passes by, and has no use for the drawings on the way. */
const SETTLING_MS = 150

/** The revisions of one board, and two of them side by side. */
export function BoardHistory({ projectId, board, boards, listsChanges, setListsChanges }: Props) {
  // Holds the pair itself and not its index, so that the step is looked up again whenever the
  // entries change. Null stands for the default step.
  const [picked, setPicked] = useState<RevisionPair | null>(null)
  /** Chosen by hand; while there is one, nothing follows the timeline. */
  const [custom, setCustom] = useState<RevisionPair | null>(null)
  const [filter, setFilter] = useState<PartChange['kind'] | null>(null)
  const [selected, setSelected] = useState<string | null>(null)

  const timeline = useBoardTimeline(projectId, board.path)
  const entries = timeline.data?.entries ?? []
  // Falls back to the default when nothing is picked or the picked pair is no longer found. An
  // index of 0 would be kept, as ?? passes over null and undefined only.
  const index = (picked && timelineIndexOf(entries, picked)) ?? defaultTimelineIndex(entries)
  const pair = custom ?? timelinePair(entries, index)
  /** The board as it is now is the last entry, unless it can't be read: then that is the last problem. */
  const isDamaged = timeline.data !== undefined && entries.at(-1)?.kind !== 'worktree'
  // As text, two pairs with the same refs are equal even when they are different objects.
  const wanted = JSON.stringify(pair)
  const settled = useSettledValue(wanted, SETTLING_MS)
  // While there is no settled value yet, this is false, so the first pair doesn't have to wait.
  const isPassing = settled !== undefined && settled !== wanted
  const comparison = useBoardComparison(projectId, board.path, pair?.from, pair?.to, !isPassing)
  const { data } = comparison
  /** The comparison whose drawings are there. Before, nobody needs any other, and both would be later. */
  const [drawn, setDrawn] = useState<typeof data>()
  // Changes only with the data, so that a finished drawing is always noted for the comparison that
  // it was made from.
  const onDrawn = useCallback(() => data && setDrawn(data), [data])
  // A step without a pair drops out of the list, so the ends of the timeline need no check here.
  const neighbours = [index - 1, index + 1].flatMap((step) => timelinePair(entries, step) ?? [])
  const isDrawn = data !== undefined && data === drawn && !comparison.isPlaceholderData
  usePrefetchBoardComparisons(projectId, board.path, isDrawn && !custom ? neighbours : [])
  const links = usePartLinks(projectId)
  // Sets state while rendering, which makes React render again before it goes on to the children.
  // A filter on "changed" ends when the new comparison counts 0 of them. Placeholder data is
  // passed over, as it isn't yet the answer for this pair. With the filter at null the condition
  // is false, so this can't loop.
  if (filter && data && !comparison.isPlaceholderData && data.summary[filter] === 0) setFilter(null)

  // Tells whether a step was taken. Null means that there is nowhere to go, and then a pair chosen
  // by hand stays too.
  const stepTo = (step: number | null): boolean => {
    if (step === null) return false
    setCustom(null)
    setPicked(timelinePair(entries, step))
    return true
  }
  useStepKeys(!custom, (direction) => stepTo(timelineStep(entries, index, direction)))

  // Without a pair, from and to are undefined and JSON.stringify leaves them out; summary and
  // changes are written as null until there is data.
  useAssistantSurface({
    projectId,
    label: `History · ${board.name}`,
    priority: 10,
    details: JSON.stringify({
      board: board.path,
      from: pair?.from,
      to: pair?.to,
      summary: data?.summary ?? null,
      selected,
      changes: data?.changes.slice(0, DESCRIBED_CHANGES) ?? null,
      limits: 'Part comparison from saved KiCad files. Not a DRC or electrical check.',
    }),
  })

  return (
    <div className="@container flex h-full min-h-130 flex-col max-[800px]:min-h-190 gap-3 bg-bg px-(--zq-canvas-gutter) pt-2 pb-[calc(var(--zq-foot-room,54px)-38px)]">
      <HistoryBar {...{ projectId, board, boards, entries, pair, custom, setCustom }} />
      {isUnreadable(timeline) ? (
        <ReadError title="Could not read this board's revisions" query={timeline} />
      ) : !timeline.data ? (
        <Waiting />
      ) : (
        <>
          {timeline.data.truncated && (
            <p className="text-sm text-muted">
              Showing the latest {entries.length} revisions. Older history is not included.
            </p>
          )}
          {(pair || !isDamaged) && <HistoryProblems problems={timeline.data.problems} withCurrent={isDamaged} />}
          <TimelineCards
            entries={entries}
            index={custom || !pair ? null : index}
            onSelect={(position) => stepTo(timelineIndexForCard(entries, position))}
          />
          {!pair && isDamaged ? (
            <DamagedFile
              projectId={projectId}
              path={board.path}
              title="This board can’t be read"
              reason={timeline.data.problems?.at(-1) ?? ''}
              repair={`Repair ${board.path} without losing anything in it. Tell me what was wrong.`}
              onRetry={() => void timeline.refetch()}
            />
          ) : !pair ? (
            <EmptyState title="Only one revision so far">
              Save this revision now. After the board changes, its differences appear here. Git commits and export
              bundles of this board also count.
            </EmptyState>
          ) : isUnreadable(comparison) ? (
            <ReadError title="Could not compare these revisions" query={comparison} />
          ) : (
            <RevisionComparisonView
              {...{ projectId, board, boards, entries, pair, filter, setFilter, selected, setSelected }}
              {...{ listsChanges, setListsChanges }}
              comparison={data}
              isUpdating={comparison.isPlaceholderData}
              index={custom ? null : index}
              onStep={stepTo}
              onDrawn={onDrawn}
            />
          )}
        </>
      )}
      {links.isError && <p role="alert">Linked parts could not be checked.</p>}
    </div>
  )
}
