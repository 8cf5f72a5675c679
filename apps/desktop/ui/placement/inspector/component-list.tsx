/*
 * Lists the parts that match the search and the shown side, and keeps the list's choice and the
 * board's selection in step. The store holds the only copy of the selection: the list draws it as
 * `chosen`, and choices go back through `selectParts`. Mouse clicks are caught before the list
 * sees them, while other choices arrive through the list's `onChoose` and `onOpen`. Both ways end
 * in `expanded` for a fresh choice or in `toggledSelection` for adding and dropping a part.
 */
import { counted } from '@orvenix/common/counted'
import { type MouseEvent, useLayoutEffect, useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { toggledSelection } from '../canvas/gesture.ts'
import type { PlacementPart } from '../geometry/board/session.ts'
import { expanded } from '../geometry/moves/units.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { listedParts, shownSession } from '../workspace/workspace-state.ts'

const keyOf = ({ id }: PlacementPart) => id
const textOf = ({ ref }: PlacementPart) => ref
const noTools = () => null

/** All parts, or those that were searched for. What is chosen here is selected on the board, with its whole group. */
export function ComponentList({ workspace }: { workspace: PlacementController }) {
  const { selectParts, set, view } = workspace
  const query = useStore(view, (state) => state.query)
  const side = useStore(view, (state) => state.side)
  const session = useStore(view, shownSession)
  // Filtering runs again only when the session, the side or the query changes, not on each change
  // of the selection.
  const parts = useMemo(() => listedParts(session, { side, query }), [session, side, query])
  const selection = useStore(view, (state) => state.selection)
  const listRef = useRef<HTMLDivElement>(null)
  // The details of what is selected come above the list and push it down: the row under the keyboard stays in sight.
  useLayoutEffect(() => {
    // `:focus-visible` limits this to a row whose focus the browser shows, as after a key press,
    // and 'nearest' scrolls only as far as needed, so a row already in sight doesn't jump.
    listRef.current?.querySelector(':focus-visible')?.scrollIntoView({ block: 'nearest' })
  }, [selection])

  // Takes the session from the store at the moment of the choice, not from the last render. The
  // `!` relies on a session being open.
  const choose = (ids: readonly string[]) => selectParts(expanded(shownSession(view.getState())!, ids))
  /** Rows between two clicks would be chosen otherwise, and groups only in part. */
  const onClick = (event: MouseEvent) => {
    // A click may land on the reference or the value inside a row, so the id is sought on the
    // nearest ancestor with `data-row`. Clicks beside the rows are left to the list.
    const id = (event.target as Element).closest<HTMLElement>('[data-row]')?.dataset['row']
    if (id === undefined) return
    // This handler runs in the capture phase, so stopping the event here keeps it from the list's
    // own click handling, which would otherwise change the selection a second time.
    event.stopPropagation()
    const isOneMore = event.shiftKey || event.ctrlKey || event.metaKey
    if (isOneMore) selectParts(toggledSelection(shownSession(view.getState())!, selection, id))
    else choose([id])
  }
  return (
    <section>
      <Input
        type="search"
        size="sm"
        before={<Icon name="search" width={14} height={14} aria-hidden />}
        aria-label="Search placement parts"
        placeholder="Find a reference or value…"
        value={query}
        onChange={({ target }) => set({ query: target.value })}
      />
      <p className="zq-hint mt-2">
        <span role="status">{counted(parts.length, 'component')}</span> · Shift-click to select several
      </p>
      <div ref={listRef} className="zq-placement-components" onClickCapture={onClick}>
        <List
          label="Components"
          items={parts}
          keyOf={keyOf}
          textOf={textOf}
          several
          chosen={selection}
          onChoose={(ids) => {
            const gone = selection.find((id) => !ids.includes(id))
            const isOneLess = gone !== undefined && ids.length === selection.length - 1
            // A dropped part must not go through `choose`: if R1 and R2 are a group and only R1 is
            // left in `ids`, `expanded` would bring R2 straight back. Toggling starts from the
            // part that went instead.
            if (isOneLess) selectParts(toggledSelection(shownSession(view.getState())!, selection, gone))
            else choose(ids)
          }}
          onOpen={({ id }) => choose([id])}
          tools={noTools}
          empty={<p className="zq-hint py-3">No components match this search.</p>}
        >
          {({ ref, value, footprint, locked, group, side }) => (
            <>
              <b className="zq-ref min-w-9 flex-none pr-2 font-medium">{ref}</b>
              <span className="truncate">{value || footprint}</span>
              <small>{locked ? 'Locked' : group ? 'Group' : side}</small>
            </>
          )}
        </List>
      </div>
    </section>
  )
}
