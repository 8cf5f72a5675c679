import { memo } from 'react'
import { useInnerStops } from './row-tools.tsx'
import type { Column } from './table-columns.ts'

interface Props<T> {
  rowKey: string
  /** Its index among all rows, also those that aren't drawn. */
  place: number
  item: T
  columns: readonly Column<T>[]
  /** Whether Tab stops here. */
  isStop: boolean
  /** Absent where nothing can be chosen. */
  isChosen: boolean | undefined
  dataOf: ((item: T) => object) | undefined
}

function PlainTableRow<T>({ rowKey, place, item, columns, isStop, isChosen, dataOf }: Props<T>) {
  const rowRef = useInnerStops<HTMLTableRowElement>(isStop)
  return (
    <tr
      {...dataOf?.(item)}
      ref={rowRef}
      data-row={rowKey}
      tabIndex={isStop ? 0 : -1}
      aria-rowindex={place + 2} // the head is the first
      aria-selected={isChosen}
      className="scroll-mt-8" // or the head would lie over it
    >
      {columns.map(({ id, isNumber, cell }) => (
        <td key={id} className={isNumber ? 'text-end tabular-nums' : undefined}>
          {cell(item)}
        </td>
      ))}
    </tr>
  )
}

/** One that has not changed isn't drawn again while the table scrolls. */
export const TableRow = memo(PlainTableRow) as typeof PlainTableRow
