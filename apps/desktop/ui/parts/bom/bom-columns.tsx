/*
 * Describes the parts list column by column, as data: each entry holds a heading, a width and a
 * function that draws one cell from a BomEntry. The headings, the column widths and the cells of a
 * row all come from mapping over this one array, so its order is the order on screen and the two
 * tables stay aligned. Data comes in through the entry, and changes go out through its edits, by
 * line id.
 */
import type { BomLine } from '@orvenix/model/bill-of-materials'
import type { ComponentProps } from 'react'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { Column } from '../../kit/lists/table-columns.ts'
import { useTooltip } from '../../kit/popups/tooltip.tsx'
import { isHardware } from './bom-lines.ts'
import { kindLabel, kindTone } from './part-kinds.ts'
import { QuantityField } from './quantity-field.tsx'

export interface LineEdits {
  setQuantity: (lineId: string, quantity: number) => void
  remove: (lineId: string) => void
}

export interface BomEntry {
  line: BomLine
  /** As it counts in the whole list. */
  number: number
  /** How many builds are planned; null while that isn't known. */
  batch: number | null
  /** Null while the hardware can't be edited. */
  edits: LineEdits | null
}

/**
 * A heading may depend on the batch, so whoever draws it has to call it when it isn't a string.
 */
interface BomColumn extends Pick<Column<BomEntry>, 'id' | 'hidesHeading' | 'isNumber' | 'cell'> {
  heading: string | ((batch: BomEntry['batch']) => string)
  /** The heading in full, for those who hear it. */
  name?: string
  /** Columns without one take the rest. */
  width?: number | string
  /** Keeps away from the numbers before it. */
  isInset?: boolean
  /** Of its cells. */
  className?: string
}

export const BOM_COLUMNS: readonly BomColumn[] = [
  {
    id: 'number',
    heading: '#',
    name: 'Row number',
    width: 64,
    className: 'text-muted tabular-nums',
    cell: ({ number }) => number,
  },
  {
    id: 'refs',
    heading: 'Ref',
    width: 'clamp(130px, 40cqw - 240px, 340px)', // of the list, once the parts have their room
    // Clamped to two lines; the tooltip holds all the references.
    cell: ({ line: { refs } }) => (
      <Tipped text={refs.join(' ')} cut className="zq-ref line-clamp-2">
        {refs.join(' ')}
      </Tipped>
    ),
  },
  {
    id: 'part',
    heading: 'Part',
    className: 'text-base wrap-anywhere',
    // Hardware added from its file has no footprint, so its tooltip falls back to the name.
    cell: ({ line: { footprint, name } }) => <Tipped text={footprint || name}>{name}</Tipped>,
  },
  {
    id: 'kind',
    heading: 'Type',
    width: 100,
    cell: ({ line }) => (
      <Tipped
        text={isHardware(line) ? 'Off-board part' : 'Component mounted on the PCB'}
        className="zq-badge -my-0.5"
        data-tone={kindTone(line.kind)}
      >
        {kindLabel(line.kind)}
      </Tipped>
    ),
  },
  {
    id: 'quantity',
    heading: 'Per build',
    width: 90,
    isNumber: true,
    className: 'py-0',
    cell: ({ line, edits }) => {
      const { lineId, refs, name, qty } = line
      // Only hardware with an id gets a field, and only while edits are allowed. Lines from a
      // board stay plain text, as there is no id to save a change under.
      if (!edits || !lineId || !isHardware(line)) return qty.toLocaleString()
      return (
        <QuantityField
          label={`Quantity for ${refs[0] ?? name}`}
          value={qty}
          onChange={(quantity) => edits.setQuantity(lineId, quantity)}
        />
      )
    },
  },
  {
    id: 'batch',
    heading: (batch) => (batch === null ? 'Batch quantity' : `For ${batch.toLocaleString()} builds`),
    width: 120,
    isNumber: true,
    className: 'font-medium',
    // Four per build and a batch of 250 make 1,000. Without a valid batch a dash stands here, not
    // a zero.
    cell: ({ line, batch }) => (batch === null ? '—' : (line.qty * batch).toLocaleString()),
  },
  {
    id: 'partNumber',
    heading: 'Part number',
    width: 190,
    isInset: true,
    className: 'zq-ref wrap-anywhere',
    // An empty part number counts as none and shows the dash.
    cell: ({ line: { mpn, sku } }) => (
      <>
        {mpn || <span className="text-muted">—</span>}
        {sku && <span className="block font-sans text-xs text-muted">Saved supplier ID: {sku}</span>}
      </>
    ),
  },
  {
    id: 'actions',
    heading: 'Actions',
    hidesHeading: true,
    width: 48,
    className: 'py-0',
    cell: ({ line, edits }) => {
      const { lineId, refs, name } = line
      // The same condition as for the quantity field, so a line can be removed exactly where it
      // can be edited.
      if (!edits || !lineId || !isHardware(line)) return null
      return (
        <IconButton size="xs" title={`Remove ${refs[0] ?? name}`} onClick={() => edits.remove(lineId)}>
          <Icon name="trash" width={14} height={14} />
        </IconButton>
      )
    },
  },
]

/** A text with a tooltip. The usual wrapper would be felt in each of some thousand lines. */
function Tipped({ text, cut = false, ...rest }: ComponentProps<'span'> & { text: string; cut?: boolean }) {
  // Cells are plain functions that the row calls, so the hook needs this component to live in. The
  // tooltip's props come last and win over the caller's.
  const [tip, label] = useTooltip({ text, cut })
  return (
    <>
      <span {...rest} {...tip} />
      {label}
    </>
  )
}
