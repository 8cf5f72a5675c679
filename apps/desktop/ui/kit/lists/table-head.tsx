/*
 * Draws the headings of a table and lets keys move among those that sort. It keeps no state: a
 * press reports the column's id, and the order comes back as a prop that sets the arrow and
 * `aria-sort`. The buttons are out of the Tab order, so the focus gets to them by script.
 */
import type { KeyboardEvent, Ref } from 'react'
import { Icon } from '../icon.tsx'
import { tabDestination } from '../focus/tab-stops.ts'
import type { Column, SortOrder } from './table-columns.ts'

interface Props<T> {
  columns: readonly Column<T>[]
  order: SortOrder | undefined
  onSort: (column: string) => void
  /** Down leads back to the rows. */
  onLeave: () => void
  ref: Ref<HTMLTableSectionElement>
}

/** Its buttons are reached from the first row: the table has one tab stop. */
export function TableHead<T>({ columns, order, onSort, onLeave, ref }: Props<T>) {
  // Sits on the `thead` and gets the keys that bubble up from its buttons.
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const buttons = [...event.currentTarget.querySelectorAll('button')]
    // Counts buttons, not columns: where only the second of two columns sorts, its button has
    // index 0.
    const target = tabDestination(event.key, buttons.indexOf(event.target as HTMLButtonElement), buttons.length)
    if (target !== undefined) buttons[target]?.focus()
    else if (event.key === 'ArrowDown') onLeave()
    else return
    // Reached only when the key was used, so that it doesn't scroll as well. Others returned
    // before: Enter still presses the button and Tab still moves on.
    event.preventDefault()
  }
  return (
    <thead ref={ref} onKeyDown={onKeyDown}>
      <tr aria-rowindex={1}>
        {columns.map(({ id, heading, hidesHeading, isNumber, compare }) => {
          // Undefined for all but the sorted column, which leaves out both the attribute and the
          // arrow.
          const direction = order?.column === id ? (order.isDescending ? 'descending' : 'ascending') : undefined
          return (
            <th key={id} scope="col" aria-sort={direction} className={isNumber ? 'text-end' : undefined}>
              {compare ? (
                <button type="button" tabIndex={-1} onClick={() => onSort(id)}>
                  {heading}
                  {direction && (
                    <Icon
                      name="arrowUp"
                      width={12}
                      height={12}
                      className={direction === 'descending' ? 'rotate-180' : undefined}
                      aria-hidden
                    />
                  )}
                </button>
              ) : (
                <span className={hidesHeading ? 'sr-only' : undefined}>{heading}</span>
              )}
            </th>
          )
        })}
      </tr>
    </thead>
  )
}
