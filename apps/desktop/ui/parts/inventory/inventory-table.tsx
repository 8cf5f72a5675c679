/*
 * Lists stock items in a table and lets one unit at a time be taken or added. The columns are
 * fixed data whose cells hand the item, or a part of it, to small components. Quantity is the one
 * among them that writes: each row calls the mutation hook for itself and shows the error it gets
 * back beside its own buttons.
 */
import type { InventoryItem } from '@orvenix/model/core-answers'
import { useInventoryMutations } from '../../../data/accessors/cloud.ts'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Table } from '../../kit/lists/table.tsx'
import type { Column } from '../../kit/lists/table-columns.ts'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { cloudErrorMessage } from '../shopping/cloud-failure.ts'

const COLUMNS: readonly Column<InventoryItem>[] = [
  {
    id: 'photo',
    heading: 'Photo',
    hidesHeading: true,
    width: 60,
    // The first image stands for the item; an empty list gives undefined, and Photo then draws its
    // frame.
    cell: ({ images }) => <Photo url={images[0]?.url} />,
  },
  { id: 'item', heading: 'Item', cell: (item) => <Name item={item} /> },
  { id: 'quantity', heading: 'Qty', width: 'clamp(120px, 16cqw, 170px)', cell: (item) => <Quantity item={item} /> },
  { id: 'location', heading: 'Location', width: 'clamp(90px, 18cqw, 200px)', cell: ({ location }) => location },
  {
    id: 'tags',
    heading: 'Tags',
    width: 'clamp(90px, 24cqw, 420px)',
    cell: ({ tags }) => (
      <span className="flex flex-wrap gap-1">
        {tags.map((tag) => (
          <Badge key={tag}>{tag}</Badge>
        ))}
      </span>
    ),
  },
]

const keyOf = ({ id }: InventoryItem) => id
const textOf = ({ name }: InventoryItem) => name
const dataOf = ({ id }: InventoryItem) => ({ 'data-testid': `inventory-item-${id}` })

export const InventoryTable = ({ items }: { items: readonly InventoryItem[] }) => (
  <Table
    label="Parts inventory"
    className="@container max-h-full [&>table]:min-w-135"
    columns={COLUMNS}
    items={items}
    keyOf={keyOf}
    textOf={textOf}
    dataOf={dataOf}
  />
)

/**
 * Picture and empty frame have the same size, so rows line up with or without a photo. The alt
 * text is empty because the name stands in the next column.
 */
const Photo = ({ url }: { url: string | undefined }) =>
  url ? (
    <img src={url} alt="" loading="lazy" className="size-9 rounded-sm object-cover" />
  ) : (
    <span className="block size-9 rounded-sm border border-dashed border-border" />
  )

/**
 * Details that are missing leave no stray dots: an mpn of "X1", no manufacturer and the category
 * "Amplifier" give "X1 · Amplifier".
 */
const Name = ({ item: { name, mpn, manufacturer, category } }: { item: InventoryItem }) => (
  <span className="zq-lines">
    <Tooltip cut text={name}>
      <b className="block truncate">{name}</b>
    </Tooltip>
    <small>{[mpn, manufacturer, category].filter(Boolean).join(' · ')}</small>
  </span>
)

/** Always what the cloud has: it changes when the stock has been read again. */
function Quantity({ item: { id, quantity, unit } }: { item: InventoryItem }) {
  const { adjust } = useInventoryMutations()
  // Sends the difference, not the new total, so a number on screen that is out of date doesn't
  // overwrite what others have saved. Nothing is counted ahead here: from 1, "Use one" sends -1,
  // and the row shows 0 when the items come in again. Both buttons wait while a step is pending,
  // and "Use one" is also off at 0 or below.
  const step = (delta: number) => adjust.mutate({ itemId: id, delta })
  return (
    <span className="flex flex-wrap items-center gap-1">
      <IconButton title="Use one" size="xs" disabled={adjust.isPending || quantity <= 0} onClick={() => step(-1)}>
        <Icon name="minus" width={14} height={14} />
      </IconButton>
      <span aria-live="polite" className="min-w-8 text-center tabular-nums">
        {quantity}
      </span>
      <IconButton title="Add one" size="xs" disabled={adjust.isPending} onClick={() => step(1)}>
        <Icon name="plus" width={14} height={14} />
      </IconButton>
      <span className="truncate text-muted">{unit}</span>
      {adjust.error && (
        <span role="alert" className="basis-full text-sm wrap-anywhere whitespace-normal text-danger">
          {cloudErrorMessage(adjust.error)}
        </span>
      )}
    </span>
  )
}
