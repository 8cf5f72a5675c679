/*
 * Lays out the searchable parts list: a sticky bar with the toolbar and the visible headings, and
 * below it a region that scrolls sideways and holds the lines or a text on why there are none.
 * Filters live in the remembered view, and the lines come in already filtered. The visible
 * headings are hidden from screen readers, because the table of lines carries its own. Both
 * scrolling elements report to the same handler, as they are separate tables.
 */
import { type ComponentProps, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import type { PartsView } from '../../state/tables.ts'
import { BATCH_NOTE } from './batch-bar.tsx'
import { BomHead, BomWidths } from './bom-head.tsx'
import { BomTable } from './bom-table.tsx'
import { PartsToolbar } from './parts-toolbar.tsx'
import type { BomLines } from './use-bom-lines.ts'
import type { BomScroll } from './use-bom-scroll.ts'

interface Props extends Pick<ComponentProps<typeof BomTable>, 'edits' | 'toReveal' | 'onReveal' | 'highlighted'> {
  bom: BomLines
  /** Whether the last reading has failed. */
  hasFailed: boolean
  view: PartsView
  remember: (patch: Partial<PartsView>) => void
  scroll: BomScroll
}

/**
 * Pixels for one key press; a key that isn't listed gives undefined and is left alone.
 */
const SIDEWAYS: Record<string, number> = { ArrowLeft: -80, ArrowRight: 80 }

/** The lines, with their filters and headings in a bar that stays in view. */
export function BomResults({ bom, hasFailed, view, remember, scroll, ...table }: Props) {
  // All lines against those that pass the filters. The bar depends on the first, so the search
  // stays in reach when nothing matches.
  const { lines, shown, isFiltered, batch } = bom
  const { startRef, barRef, headRef, linesRef } = scroll.refs
  // Around the toolbar, whose input has no ref of its own here.
  const searchRef = useRef<HTMLDivElement>(null)
  // Each change of the query or the kinds goes through here, so the results are brought into view
  // after it. Opening the filters only calls remember and leaves the scroll position alone.
  const filter = (change: Partial<Pick<PartsView, 'query' | 'kinds'>>) => {
    remember(change)
    scroll.showResults()
  }
  // The button that was pressed is drawn only while a filter is on, so the focus moves to the
  // search field instead of getting lost.
  const clear = () => {
    filter({ query: '', kinds: [] })
    searchRef.current?.querySelector('input')?.focus()
  }
  return (
    <>
      <div ref={startRef} />
      {lines.length > 0 && (
        <div ref={barRef} data-testid="bom-filter" className="sticky top-0 z-1 bg-bg pt-2">
          <div ref={searchRef}>
            <PartsToolbar
              label="Search BOM"
              query={view.query}
              onQuery={(query) => filter({ query })}
              kinds={view.kinds}
              onKinds={(kinds) => filter({ kinds })}
              hasPcb
              open={view.filtersOpen}
              onOpenChange={(filtersOpen) => remember({ filtersOpen })}
            >
              <span role="status" className="text-sm text-muted">
                {shown.length} of {lines.length} lines
              </span>
              {isFiltered && (
                <Button variant="ghost" size="sm" onClick={clear}>
                  Clear filters
                </Button>
              )}
              <span id={BATCH_NOTE} className="zq-hint ml-auto">
                Planning only · CSV quantities stay per build
              </span>
            </PartsToolbar>
          </div>
          {shown.length > 0 && (
            <div
              ref={headRef}
              aria-hidden
              tabIndex={-1} // what scrolls would be a tab stop by itself
              className="zq-card @container mt-2 overflow-x-auto rounded-b-none border-b-0 [scrollbar-width:none]"
              onScroll={scroll.onTableScroll}
            >
              <table className="zq-table min-w-230 table-fixed">
                <BomWidths />
                <BomHead batch={batch} />
              </table>
            </div>
          )}
        </div>
      )}
      <div
        ref={linesRef}
        role="region"
        aria-label="Project BOM lines"
        tabIndex={0}
        className={
          shown.length > 0
            ? 'zq-card @container overflow-x-auto rounded-t-none border-t-0 -outline-offset-2'
            : 'zq-card mt-2'
        }
        onScroll={scroll.onTableScroll}
        onKeyDown={(event) => {
          const step = SIDEWAYS[event.key]
          // Keys pressed inside the table bubble up to here. Only when the region itself has the
          // focus do the arrows scroll it.
          if (!step || event.target !== event.currentTarget) return
          // Otherwise the browser's own scrolling would be added to the step.
          event.preventDefault()
          event.currentTarget.scrollBy({ left: step })
        }}
      >
        {shown.length > 0 ? (
          <BomTable {...table} lines={shown} batch={batch} />
        ) : (
          <div className="flex flex-col items-center gap-3 p-8 text-muted">
            <p>{emptyText(hasFailed, lines.length > 0)}</p>
            {isFiltered && <Button onClick={clear}>Show all parts</Button>}
          </div>
        )}
      </div>
    </>
  )
}

/**
 * Needed only when no line is shown. Failure is asked first, because an empty list after a failed
 * reading does not mean that the project has no parts.
 */
function emptyText(hasFailed: boolean, hasLines: boolean): string {
  if (hasFailed) return 'Parts could not be loaded. Use Retry above to read the design and hardware files again.'
  if (!hasLines) return 'No included parts are listed yet. Review Parts sources or choose Add hardware.'
  return 'No parts match your search or filters.'
}
