import {
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { CheckFinding, filterCheckFindings } from '../../../data/inspections/check-reports.ts'
import { cn } from '../../kit/cn.ts'
import type { ListHandle } from '../../kit/lists/row-list.tsx'
import { Table } from '../../kit/lists/table.tsx'
import type { Column } from '../../kit/lists/table-columns.ts'
import { Badge } from '../../kit/marks.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { CheckFindingDetails, CheckFindingItem } from './check-finding-details.tsx'
import { partOfItem, severityTone } from './finding-words.ts'
import type { SelectedFinding } from './selected-finding.ts'

type Entry = ReturnType<typeof filterCheckFindings>[number]

interface Props {
  projectId: string
  /** The findings to show, each with its place among all of them. */
  entries: readonly Entry[]
  /** The attribute that holds this place on each row. */
  rowAttribute: `data-${string}`
  /** What the rule that was broken is called. */
  typeHeading: string
  /** Whether they come from several reports. */
  showsSource?: boolean
  /** Whether they show in a dialog, which gives the focus to its first field by itself. */
  inDialog: boolean
  selected: SelectedFinding | null
  onSelect: (row: number | null) => void
  /** What the details say of a finding without items. */
  noItems: string
  /** What can be done with an item of the selected finding, which may belong to a part. */
  itemAction: (itemIndex: number, part: string | undefined) => ReactNode
}

const keyOf = ({ index }: Entry) => String(index)
const textOf = ({ finding }: Entry) => finding.description

const SOURCE: Column<Entry> = {
  id: 'source',
  heading: 'Src',
  width: 56,
  cell: ({ finding }) => finding.source.toUpperCase(),
}

/** Where it is narrower, the type stands below the description. */
const ROOM_FOR_TYPES = 600

const columnsFor = (typeHeading: string, showsSource: boolean, isNarrow: boolean): Column<Entry>[] => [
  ...(showsSource ? [SOURCE] : []),
  { id: 'severity', heading: 'Severity', width: 92, cell: ({ finding }) => <Severity finding={finding} /> },
  ...(isNarrow ? [] : [{ id: 'type', heading: typeHeading, width: 190, cell: Type }]),
  {
    id: 'description',
    heading: 'Description',
    cell: (entry) => (
      <>
        <Description finding={entry.finding} />
        {isNarrow && <Type {...entry} />}
      </>
    ),
  },
]

const Type = ({ finding }: Entry) => <span className="zq-ref block truncate">{finding.type}</span>

const Severity = ({ finding }: { finding: CheckFinding }) => (
  <Badge tone={severityTone(finding)}>{finding.severity}</Badge>
)

/**
 * Many findings are worded alike: what they are about tells them apart. An excluded one is settled: the designer has looked
 * at it and accepts it.
 */
const Description = ({ finding: { description, items, excluded } }: { finding: CheckFinding }) => (
  <span className={cn('block truncate', excluded && 'text-muted')}>
    {excluded && <Badge className="me-2">Excluded</Badge>}
    {description}
    {items.map((item, index) => (
      <span key={index} className="text-muted">
        {' · '}
        {item.description}
      </span>
    ))}
  </span>
)

/** The findings of a check, with the details of the selected one beside them. */
export function FindingsTable({ projectId, entries, inDialog, selected, onSelect, ...props }: Props) {
  const { rowAttribute, typeHeading, showsSource = false } = props
  const tableRef = useRef<ListHandle>(null)
  const [boxRef, isNarrow] = useIsNarrow()
  const columns = useMemo(() => columnsFor(typeHeading, showsSource, isNarrow), [typeHeading, showsSource, isNarrow])
  const dataOf = useCallback(({ index }: Entry) => ({ [rowAttribute]: index }), [rowAttribute])
  const chosen = useMemo(() => (selected ? [String(selected.row)] : []), [selected])

  const returnTo = useEffectEvent((row: number) => {
    const { activeElement, body } = document
    const isFree = inDialog || !activeElement || activeElement === body
    if (isFree && isActiveProject(projectId)) tableRef.current?.focusRow(String(row))
  })
  const returnRow = selected?.isReturn ? selected.row : null
  useEffect(() => {
    if (returnRow !== null) returnTo(returnRow)
  }, [returnRow])

  const close = () => {
    if (selected) tableRef.current?.focusRow(String(selected.row))
    onSelect(null)
  }
  return (
    <div
      ref={boxRef}
      className="flex min-h-64 flex-1 gap-3 @max-2xl:min-h-96 @max-2xl:flex-col @max-2xl:[&>aside]:w-full"
    >
      <Table
        ref={tableRef}
        label="Saved findings"
        className="min-w-0 flex-1"
        columns={columns}
        items={entries}
        keyOf={keyOf}
        textOf={textOf}
        dataOf={dataOf}
        chosen={chosen}
        onChoose={([key]) => onSelect(key === undefined ? null : Number(key))}
      />
      {selected && (
        <CheckFindingDetails key={selected.row} onClose={close}>
          <Details {...props} finding={selected.finding} />
        </CheckFindingDetails>
      )}
    </div>
  )
}

function useIsNarrow() {
  const ref = useRef<HTMLDivElement>(null)
  const [isNarrow, setNarrow] = useState(false)
  useLayoutEffect(() => {
    const box = ref.current
    if (!box) return undefined
    const sizes = new ResizeObserver(() => setNarrow(box.clientWidth < ROOM_FOR_TYPES))
    sizes.observe(box)
    return () => sizes.disconnect()
  }, [])
  return [ref, isNarrow] as const
}

function Details({
  finding,
  showsSource,
  noItems,
  itemAction,
}: Pick<Props, 'showsSource' | 'noItems' | 'itemAction'> & { finding: CheckFinding }) {
  const { source, severity, description, items, excluded } = finding
  return (
    <>
      <Badge tone={severityTone(finding)}>{showsSource ? `${source.toUpperCase()} · ${severity}` : severity}</Badge>
      {excluded && <Badge className="ms-1.5">Excluded</Badge>}
      <p className="mt-2 font-semibold wrap-anywhere">{description}</p>
      {excluded && <p className="zq-hint mt-1">Accepted by the designer in the board’s settings.</p>}
      {items.length === 0 && <p className="zq-hint mt-2">{noItems}</p>}
      {items.map((item, index) => (
        <CheckFindingItem key={index} index={index} {...item}>
          {itemAction(index, partOfItem(item.description))}
        </CheckFindingItem>
      ))}
    </>
  )
}
