/*
 * Lays out the comparison of two revisions of one board: a bar to choose them, a bar for the view,
 * notices, and below these the drawing with the list of changes beside it. One report feeds the
 * revisions, the groups of changes and the drawing, so that they speak of the same comparison.
 * What is chosen in the view (drawing, mode, blend, selection) is held here and goes down as
 * props, while callbacks bring changes back up. A click in the list sets the selection, which the
 * drawing then marks.
 */
import { BOARD_DIFF_PATH } from '@orvenix/model/board-diff'
import { useCallback, useId, useMemo, useRef, useState } from 'react'
import { type BoardRef, boardPath } from '../../../data/connection/board-ref.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { changeGroups, comparisonStatus } from './change-groups.ts'
import { ChangePanel } from './change-panel.tsx'
import type { DiffTarget } from './diff-drawing.ts'
import { DiffDrawingPane } from './diff-drawing-pane.tsx'
import { DiffHelp } from './diff-help.tsx'
import { type DiffDrawing, type DiffMode, shortRef } from './diff-report.ts'
import { DiffNotices } from './diff-notices.tsx'
import { RevisionBar } from './revision-bar.tsx'
import { useChangeList } from './use-change-list.ts'
import { shownDrawing, useReport } from './use-comparison.ts'
import { useRevisions } from './use-revisions.ts'
import { ViewBar } from './view-bar.tsx'

interface Props {
  board: BoardRef
  /** The board's name. */
  sourceLabel: string
  /** Whether the board is certain to be the one that was chosen. */
  scopeReady: boolean
  onOpenNative: (drawing: DiffDrawing) => void
}

/** Compares two revisions of one board. It shows the last comparison until there is another. */
export function BoardRevisionDiff({ board, sourceLabel, scopeReady, onOpenNative }: Props) {
  const { projectId } = board
  const { file, report, number } = useReport(board)
  const revisions = useRevisions({ board, sourceLabel, scopeReady, report })
  const { choice, hasHistory } = revisions
  // Made anew only with another report. The groups in the list are memoized and compare their
  // items by identity, so new arrays on each render would draw them all again with every step of
  // the blend.
  const groups = useMemo(() => changeGroups(report?.diff), [report])

  // What was last asked for. The drawing in use is derived from it and the report below, so the
  // wish itself is kept when a report leads to another one.
  const [chosenDrawing, setDrawing] = useState<DiffDrawing>('pcb')
  const [mode, setMode] = useState<DiffMode>('structured')
  const [blend, setBlend] = useState(50)
  const [isGuideOpen, setGuideOpen] = useState(false)
  const drawing = report ? shownDrawing(report, chosenDrawing) : chosenDrawing
  /** It belongs to one comparison: with the next one nothing is selected. */
  const [selected, setSelected] = useState<{ target: DiffTarget; number: number } | null>(null)
  // A target chosen in comparison 3 no longer counts once the number is 4. As this is worked out
  // while rendering, there is no moment at which the old target is looked for in the new drawing,
  // as there would be if an effect cleared it afterwards.
  const selection = selected?.number === number ? selected.target : null
  // Null passes through as null; a target is stored with the number of the comparison it was
  // chosen in. The function changes only with that number, which keeps the memoized groups still.
  const select = useCallback((target: DiffTarget | null) => setSelected(target && { target, number }), [number])

  const rootRef = useRef<HTMLDivElement>(null)
  const listId = useId()
  // The derived selection is asked here, not the stored one, which can still hold a target of an
  // earlier comparison.
  const list = useChangeList({ projectId, rootRef, hasSelection: selection !== null, clear: () => select(null) })

  // The details carry the path of the report and whether there is one, not the report itself. They
  // name the drawing and the selection in use, not a stored selection that has lapsed.
  useAssistantSurface({
    projectId,
    label: 'Review / Changes',
    priority: 10,
    details: JSON.stringify({
      board: board.selection,
      source: sourceLabel,
      from: choice.from,
      to: choice.to,
      drawing,
      display: mode,
      selection,
      reportPath: boardPath(board, BOARD_DIFF_PATH),
      reportAvailable: report !== null,
      reportFreshness:
        'Saved comparison snapshot. Later edits are not included automatically; re-run Compare to include current files.',
      scopeReady,
    }),
  })

  // Shown in one of two places: above the drawing while the list is closed, in the list's footer
  // while it is open. React mounts it anew when it changes place, so whether the guide is open has
  // to be held out here to survive that.
  const help = (
    <DiffHelp
      {...{ drawing, mode, onOpenNative }}
      isOpen={isGuideOpen}
      onToggle={setGuideOpen}
      canOpen={revisions.canAct}
    />
  )
  return (
    <div
      ref={rootRef}
      data-testid="board-diff"
      className="@container flex h-full min-h-100 flex-col bg-bg max-[800px]:min-h-190"
    >
      <RevisionBar revisions={revisions} status={comparisonStatus(report)} />
      {report && (
        <ViewBar
          {...{ report, drawing, mode, blend, listId }}
          onDrawing={setDrawing}
          onMode={setMode}
          onBlend={setBlend}
          listRef={list.openerRef}
          isListOpen={list.isOpen}
          onToggleList={list.toggle}
        />
      )}
      <DiffNotices revisions={revisions} problems={report?.problems} />
      {report && !list.isOpen && <div className="flex-none px-(--zq-canvas-gutter) py-2">{help}</div>}
      {isUnreadable(file) ? (
        <ReadError title="Could not load the last diff report" query={file} />
      ) : !report ? (
        <NoComparison hasHistory={hasHistory} />
      ) : (
        <div className="flex min-h-0 flex-1 @max-3xl:flex-col">
          <div
            // The assistant floats over the list, not over the drawing beside it.
            className={cn('min-h-0 min-w-0 flex-1', list.isOpen && '[--zq-assistant-room:12px]')}
          >
            <DiffDrawingPane
              {...{ board, report, number, drawing, mode, blend, selection }}
              onClear={() => select(null)}
            />
          </div>
          {list.isOpen && (
            <ChangePanel
              id={listId}
              panelRef={list.panelRef}
              title={`${shortRef(report.from?.ref ?? choice.from)} → ${shortRef(report.to?.ref ?? choice.to)}`}
              groups={groups}
              selection={selection}
              onSelect={select}
              footer={help}
            />
          )}
        </div>
      )}
    </div>
  )
}

const NoComparison = ({ hasHistory }: { hasHistory: boolean }) =>
  hasHistory ? (
    <EmptyState title="Compare board revisions">
      Choose a saved comparison point or Git revision to compare with your current files. Added parts are green, removed
      are red, and moved or changed parts are amber.
    </EmptyState>
  ) : (
    <EmptyState title="No saved revision to compare yet">
      Save a comparison point before making a change. After editing, compare that point with Current files. Existing Git
      revisions are also available when this project has history.
    </EmptyState>
  )
