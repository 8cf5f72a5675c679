import { memo } from 'react'
import { cn } from '../../kit/cn.ts'
import { useInnerStops } from '../../kit/lists/row-tools.tsx'
import { BOM_COLUMNS, type BomEntry } from './bom-columns.tsx'

interface Props extends BomEntry {
  rowKey: string
  /** Its index among the lines on show, also those that aren't drawn. */
  place: number
  /** Whether Tab stops here. */
  isStop: boolean
  isHighlighted: boolean
}

export const BomRow = memo(function BomRow({ rowKey, place, isStop, isHighlighted, ...entry }: Props) {
  const rowRef = useInnerStops<HTMLTableRowElement>(isStop)
  const { refs, lineId } = entry.line
  return (
    <tr
      ref={rowRef}
      data-testid={`bom-row-${refs[0] ?? lineId}`}
      data-row={rowKey}
      tabIndex={isStop ? 0 : -1}
      aria-rowindex={place + 2} // the head is the first
      className={isHighlighted ? 'bg-selected' : undefined}
    >
      {BOM_COLUMNS.map(({ id, isNumber, isInset, className, cell }) => (
        <td key={id} className={cn(isNumber && 'text-end tabular-nums', isInset && 'pl-8', className)}>
          {cell(entry)}
        </td>
      ))}
    </tr>
  )
})
