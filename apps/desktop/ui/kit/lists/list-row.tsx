/*
 * Draws one row in one of two shapes. Without tools the row is itself the option or tree item that
 * takes the focus; with tools it is a list item around a button, and the tools stand beside that
 * button. What identifies the row goes on the outer element in both shapes, while what concerns
 * focus and looks moves to the button.
 */
import { type CSSProperties, memo, type ReactNode } from 'react'
import { Icon } from '../icon.tsx'
import { RowTools } from './row-tools.tsx'
import type { ItemRow } from './tree-rows.ts'

interface Props<T> {
  row: ItemRow<T>
  role: 'list' | 'tree' | 'listbox'
  /** Whether Tab stops here. */
  isStop: boolean
  /** Absent where nothing can be chosen. */
  isChosen: boolean | undefined
  /**
   * Should be the same function from render to render, like `tools` and `dataOf`: a new one makes
   * the memo draw the row again.
   */
  content: (item: T) => ReactNode
  tools: ((item: T) => ReactNode) | undefined
  dataOf: ((item: T) => object) | undefined
}

function PlainListRow<T>({ row, role, isStop, isChosen, content, tools, dataOf }: Props<T>) {
  const { item, key, level, isOpen } = row
  // `dataOf` is spread first, so it can't replace `data-row`, by which rows are found and
  // measured.
  const place = {
    ...dataOf?.(item),
    'data-row': key,
    'aria-level': level,
    'aria-posinset': row.position,
    'aria-setsize': row.size,
  }
  // Levels count from 1 but depth from 0: a row at level 3 gets `--depth` 2.
  const main = {
    className: 'zq-row',
    tabIndex: isStop ? 0 : -1,
    'aria-expanded': isOpen,
    style: level === undefined ? undefined : ({ '--depth': level - 1 } as CSSProperties),
  }
  const shown = (
    <>
      {level !== undefined && <Fold isOpen={isOpen} />}
      {content(item)}
    </>
  )
  if (!tools) {
    return (
      <div {...place} {...main} role={role === 'tree' ? 'treeitem' : 'option'} aria-selected={isChosen}>
        {shown}
      </div>
    )
  }
  return (
    <div {...place} role="listitem" className="zq-tool-row">
      <button {...main} type="button" aria-pressed={isChosen}>
        {shown}
      </button>
      <RowTools isStop={isStop}>{tools(item)}</RowTools>
    </div>
  )
}

/** One that has not changed isn't drawn again while the list scrolls. */
export const ListRow = memo(PlainListRow) as typeof PlainListRow

function Fold({ isOpen }: { isOpen: boolean | undefined }) {
  // As wide as the arrow, so that names on one level line up whether or not they can be unfolded.
  if (isOpen === undefined) return <span className="w-3.5 flex-none" />
  const name = isOpen ? 'chevronDown' : 'chevronRight'
  return <Icon name={name} width={14} height={14} className="flex-none text-muted" data-fold aria-hidden />
}
