/*
 * Draws two revisions of a board beside each other and tells what has happened to the selected
 * part. The comparison and the selection come in as props: `useSide` prepares what does not depend
 * on the selection, `sideOf` adds what does, and `pick` and `clear` hand clicks back through
 * `setSelected`. A part can have a different ref on each side, so changes are looked up by
 * `fromRef` on the left and by `toRef` on the right.
 */
import type { PartChange, ProjectBoard, RevisionComparison, TimelineEntry } from '@orvenix/model/board-workspace'
import { useMemo } from 'react'
import { Button } from '../../kit/button.tsx'
import { BoardPairView } from '../pairs/board-pair-view.tsx'
import type { PairSide } from '../pairs/shown-drawing.ts'
import { ChangeList } from './change-list.tsx'
import { ComparisonTools } from './comparison-tools.tsx'
import {
  changeDescription,
  changeMark,
  changeRef,
  changeTone,
  drawingRoles,
  partFacts,
  sizeLabel,
} from './history-labels.ts'
import { boardNameOf } from '../pairs/part-lines.ts'
import { type RevisionPair, timelineEntryLabel } from './timeline.ts'

interface Props {
  projectId: string
  board: ProjectBoard
  boards: readonly ProjectBoard[]
  entries: readonly TimelineEntry[]
  pair: RevisionPair
  /** The step on show; null for revisions that were chosen by hand. */
  index: number | null
  onStep: (index: number | null) => void
  /**
   * While this is undefined, both panels report that they are loading.
   */
  comparison: RevisionComparison | undefined
  /** Whether the comparison is still the one before. */
  isUpdating: boolean
  /** Is told once both drawings are there. */
  onDrawn: () => void
  /**
   * Null lets changes of every kind through.
   */
  filter: PartChange['kind'] | null
  setFilter: (kind: PartChange['kind'] | null) => void
  /**
   * May also name a part that has not changed, or one that neither revision has.
   */
  selected: string | null
  setSelected: (ref: string | null) => void
  listsChanges: boolean
  setListsChanges: (isOpen: boolean) => void
}

/**
 * Which field of a change names the part on each panel.
 */
const SIDES = { left: 'fromRef', right: 'toRef' } as const

/** Two revisions side by side, with what has changed between them. */
export function RevisionComparisonView(props: Props) {
  const { board, comparison, isUpdating, onDrawn, filter, selected, setSelected, listsChanges } = props
  // Memoized for the fallback too: a new empty array on each render would make `useSide` build
  // both panels again.
  const changes = useMemo(() => comparison?.changes ?? [], [comparison])
  const roles = useMemo(() => (filter ? drawingRoles(filter) : []), [filter])
  const listed = useMemo(() => changes.filter(({ kind }) => !filter || kind === filter), [changes, filter])
  // Stays undefined for a part without a change; the code below then uses `selected` itself as the
  // ref on both sides.
  const change = selected === null ? undefined : changeNamed(changes, selected)
  const left = useSide(comparison?.from, changes, listed, 'fromRef')
  const right = useSide(comparison?.to, changes, listed, 'toRef')

  // Takes a click on one panel. The ref is first turned into the one name that `changeRef` gives
  // the change, so that a renamed part is the same selection from either side. Picking the
  // selected part again, or no part, clears the selection.
  const pick = (side: 'left' | 'right', ref: string | null) => {
    const found = ref === null ? undefined : changes.find((candidate) => candidate[SIDES[side]] === ref)
    const candidate = found ? changeRef(found) : ref
    setSelected(candidate === selected ? null : candidate)
  }
  // The result tells the caller whether there was a selection to clear.
  const clear = () => {
    if (selected === null) return false
    setSelected(null)
    return true
  }

  const sideOf = (side: 'left' | 'right'): PairSide => {
    const { shown, markers, hint } = side === 'left' ? left : right
    // A part that was only added has no `fromRef`, so the left panel gets null here. No part
    // matches null, and the notice falls back to `selected` for the name.
    const selectedRef = (change ? change[SIDES[side]] : selected) ?? null
    // Waits for `shown`, as a panel that is still loading cannot tell that a part is missing.
    const isMissing = selected !== null && shown !== undefined && !shown.parts.some(({ ref }) => ref === selectedRef)
    return {
      header: (
        <div className="flex min-w-0 items-baseline gap-3 px-1">
          <h2 className="truncate text-base">{revisionName(props, side, shown?.label)}</h2>
          {shown && <span className="text-sm whitespace-nowrap text-muted">{sizeLabel(shown.size)}</span>}
        </div>
      ),
      svg: shown?.drawing,
      viewKey: `${side === 'left' ? 'older' : 'newer'}:${board.path}`,
      parts: shown?.parts ?? [],
      selectedRef,
      loading: !shown,
      notice: isMissing ? `${selectedRef ?? selected} is not on this revision` : null,
      markers,
      hint,
    }
  }

  // The newer revision is asked first, so the facts below are the latest ones; a removed part is
  // found only in the older revision.
  const newest = comparison?.to.parts.find(({ ref }) => ref === (change ? change.toRef : selected))
  const part = newest ?? comparison?.from.parts.find(({ ref }) => ref === (change ? change.fromRef : selected))
  return (
    <>
      <ComparisonTools {...props} />
      <div className="flex min-h-80 flex-1 gap-2 @max-3xl:flex-col @max-2xl:min-h-160">
        <BoardPairView
          left={sideOf('left')}
          right={sideOf('right')}
          leftLabel="Older revision"
          rightLabel="Newer revision"
          roles={roles}
          updating={isUpdating}
          onDrawn={onDrawn}
          onPick={pick}
          onClear={clear}
        />
        {listsChanges && changes.length > 0 && (
          <ChangeList changes={listed} selected={change ? changeRef(change) : null} onSelect={setSelected} />
        )}
      </div>
      <p className="flex min-h-6.5 flex-none items-center gap-2 text-sm" role="status">
        {selected === null ? (
          <span className="text-muted">Click a part to see what changed.</span>
        ) : (
          <>
            <b className="zq-ref">{selected}</b>
            <span className="flex-none max-w-1/2 truncate">
              {change
                ? changeDescription(change)
                : part || !comparison
                  ? 'Unchanged between these revisions'
                  : 'Not on these revisions'}
            </span>
            {part && <span className="truncate text-muted">{partFacts(part)}</span>}
            <Button variant="ghost" size="sm" className="h-6.5" onClick={clear}>
              Clear
            </Button>
          </>
        )}
      </p>
    </>
  )
}

