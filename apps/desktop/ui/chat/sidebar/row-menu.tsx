import { type MouseEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { ContextMenu, MenuItem } from '../../kit/popups/context-menu.tsx'

interface Point {
  x: number
  y: number
}

interface Entry {
  label: string
  onClick: () => void
  danger?: boolean
}

/** Where a button's menu belongs: below the button. */
export function belowButton({ currentTarget }: MouseEvent): Point {
  const { left, bottom } = currentTarget.getBoundingClientRect()
  return { x: left, y: bottom + 4 }
}

/** Where the pointer is; a button that was pressed by a key has its menu below it. */
export const atPointer = (event: MouseEvent): Point =>
  event.type === 'click' && event.detail === 0 ? belowButton(event) : { x: event.clientX, y: event.clientY }

/** The menu of a row in the sidebar. */
export function useRowMenu(entries: readonly Entry[]) {
  const [place, setPlace] = useState<Point | null>(null)
  const close = () => setPlace(null)
  const choose = (entry: Entry) => () => {
    flushSync(close) // gives the focus back to the row, for the dialog that may open now to do the same
    entry.onClick()
  }
  return {
    isOpen: place !== null,
    open: setPlace,
    menu: place && (
      <ContextMenu {...place} onClose={close}>
        {entries.map((entry) => (
          <MenuItem key={entry.label} danger={entry.danger} onClick={choose(entry)}>
            {entry.label}
          </MenuItem>
        ))}
      </ContextMenu>
    ),
  }
}
