import { Fragment, type ReactNode, type Ref, useImperativeHandle } from 'react'
import { cn } from '../cn.ts'
import { ListRow } from './list-row.tsx'
import { type ListState, NoRows } from './list-state.tsx'
import type { ItemRow } from './tree-rows.ts'
import { useDrawnRows } from './use-drawn-rows.ts'
import { type Point, useRows } from './use-rows.ts'

export interface ListHandle {
  /** Brings a row into view and focuses it. */
  focusRow: (key: string) => void
}

/** What lists, trees and tables have in common. */
export interface RowsProps<T> extends ListState {
  chosen?: readonly string[] | undefined
  /** Gets the keys of all rows that are chosen then. */
  onChoose?: ((keys: string[]) => void) | undefined
  /** Whether several rows can be chosen. */
  several?: boolean
  onOpen?: ((item: T) => void) | undefined
  /** A right click on a row, or the menu key. */
  onMenu?: ((item: T, at: Point) => void) | undefined
  /** For the elements of the rows, such as `data-testid`. */
  dataOf?: (item: T) => Record<`data-${string}`, string | number | undefined>
  className?: string
  ref?: Ref<ListHandle>
}

/** What lists and trees have in common. */
export interface ListProps<T> extends RowsProps<T> {
  /** Names the list for who can't see it. */
  label: string
  keyOf: (item: T) => string
  /** What is typed to find the row. */
  textOf: (item: T) => string
  /** The content of a row: an icon, a name, in `zq-lines` with a second line, a `small` for its kind. */
  children: (item: T) => ReactNode
  /** Small buttons at the end of a row. */
  tools?: (item: T) => ReactNode
}

interface Props<T> extends Omit<ListProps<T>, 'keyOf' | 'textOf'> {
  rows: readonly ItemRow<T>[]
  isTree?: boolean
  onFold?: (item: T, isOpen: boolean) => void
}

/**
 * The rows of a list or tree, of which only those in view are drawn. Rows with tools are items of a plain list, with
 * buttons: the roles of list boxes and trees allow none.
 */
export function RowList<T>(props: Props<T>) {
  const { label, rows, isTree = false, children, tools, chosen, several, dataOf, className, ref } = props
  const { onChoose, onOpen, onFold, onMenu } = props
  const { bodyRef, stop, focusRow, handlers } = useRows<HTMLDivElement>({
    rows,
    chosen,
    several,
    onChoose,
    onOpen: onOpen && ((index) => onOpen(rows[index]!.item)),
    onFold: onFold && ((index, isOpen) => onFold(rows[index]!.item, isOpen)),
    onMenu: onMenu && ((index, at) => onMenu(rows[index]!.item, at)),
  })
  const { drawn, rest } = useDrawnRows(bodyRef, rows, stop)
  useImperativeHandle(ref, () => ({ focusRow }))

  const role = tools ? 'list' : isTree ? 'tree' : 'listbox'
  return (
    <div className={cn('min-h-0 overflow-y-auto', className)}>
      {rows.length === 0 && <NoRows {...props} />}
      <div
        ref={bodyRef}
        role={role}
        aria-label={label}
        aria-multiselectable={(!tools && several) || undefined}
        hidden={rows.length === 0}
        {...handlers}
      >
        {drawn.map(({ index, gap }) => {
          const row = rows[index]!
          return (
            <Fragment key={row.key}>
              {gap > 0 && <div role="presentation" style={{ height: gap }} />}
              <ListRow
                row={row}
                role={role}
                isStop={index === stop}
                isChosen={chosen?.includes(row.key)}
                content={children}
                tools={tools}
                dataOf={dataOf}
              />
            </Fragment>
          )
        })}
        {rest > 0 && <div role="presentation" style={{ height: rest }} />}
      </div>
    </div>
  )
}