/**
 * Accepts the ref of either side, which keeps a selection valid whether it came from a panel or
 * from the list.
 */
const changeNamed = (changes: readonly PartChange[], ref: string) =>
  changes.find(({ toRef, fromRef }) => toRef === ref || fromRef === ref)

/** More of them would hide the board. */
const MOST_MARKS = 80

/** What a panel shows of its revision apart from the selection, so that a click builds none of it anew. */
function useSide(
  shown: RevisionComparison['from'] | undefined,
  changes: PartChange[],
  listed: PartChange[],
  name: 'fromRef' | 'toRef',
) {
  // With 80 listed changes the panel marks them, with 81 it marks none; a filter that leaves fewer
  // brings the marks back. Changes without a ref on this side get no mark here.
  return useMemo(() => {
    // A later entry overwrites an earlier one in a Map, so the reversal lets the first change of a
    // ref win, as `find` does in `pick`. It is built from all changes, not the listed ones: a hint
    // stays true for parts that the filter leaves out.
    const byRef = new Map(changes.toReversed().map((change) => [change[name], change]))
    // Not everybody can tell what has happened to a part by its colour.
    const marked = new Map(
      (listed.length > MOST_MARKS ? [] : listed).flatMap(({ kind, [name]: ref }) =>
        ref ? [[ref, { ref, tone: changeTone(kind), chip: changeMark(kind) }]] : [],
      ),
    )
    // A connector that has changed shows its change instead, so no ref carries both marks.
    const connectors = shown?.parts.filter(({ connector, ref }) => connector && !marked.has(ref)) ?? []
    return {
      shown,
      markers: [...connectors.map(({ ref }) => ({ ref, tone: 'connector' as const })), ...marked.values()],
      // Without a value the separator goes too: `R1` with `10k` reads "R1 · 10k: unchanged",
      // without it "R1: unchanged".
      hint: ({ ref, value }: { ref: string; value?: string | undefined }) => {
        const change = byRef.get(ref)
        return `${[ref, value].filter(Boolean).join(' · ')}: ${change ? changeDescription(change) : 'unchanged'}`
      },
    }
  }, [shown, changes, listed, name])
}

/**
 * Goes from the most telling name to the least: the timeline entry, the file name, the label from
 * the comparison, and last the bare side, which also serves until the comparison is there.
 */
function revisionName(
  { entries, pair, boards }: Pick<Props, 'entries' | 'pair' | 'boards'>,
  side: 'left' | 'right',
  label: string | undefined,
): string {
  const ref = side === 'left' ? pair.from : pair.to
  const entry = entries.find((candidate) => candidate.ref === ref)
  if (entry) return timelineEntryLabel(entry)
  if (ref.startsWith('file:')) return boardNameOf(ref.slice('file:'.length), boards)
  if (label) return timelineEntryLabel({ kind: ref.startsWith('export:') ? 'export' : 'git', title: label })
  return side === 'left' ? 'Older' : 'Newer'
}
