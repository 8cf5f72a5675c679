import type { ComponentProps, KeyboardEvent } from 'react'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

type ItemProps = ComponentProps<'button'> & {
  /** Makes the row one of several, of which one is chosen. */
  selected?: boolean
}

/** A row of the composer's menus. Its title is a tooltip. */
export function Item({ selected, title, children, ...rest }: ItemProps) {
  return (
    <Tooltip text={title} className="flex">
      <button
        {...rest}
        type="button"
        role={selected === undefined ? 'menuitem' : 'menuitemradio'}
        aria-checked={selected}
        className="zq-menu-item"
      >
        <span className="min-w-0 flex-1 wrap-anywhere">{children}</span>
        {selected && <Icon name="check" width={16} height={16} className="flex-none" aria-hidden />}
      </button>
    </Tooltip>
  )
}

export const MenuChevron = ({ open }: { open: boolean }) => (
  <Icon
    name={open ? 'chevronDown' : 'chevronRight'}
    width={16}
    height={16}
    className="flex-none text-muted"
    aria-hidden
  />
)

/** The arrow keys that open and close a row's section. */
export function expansionKeys({ key }: KeyboardEvent, setOpen: (open: boolean) => void): void {
  if (key === 'ArrowRight') setOpen(true)
  if (key === 'ArrowLeft') setOpen(false)
}
