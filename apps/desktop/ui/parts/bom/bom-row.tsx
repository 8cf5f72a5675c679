import type { BomLine } from '@orvenix/model/bill-of-materials'
import { type ComponentProps, memo } from 'react'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useInnerStops } from '../../kit/lists/row-tools.tsx'
import { useTooltip } from '../../kit/tooltip.tsx'
import { isHardware } from './bom-lines.ts'
import { kindLabel, kindTone } from './part-kinds.ts'
import { QuantityField } from './quantity-field.tsx'

export interface LineEdits {
  setQuantity: (lineId: string, quantity: number) => void
  remove: (lineId: string) => void
}

interface Props {
  line: BomLine
  rowKey: string
  number: number
  /** Its index among the lines on show, also those that aren't drawn. */
  place: number
  batch: number | null
  /** Whether Tab stops here. */
  isStop: boolean
  isHighlighted: boolean
  /** Null while the hardware can't be edited. */
  edits: LineEdits | null
}

export const BomRow = memo(function BomRow({
  line,
  rowKey,
  number,
  place,
  batch,
  isStop,
  isHighlighted,
  edits,
}: Props) {
  const rowRef = useInnerStops<HTMLTableRowElement>(isStop)
  const { lineId, refs, name, footprint, kind, qty, mpn, sku } = line
  const own = isHardware(line) && lineId && edits ? { lineId, edits } : null
  return (
    <tr
      ref={rowRef}
      data-testid={`bom-row-${refs[0] ?? lineId}`}
      data-row={rowKey}
      tabIndex={isStop ? 0 : -1}
      aria-rowindex={place + 2} // the head is the first
      className={isHighlighted ? 'bg-selected' : undefined}
    >
      <td className="text-muted tabular-nums">{number}</td>
      <td>
        <Tipped text={refs.join(' ')} cut className="zq-ref line-clamp-2">
          {refs.join(' ')}
        </Tipped>
      </td>
      <td className="text-base wrap-anywhere">
        <Tipped text={footprint || name}>{name}</Tipped>
      </td>
      <td>
        <Tipped
          text={isHardware(line) ? 'Off-board part' : 'Component mounted on the PCB'}
          className="zq-badge -my-0.5"
          data-tone={kindTone(kind)}
        >
          {kindLabel(kind)}
        </Tipped>
      </td>
      <td className="py-0 text-end tabular-nums">
        {own ? (
          <QuantityField
            label={`Quantity for ${refs[0] ?? name}`}
            value={qty}
            onChange={(quantity) => own.edits.setQuantity(own.lineId, quantity)}
          />
        ) : (
          qty.toLocaleString()
        )}
      </td>
      <td className="text-end font-medium tabular-nums">{batch === null ? '—' : (qty * batch).toLocaleString()}</td>
      <td className="zq-ref pl-8 wrap-anywhere">
        {mpn || <span className="text-muted">—</span>}
        {sku && <span className="block font-sans text-xs text-muted">Saved supplier ID: {sku}</span>}
      </td>
      <td className="py-0">
        {own && (
          <IconButton size="xs" title={`Remove ${refs[0] ?? name}`} onClick={() => own.edits.remove(own.lineId)}>
            <Icon name="trash" width={14} height={14} />
          </IconButton>
        )}
      </td>
    </tr>
  )
})

/** A text with a tooltip. The usual wrapper would be felt in each of some thousand lines. */
function Tipped({ text, cut = false, ...rest }: ComponentProps<'span'> & { text: string; cut?: boolean }) {
  const [tip, label] = useTooltip({ text, cut })
  return (
    <>
      <span {...rest} {...tip} />
      {label}
    </>
  )
}
