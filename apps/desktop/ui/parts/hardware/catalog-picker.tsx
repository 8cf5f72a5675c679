/*
 * Shows the off-board library in a dialog, where parts can be searched, narrowed by kind and added
 * to the project. Typing or choosing kinds changes the state here, from which the hits and their
 * count follow. Adding and showing are left to the owner, whose inUse set decides whether a row
 * offers a plus or a check with a way to the line in the project.
 */
import { OFFBOARD_CATALOG, type OffboardCatalogPart } from '@orvenix/model/offboard-parts'
import { useMemo, useRef, useState } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { Column } from '../../kit/lists/table-columns.ts'
import { Table } from '../../kit/lists/table.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { searchOffboardCatalog } from './catalog-search.ts'
import { kindLabel, kindTone } from '../bom/part-kinds.ts'
import { PartsToolbar } from '../bom/parts-toolbar.tsx'

interface Props {
  open: boolean
  onClose: () => void
  /** The parts of the library that the project has already. */
  inUse: ReadonlySet<string>
  canAdd: boolean
  /** Resolves to whether the part was added. */
  onAdd: (catalogId: string) => Promise<boolean>
  /** Leads to the part in the project's list. */
  onShow: (catalogId: string) => void
}

/** What was searched for stays from one opening to the next. */
export function CatalogPicker({ open, onClose, inUse, canAdd, onAdd, onShow }: Props) {
  // The search is held here and not inside the dialog, so it lasts as long as this component stays
  // mounted, whatever open says.
  const [query, setQuery] = useState('')
  const [kinds, setKinds] = useState<string[]>([])
  const boxRef = useRef<HTMLDivElement>(null)
  // The limit is the size of the whole library because the search would otherwise stop at 20
  // parts, before the kinds are looked at: a matching motor in 21st place would be lost. The kinds
  // are filtered here since the search itself takes a single kind, while several can be chosen. No
  // chosen kind means that all of them pass.
  const hits = useMemo(
    () =>
      searchOffboardCatalog(query, { limit: OFFBOARD_CATALOG.length }).filter(
        ({ kind }) => kinds.length === 0 || kinds.includes(kind),
      ),
    [query, kinds],
  )

  // After a part was added, the focus goes to the first input of the box, because the pressed
  // button is disabled once inUse holds the part. Waiting for a frame lets the dialog be drawn
  // first, and the optional steps cover a dialog that has closed meanwhile. If nothing was added,
  // the focus stays where it is.
  const add = async (catalogId: string) => {
    if (!(await onAdd(catalogId))) return
    requestAnimationFrame(() => boxRef.current?.querySelector('input')?.focus())
  }
  const columns: Column<OffboardCatalogPart>[] = [
    {
      id: 'type',
      heading: 'Type',
      width: 110,
      cell: ({ kind }) => <Badge tone={kindTone(kind)}>{kindLabel(kind)}</Badge>,
    },
    { id: 'part', heading: 'Part', cell: ({ name }) => <span className="text-base">{name}</span> },
    {
      id: 'mpn',
      heading: 'Part number',
      width: 150,
      // A part without a part number shows a dash, and its tooltip gives the library's id instead.
      cell: ({ id, mpn }) => (
        <Tooltip text={mpn || id}>
          <span className="zq-ref">{mpn || '—'}</span>
        </Tooltip>
      ),
    },
    {
      id: 'add',
      heading: 'Add',
      hidesHeading: true,
      width: 120,
      // The ghost button looks the same in each row, so screen readers skip its visible text and
      // hear the part's name instead. It works even when canAdd is false, which blocks only the
      // adding.
      cell: ({ id, name }) => (
        <span className="-my-1.5 flex items-center justify-end gap-1">
          {inUse.has(id) && (
            <Tooltip text="Show in project parts">
              <Button variant="ghost" size="sm" onClick={() => onShow(id)}>
                <span aria-hidden>In BOM</span>
                <span className="sr-only">Show {name} in project parts</span>
              </Button>
            </Tooltip>
          )}
          <IconButton
            size="sm"
            data-testid={`offboard-hit-${id}`}
            title={inUse.has(id) ? `${name} is already in BOM — edit its quantity in project parts` : `Add ${name}`}
            aria-label={inUse.has(id) ? `${name} — already in BOM` : `Add ${name}`}
            disabled={!canAdd || inUse.has(id)}
            onClick={() => void add(id)}
          >
            <Icon name={inUse.has(id) ? 'check' : 'plus'} width={16} height={16} />
          </IconButton>
        </span>
      ),
    },
  ]

  return (
    <Dialog open={open} title="Add project parts" onClose={onClose} className="w-[780px]">
      <div ref={boxRef} data-testid="offboard-picker" className="flex min-h-0 flex-col gap-3">
        <div>
          <h3 className="flex items-baseline gap-2 font-semibold">
            Add off-board parts
            <span className="text-sm font-normal text-muted">{hits.length} available</span>
          </h3>
          <p className="text-muted">
            Choose motors, displays and hardware. Quantities are edited in the project parts list.
          </p>
        </div>
        <div>
          <PartsToolbar
            label="Search off-board library"
            query={query}
            onQuery={setQuery}
            kinds={kinds}
            onKinds={setKinds}
            hasPcb={false}
          />
        </div>
        <Table
          label="Off-board library"
          className="h-96"
          columns={columns}
          items={hits}
          keyOf={idOf}
          textOf={nameOf}
          empty={<p className="p-6 text-center text-muted">No library matches.</p>}
        />
        <div className="zq-actions">
          <Button onClick={onClose}>Done</Button>
        </div>
      </div>
    </Dialog>
  )
}

/**
 * These two stand outside the component, so the table gets the same functions on each render.
 */
const idOf = ({ id }: OffboardCatalogPart) => id
const nameOf = ({ name }: OffboardCatalogPart) => name
