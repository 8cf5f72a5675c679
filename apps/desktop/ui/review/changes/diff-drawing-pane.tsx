/*
 * Shows the drawing of a comparison in a viewer, or an error, a loading state or an empty state in
 * its place. The hook supplies the drawing, whether the selection was found in it and, in some
 * cases, the two revisions as separate sides. With sides, the viewer gets the older one as its
 * drawing and the newer one to fade into; otherwise it gets the single drawing.
 */
import type { BoardDiffReport } from '@orvenix/model/board-diff'
import type { BoardRef } from '../../../data/connection/board-ref.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { ReadError } from '../../widgets/read-error.tsx'
import type { DiffTarget } from './diff-drawing.ts'
import { DiffColours } from './diff-legend.tsx'
import type { DiffDrawing, DiffMode } from './diff-report.ts'
import { useDiffDrawing } from './use-comparison.ts'

interface Props {
  board: BoardRef
  report: BoardDiffReport
  /** Another one for each report. */
  number: number
  drawing: DiffDrawing
  mode: DiffMode
  /** How much of the newer revision shows, in percent. */
  blend: number
  selection: DiffTarget | null
  onClear: () => void
}

/** The drawing of a comparison. */
export function DiffDrawingPane({ board, report, number, drawing, mode, blend, selection, onClear }: Props) {
  const { path, file, svg, found, sides } = useDiffDrawing({ board, report, drawing, mode, selection })
  // Without a path the state of the file is left aside here and below, and the pane goes on to the
  // drawing or the empty state.
  if (path && isUnreadable(file)) return <ReadError title="Could not load this comparison drawing" query={file} />
  if (path && file.isPending) return <Loading>Loading comparison…</Loading>
  if (!svg) {
    return (
      <EmptyState title="No SVG for this view">
        Comparison drawings use the selected revisions’ design data. Run Compare again to refresh this view.
      </EmptyState>
    )
  }
  // The key changes with the project, the path, the comparison and the selection. The number tells
  // two reports apart whose drawings have the same path. The blend is left out, so fading keeps
  // the key; at 30 percent the share is 0.3. A selection that has no shapes here is still named,
  // with a note, and can be cleared.
  return (
    <SvgViewer
      svg={sides?.from ?? svg}
      fade={sides ? { into: sides.to, share: blend / 100 } : undefined}
      viewKey={JSON.stringify([board.projectId, path, number, selection?.kind, selection?.id])}
      onPaper
      toolbar={
        <>
          {selection ? (
            <>
              <span role="status" className="max-w-60 flex-none truncate px-2 text-sm">
                {found ? `Selected ${selection.id}` : `${selection.id}: no geometry in this view`}
              </span>
              <Button variant="ghost" size="sm" onClick={onClear}>
                Clear selection
              </Button>
            </>
          ) : (
            <span className="truncate px-2 text-sm text-muted">Click a change to locate it</span>
          )}
          <div className="border-l border-line px-3 @max-6xl:hidden">
            <DiffColours mode={mode} />
          </div>
        </>
      }
    />
  )
}
