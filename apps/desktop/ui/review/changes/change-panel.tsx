/*
 * Lists the changes of a comparison by kind and lets one of them be selected. The panel keeps no
 * selection of its own: it comes in as a prop, and a click hands a target or null to the callback,
 * after which the owner renders the panel anew. The frame holds the title, a hint and the footer,
 * while a memoized group draws the rows of each kind.
 */
import { memo, type ReactNode, type Ref, useRef } from 'react'
import { Badge } from '../../kit/marks.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { type ChangeGroup, isSameTarget } from './change-groups.ts'
import type { DiffTarget } from './diff-drawing.ts'

/**
 * The most rows that a group shows. Of 45 changes 40 get a row, "+5 more" stands below them, and
 * the badge still says 45.
 */
const LISTED = 40

interface Selecting {
  selection: DiffTarget | null
  onSelect: (target: DiffTarget | null) => void
}

interface Props extends Selecting {
  id: string
  panelRef: Ref<HTMLElement>
  /** Names the two revisions. */
  title: string
  groups: readonly ChangeGroup[]
  footer: ReactNode
}

/** What has changed, beside the drawing in which a click shows it. */
export function ChangePanel({ id, panelRef, title, groups, selection, onSelect, footer }: Props) {
  const bodyRef = useRef<HTMLDivElement>(null)
  // The ref and the key handler sit on the body, so one handler serves the rows of all groups, and
  // keys pressed in the footer beside it don't reach it.
  const onKeyDown = useRovingFocus(bodyRef, { isColumn: true })
  // With a tabIndex of -1 the panel can be focused from code but is no stop for the Tab key.
  return (
    <aside
      ref={panelRef}
      id={id}
      aria-label="Revision changes"
      tabIndex={-1}
      className="zq-panel w-72 flex-none overflow-y-auto border-l border-border bg-panel @max-3xl:w-full @max-3xl:max-h-1/2 @max-3xl:border-t @max-3xl:border-l-0"
    >
      <header className="zq-head">
        <Tooltip cut text={title} className="min-w-0">
          <h2 className="truncate text-base">{title}</h2>
        </Tooltip>
      </header>
      <div ref={bodyRef} className="zq-body min-h-40 flex-1 px-1.5" onKeyDown={onKeyDown}>
        <p className="zq-hint px-2.5">
          {groups.length > 0
            ? 'Click a change to highlight and zoom. Click again or press Esc to clear.'
            : 'No part or net changes in this comparison. This does not check electrical rules or manufacturing readiness.'}
        </p>
        {groups.map((group) => (
          <DiffGroup key={group.title} {...group} selection={selection} onSelect={onSelect} />
        ))}
      </div>
      <footer className="pb-(--zq-foot-room,12px)">{footer}</footer>
    </aside>
  )
}

/** The changes of one kind. It stands still while the drawing fades from one revision to the other. */
const DiffGroup = memo(function DiffGroup({ title, tone, items, selection, onSelect }: ChangeGroup & Selecting) {
  // Memo compares each prop by identity. The items, the selection and the callback must therefore
  // stay the same objects while only the blend changes; an inline callback from above would undo
  // it.
  return (
    <section className="mt-2.5">
      <h3 className="flex items-center gap-2 px-2.5 text-sm font-medium">
        <Badge tone={tone}>{items.length}</Badge>
        {title}
      </h3>
      <div className="mt-0.5 [--zq-row:26px]">
        {items.slice(0, LISTED).map(({ label, target }) => {
          // A click on the selected row sends null, which clears the selection. All targets in a
          // group are of one kind, so the id is enough as a key as long as no change is listed
          // twice.
          const isSelected = isSameTarget(target, selection)
          return (
            <button
              key={target.id}
              type="button"
              className="zq-row"
              aria-label={`Highlight ${label}`}
              aria-pressed={isSelected}
              onClick={() => onSelect(isSelected ? null : target)}
            >
              <Tooltip cut text={label} className="min-w-0">
                <span className="zq-ref block truncate">{label}</span>
              </Tooltip>
            </button>
          )
        })}
        {items.length > LISTED && <p className="px-2.5 py-1 text-sm text-muted">{`+${items.length - LISTED} more`}</p>}
      </div>
    </section>
  )
})
