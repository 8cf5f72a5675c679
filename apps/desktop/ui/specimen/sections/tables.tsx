/*
 * Renders the specimen section for Table through two wrappers: one shows parts with editable and
 * sortable cells, the other shows findings that can be chosen. Both get constant data from this
 * module, and each wrapper instance holds its own state, so an edit or a choice in one table
 * doesn't reach another. The parts table is also mounted with 10,000 generated rows, and the
 * findings table with no rows, once empty and once loading.
 */
import { compareReferences } from '@orvenix/common/collate'
import { useMemo, useState } from 'react'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Input } from '../../kit/fields/field.tsx'
import type { ListState } from '../../kit/lists/list-state.tsx'
import { Table } from '../../kit/lists/table.tsx'
import type { Column } from '../../kit/lists/table-columns.ts'
import { Badge } from '../../kit/marks.tsx'
import { Section } from '../section.tsx'

interface Line {
  reference: string
  part: string
  quantity: number
  partNumber?: string
  isHardware?: boolean
}

/**
 * The rows cover the cases of the cells: R4 has no part number and shows a dash, and H1 is
 * hardware and gets an input for its quantity.
 */
const LINES: Line[] = [
  { reference: 'C1', part: '10u', quantity: 1, partNumber: 'GRM21BR61A106KE19L' },
  { reference: 'J1', part: 'USB-C', quantity: 1, partNumber: 'TYPE-C-31-M-17' },
  { reference: 'R10', part: '1k', quantity: 3, partNumber: '0603WAF1001T5E' },
  { reference: 'R4', part: '5k1', quantity: 12 },
  { reference: 'H1', part: 'M2 × 6 mm screw', quantity: 4, isHardware: true },
]

/**
 * The number counts down from 10,000 to 1, which keeps each reference unique though the six
 * letters repeat: index 0 gives R10000, index 1 gives C9999 and the last one D1. Indexes 0, 9, 18
 * and so on get the long name, and index 15 gets the quantity 105 % 100 = 5.
 */
const MANY_LINES = Array.from({ length: 10_000 }, (_, index): Line => ({
  reference: `${'RCLDQU'[index % 6]}${10_000 - index}`,
  part: index % 9 ? '100n' : 'A long name that needs more than one line in a column as narrow as this one is',
  quantity: (index * 7) % 100,
}))

/**
 * Serves as the key of a row as well as its text, so references must be unique within one table.
 */
const referenceOf = ({ reference }: Line) => reference

function PartsTable({ label, lines }: { label: string; lines: readonly Line[] }) {
  // Holds only what has been typed, by reference. A line without an entry shows its own quantity,
  // and the lines passed in are never changed.
  const [quantities, setQuantities] = useState<Record<string, number>>({})
  // The quantity cell closes over `quantities`, so the columns must be rebuilt after each edit.
  // With a stale closure the input would show the old value, and the next edit would spread an old
  // record and lose the others.
  const columns = useMemo(
    (): Column<Line>[] => [
      {
        id: 'reference',
        heading: 'Ref',
        width: 90,
        // Plain string order would put R10 before R4, because 1 sorts before 4.
        compare: (a, b) => compareReferences(a.reference, b.reference),
        cell: ({ reference }) => <span className="zq-ref">{reference}</span>,
      },
      { id: 'part', heading: 'Part', cell: ({ part }) => part },
      {
        id: 'type',
        heading: 'Type',
        width: 110,
        cell: ({ isHardware }) => (
          <Badge tone={isHardware ? 'warning' : 'neutral'}>{isHardware ? 'Fastener' : 'On PCB'}</Badge>
        ),
      },
      {
        id: 'quantity',
        heading: 'Per build',
        width: 100,
        isNumber: true,
        compare: (a, b) => a.quantity - b.quantity,
        // Only hardware can be edited. Clearing the input gives Number('') = 0, which the fallback
        // turns into 1.
        cell: ({ reference, quantity, isHardware }) =>
          isHardware ? (
            <Input
              data-size="sm"
              className="-my-2 w-16 text-end"
              inputMode="decimal"
              aria-label={`Quantity of ${reference}`}
              value={quantities[reference] ?? quantity}
              onChange={({ target }) => setQuantities({ ...quantities, [reference]: Number(target.value) || 1 })}
            />
          ) : (
            quantity
          ),
      },
      {
        id: 'number',
        heading: 'Part number',
        width: 190,
        cell: ({ partNumber }) => (partNumber ? <span className="zq-ref">{partNumber}</span> : '—'),
      },
    ],
    [quantities],
  )
  return (
    <Table
      label={label}
      className="max-h-72"
      columns={columns}
      items={lines}
      keyOf={referenceOf}
      textOf={referenceOf}
    />
  )
}

interface Finding {
  id: string
  severity: 'error' | 'warning'
  type: string
  description: string
}

const FINDINGS: Finding[] = [
  {
    id: '1',
    severity: 'error',
    type: 'shorting_items',
    description: 'Items shorting two nets (Net-(J2-Pad1) and GND)',
  },
  { id: '2', severity: 'warning', type: 'silk_overlap', description: 'Silkscreen overlap' },
  {
    id: '3',
    severity: 'error',
    type: 'clearance',
    description: 'Clearance violation (required 0.2 mm; actual 0.071 mm)',
  },
]

/**
 * These cells read no state, so one array serves all renders and needs no memo.
 */
const FINDING_COLUMNS: Column<Finding>[] = [
  {
    id: 'severity',
    heading: 'Severity',
    width: 100,
    // Ascending order puts errors first only because "error" comes before "warning" in the
    // alphabet; another severity would be sorted by its name too.
    compare: (a, b) => a.severity.localeCompare(b.severity),
    cell: ({ severity }) => <Badge tone={severity === 'error' ? 'danger' : 'warning'}>{severity}</Badge>,
  },
  { id: 'type', heading: 'Type', width: 150, cell: ({ type }) => <span className="zq-ref">{type}</span> },
  { id: 'description', heading: 'Description', cell: ({ description }) => description },
]

const findingId = ({ id }: Finding) => id
const findingText = ({ description }: Finding) => description

/**
 * The list state is spread last, so `empty` and `loading` reach the table unchanged. Each instance
 * starts with finding 3 chosen, an id that matches no row where the findings are empty.
 */
function FindingsTable({ label, findings, ...state }: ListState & { label: string; findings: readonly Finding[] }) {
  const [chosen, setChosen] = useState(['3'])
  return (
    <Table
      label={label}
      columns={FINDING_COLUMNS}
      items={findings}
      keyOf={findingId}
      textOf={findingText}
      several
      chosen={chosen}
      onChoose={setChosen}
      {...state}
    />
  )
}

export default function Tables() {
  return (
    <Section
      title="Tables"
      note="The head stays, numbers end at the right, and a heading that sorts is a button: Up leads to it from the first row."
    >
      <FindingsTable label="Findings" findings={FINDINGS} />
      <PartsTable label="Bill of materials" lines={LINES} />
      <PartsTable label="10,000 lines" lines={MANY_LINES} />
      <div className="grid w-full grid-cols-2 gap-4">
        <FindingsTable
          label="Table without rows"
          findings={[]}
          empty={<EmptyState title="No findings match these filters">Clear the filters to see the others.</EmptyState>}
        />
        <FindingsTable label="Table that loads" findings={[]} loading="Reading the report…" />
      </div>
    </Section>
  )
}
