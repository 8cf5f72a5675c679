/*
 * Draws the search field and the filter button of a parts view, with the row of kind filters below
 * when it is open. Query and kinds belong to the caller: the controls report the new value and
 * show it once it comes back as a prop. Whether the filters show can be left to the toolbar or
 * controlled from outside. PartFilters is exported too and can stand without the toolbar.
 */
import { type ReactNode, useRef, useState } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { kindFilterLabel, PART_KINDS } from './part-kinds.ts'

interface KindsProps {
  /** Names what is searched. */
  label: string
  /**
   * The kinds to show; an empty list means no filter, and "All parts" is then pressed.
   */
  kinds: readonly string[]
  /**
   * Gets the whole new selection, not the change: with "pcb" chosen, a click on "motor" passes
   * both, and a second click on "motor" passes "pcb" alone.
   */
  onKinds: (kinds: string[]) => void
  /** Whether there are parts on boards, too. */
  hasPcb: boolean
}

interface Props extends KindsProps {
  query: string
  onQuery: (query: string) => void
  /** Whether the kinds show. Without it the toolbar keeps that for itself. */
  open?: boolean
  /**
   * Goes together with open: if open is given alone, clicks change the toolbar's own state, which
   * is not read then.
   */
  onOpenChange?: (open: boolean) => void
  children?: ReactNode
}

export function PartsToolbar({ label, query, onQuery, kinds, onKinds, hasPcb, children, ...given }: Props) {
  const [ownOpen, setOwnOpen] = useState(false)
  // The defaults apply to undefined alone, so a caller's false keeps the filters closed instead of
  // handing control back to the toolbar.
  const { open = ownOpen, onOpenChange = setOwnOpen } = given
  const inputRef = useRef<HTMLInputElement>(null)
  // Shown on the button, which also stays pressed while it is above zero, so a filter in force is
  // noticeable with the row closed.
  const active = kinds.length
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Input
          ref={inputRef}
          type="search"
          size="sm"
          className="w-80 max-w-full [&_::-webkit-search-cancel-button]:hidden"
          aria-label={label}
          placeholder={hasPcb ? 'Search name, reference or part number…' : 'Search motors, displays or hardware…'}
          value={query}
          onChange={({ target }) => onQuery(target.value)}
          before={<Icon name="search" width={14} height={14} aria-hidden />}
          after={
            query && (
              <IconButton
                size="xs"
                title={hasPcb ? 'Clear BOM search' : 'Clear library search'}
                onClick={() => {
                  onQuery('')
                  // The clear button disappears with the query. Without this the keyboard focus
                  // would be lost along with it.
                  inputRef.current?.focus()
                }}
              >
                <Icon name="close" width={14} height={14} />
              </IconButton>
            )
          }
        />
        <Tooltip text="Filter parts">
          <Button
            variant="ghost"
            size="sm"
            className="min-w-8 px-1.5"
            aria-label={active > 0 ? `Filter parts · ${active} active` : 'Filter parts'}
            aria-expanded={open}
            aria-pressed={open || active > 0}
            onClick={() => onOpenChange(!open)}
          >
            <Icon name="filter" width={16} height={16} aria-hidden />
            {active > 0 && active}
          </Button>
        </Tooltip>
        {children}
      </div>
      {open && <PartFilters {...{ label, kinds, onKinds, hasPcb }} />}
    </>
  )
}

export function PartFilters({ label, kinds, onKinds, hasPcb }: KindsProps) {
  const boxRef = useRef<HTMLDivElement>(null)
  // The hook gets the group's element by ref, and its key handler sits on the group, so key
  // presses on the buttons reach it by bubbling.
  const onKeyDown = useRovingFocus(boxRef)
  // "pcb" is left out where there are no board parts to filter; the order of PART_KINDS is kept.
  const offered = PART_KINDS.filter((kind) => hasPcb || kind !== 'pcb')
  return (
    <div
      ref={boxRef}
      role="group"
      aria-label={`${label} categories`}
      className="mt-2 flex flex-wrap gap-1"
      onKeyDown={onKeyDown}
    >
      <Button size="sm" variant="ghost" aria-pressed={kinds.length === 0} onClick={() => onKinds([])}>
        All parts
      </Button>
      {offered.map((kind) => (
        <Button
          key={kind}
          size="sm"
          variant="ghost"
          aria-pressed={kinds.includes(kind)}
          onClick={() => onKinds(kinds.includes(kind) ? kinds.filter((other) => other !== kind) : [...kinds, kind])}
        >
          {kindFilterLabel(kind)}
        </Button>
      ))}
    </div>
  )
}
