/*
 * Sorts items by a chosen column and draws them as a grid in which only part of the rows need to
 * exist in the DOM. `items` become `shown` in display order, then `rows` with their keys and
 * texts; both have the same indices, and these are what the hooks, the drawing and the callbacks
 * exchange. `useRows` decides at which row Tab stops, and `useDrawnRows` keeps that row drawn
 * besides those in view. Keys pressed in the body come to the table's own handler first, which
 * passes on what it has no use for.
 */
import { Fragment, type KeyboardEvent, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { cn } from '../cn.ts'
import { NoRows } from './list-state.tsx'
import type { RowsProps } from './row-list.tsx'
import { TableHead } from './table-head.tsx'
import { TableRow } from './table-row.tsx'
import { type Column, nextOrder, type SortOrder, sorted } from './table-columns.ts'
import { useDrawnRows } from './use-drawn-rows.ts'
import { useRows } from './use-rows.ts'

interface Props<T> extends RowsProps<T> {
  /** Names the table for who can't see it. */
  label: string
  columns: readonly Column<T>[]
  items: readonly T[]
  /**
   * Has to be unique among the items: the key finds the row in the DOM and in `chosen`, and a
   * lookup stops at the first match.
   */
  keyOf: (item: T) => string
  /** What is typed to find the row. */
  textOf: (item: T) => string
}

/**
 * Things compared by columns. Tab stops at one row, arrow keys and letters move, and lead from the first row to the
 * headings. It scrolls where its height is limited, else with what is around it.
 */
export function Table<T>(props: Props<T>) {
  const { label, columns, items, keyOf, textOf, chosen, several, dataOf, className, ref } = props
  const { onChoose, onOpen, onMenu } = props
  const [order, setOrder] = useState<SortOrder>()
  // A `columns` array made anew at each drawing would sort again each time, and renew `rows` with
  // it.
  const shown = useMemo(() => sorted(items, columns, order), [items, columns, order])
  const rows = useMemo(() => shown.map((item) => ({ key: keyOf(item), text: textOf(item) })), [shown, keyOf, textOf])

  // The callbacks stay undefined where the owner gave none, since the row handling asks for them:
  // without `onOpen`, Enter chooses.
  const { bodyRef, stop, focusRow, handlers } = useRows<HTMLTableSectionElement>({
    rows,
    chosen,
    several,
    onChoose,
    onOpen: onOpen && ((index) => onOpen(shown[index]!)),
    onMenu: onMenu && ((index, at) => onMenu(shown[index]!, at)),
  })
  // With rows of 30 px, 10 to 19 in view and the stop at 2, the gaps are 60 px before row 2 and
  // 210 px before row 10.
  const { drawn, rest } = useDrawnRows(bodyRef, rows, stop)
  useImperativeHandle(ref, () => ({ focusRow }))

  const headRef = useRef<HTMLTableSectionElement>(null)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const row = event.target as HTMLElement
    const isRow = row.matches('[data-row]')
    const target =
      isRow && event.key === 'ArrowUp' && stop === 0
        ? headRef.current?.querySelector<HTMLElement>('button')
        : isRow && event.key === 'Enter' && !onOpen && !onChoose
          ? row.querySelector<HTMLElement>('input, select, textarea, button')
          : null
    // The default is prevented because Enter could otherwise go on to press the button that has
    // just got the focus.
    target?.focus()
    if (target) event.preventDefault()
    else handlers.onKeyDown(event)
  }

  return (
    <div className={cn('zq-card min-h-0 w-full overflow-auto', className)}>
      <table
        role="grid"
        aria-label={label}
        aria-rowcount={rows.length + 1}
        aria-multiselectable={several}
        className="zq-table table-fixed"
      >
        <colgroup>
          {columns.map(({ id, width }) => (
            <col key={id} style={{ width }} />
          ))}
        </colgroup>
        <TableHead
          ref={headRef}
          columns={columns}
          order={order}
          onSort={(column) => setOrder(nextOrder(order, column))}
          onLeave={() => rows[stop] && focusRow(rows[stop].key)}
        />
        <tbody ref={bodyRef} {...handlers} onKeyDown={onKeyDown}>
          {drawn.map(({ index, gap }) => {
            const { key } = rows[index]!
            return (
              <Fragment key={key}>
                {gap > 0 && <Gap height={gap} />}
                <TableRow
                  rowKey={key}
                  place={index}
                  item={shown[index]!}
                  columns={columns}
                  isStop={index === stop}
                  isChosen={chosen?.includes(key)}
                  dataOf={dataOf}
                />
              </Fragment>
            )
          })}
          {rest > 0 && <Gap height={rest} />}
        </tbody>
      </table>
      {rows.length === 0 && <NoRows {...props} />}
    </div>
  )
}

/** In place of rows that aren't drawn. */
export const Gap = ({ height }: { height: number }) => (
  <tr aria-hidden className="pointer-events-none" style={{ height }} />
)
