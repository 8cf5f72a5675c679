import { type MouseEvent, type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { ContextMenu } from '../kit/context-menu.tsx'

interface Point {
  x: number
  y: number
}

/** Where a button's menu belongs: below the button. */
export function belowButton({ currentTarget }: MouseEvent): Point {
  const { left, bottom } = currentTarget.getBoundingClientRect()
  return { x: left, y: bottom + 4 }
}

/** Where the pointer is; a button that was pressed by a key has its menu below it. */
export const atPointer = (event: MouseEvent): Point =>
  event.type === 'click' && event.detail === 0 ? belowButton(event) : { x: event.clientX, y: event.clientY }

/** The menu of a row. Each item closes it first, so that a dialog that it opens gives the focus back to the row. */
export function useRowMenu(items: ReactNode) {
  const [place, setPlace] = useState<Point | null>(null)
  const close = () => setPlace(null)
  return {
    isOpen: place !== null,
    open: setPlace,
    menu: place && (
      <ContextMenu {...place} onClose={close}>
        <div className="contents" onClickCapture={() => flushSync(close)}>
          {items}
        </div>
      </ContextMenu>
    ),
  }
}
