/*
 * Drives lists, trees and tables in a real browser with keys and clicks, and reads the result from
 * the roles, ARIA attributes and `data-row` keys in the document. Choice and open folders are held
 * by small components around them, as the lists only report changes. Since few of the rows are
 * drawn and scrolling may settle later, checks of position poll.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { List } from './list.tsx'
import { Tree } from './tree.tsx'
import { Table } from './table.tsx'
import type { Column } from './table-columns.ts'

/**
 * Serves as key, text and content. One function for all renders keeps the memo in `List` from
 * building 10,000 rows anew each time.
 */
const itself = (name: string) => name
/**
 * Even indexes give R and odd ones C: R0, C1, R2. The two names set below are the only ones with U
 * and X, so one letter finds exactly that row.
 */
const PARTS = Array.from({ length: 10_000 }, (_, index) => `${'RC'[index % 2]}${index}`)
PARTS[400] = 'U400'
PARTS[5001] = 'X5001'

/** Every tenth part has a second line. */
const partRow = (name: string) => (
  <span className="zq-lines">
    {name}
    {name.endsWith('0') && <small>Locked, with a saved supplier ID</small>}
  </span>
)

/**
 * The choice lives here and goes back in as `chosen`; without that round trip no row would ever
 * show as chosen.
 */
function Parts({ parts = PARTS, onOpen }: { parts?: readonly string[]; onOpen?: (name: string) => void }) {
  const [chosen, setChosen] = useState<string[]>([])
  return (
    <List
      label="Parts"
      className="h-60"
      items={parts}
      keyOf={itself}
      textOf={itself}
      several
      chosen={chosen}
      onChoose={setChosen}
      onOpen={onOpen}
    >
      {partRow}
    </List>
  )
}

/**
 * The word boundary keeps `C1` from matching `C11`, while a second line may still follow the name.
 */
const part = (name: string) => page.getByRole('option', { name: new RegExp(`^${name}\\b`) })
/**
 * Sees only rows that are drawn, in their order on the page and not in the order of choosing. The
 * test that uses it therefore has just six rows.
 */
const chosen = () =>
  [...document.querySelectorAll<HTMLElement>('[aria-selected="true"]')].map((row) => row.dataset['row'])
/**
 * The list box doesn't scroll itself, its parent does. The row must lie wholly within that frame,
 * give or take a pixel for rounding.
 */
const isInView = (name: string) => {
  const frame = document.querySelector('[role="listbox"]')!.parentElement!.getBoundingClientRect()
  const row = part(name).element().getBoundingClientRect()
  return row.top >= frame.top - 1 && row.bottom <= frame.bottom + 1
}

test('keys reach every one of 10,000 rows, of which few are drawn', async () => {
  const onOpen = vi.fn<(name: string) => void>()
  await render(<Parts onOpen={onOpen} />)
  await userEvent.tab()
  await expect.element(part('R0')).toHaveFocus()

  await userEvent.keyboard('{End}')
  await expect.element(part('C9999')).toHaveFocus()
  await expect.poll(() => isInView('C9999')).toBe(true)
  await expect.element(part('C9999')).toHaveAttribute('aria-posinset', '10000')
  // Leaves the last row but stays near the end, so the search for `x` has to go around past row 0
  // to reach index 5001.
  await userEvent.keyboard('{PageUp}{ArrowUp}')
  await userEvent.keyboard('x{Enter}')
  await expect.element(part('X5001')).toHaveFocus()
  await expect.poll(() => isInView('X5001')).toBe(true)
  expect(onOpen.mock.lastCall).toEqual(['X5001'])
  // Only the rows in view, 12 beyond each end and the one that is the tab stop need to be there.
  expect(document.querySelectorAll('[role="option"]').length).toBeLessThan(80)

  // Scrolls far away from the focused row. It must stay in the document all the same, as an
  // element that is removed loses the focus and the keys would have nowhere to go.
  document.querySelector('[role="listbox"]')!.parentElement!.scrollTop = 0
  await expect.element(part('R2')).toBeVisible()
  await expect.element(part('X5001')).toHaveFocus()
})

test('a row that goes away leaves the focus to the next one, and the rows in view stay there', async () => {
  const { rerender } = await render(<Parts />)
  await userEvent.tab()
  // `u` leads to U400 at index 400, and Down to C401.
  await userEvent.keyboard('u{ArrowDown}')
  await expect.element(part('C401')).toHaveFocus()
  await expect.poll(() => isInView('C401')).toBe(true)
  // R402 moves up to index 401, the place of the row that went.
  await rerender(<Parts parts={PARTS.filter((name) => name !== 'C401')} />)
  await expect.element(part('R402')).toHaveFocus()

  const top = () => Math.round(part('R402').element().getBoundingClientRect().top)
  const before = top()
  // Two new rows and the returning C401 push R402 from index 401 to 404. The scroll position has
  // to follow, or it would move down by three rows.
  await rerender(<Parts parts={['New 1', 'New 2', ...PARTS]} />)
  await expect.element(part('C401')).toBeVisible()
  await expect.poll(() => Math.abs(top() - before)).toBeLessThan(40)
  await expect.element(part('R402')).toHaveFocus()
})

test('several rows are chosen with Shift, Ctrl and Space', async () => {
  await render(<Parts parts={PARTS.slice(0, 6)} />)
  await userEvent.click(part('C1'))
  // The click on C1 begins the range, and Shift with Down twice stretches it to C3.
  await userEvent.keyboard('{Shift>}{ArrowDown}{ArrowDown}{/Shift}')
  expect(chosen()).toEqual(['C1', 'R2', 'C3'])
  // Ctrl adds C5 to the three. The arrows then move only the focus, from C5 over R4 to C3, where
  // Space takes C3 out again.
  await userEvent.click(part('C5'), { modifiers: ['Control'] })
  await userEvent.keyboard('{ArrowUp}{ArrowUp} ')
  expect(chosen()).toEqual(['C1', 'R2', 'C5'])
  // A plain click drops the earlier choice and begins a new range at R0.
  await userEvent.click(part('R0'))
  await userEvent.click(part('R2'), { modifiers: ['Shift'] })
  expect(chosen()).toEqual(['R0', 'C1', 'R2'])
  await userEvent.keyboard('{Escape}')
  expect(chosen()).toEqual([])
  // Escape left the focus on R2. Down leads to C3, and the new range starts there: one that still
  // began at R0 would give R0 to R2.
  await userEvent.keyboard('{ArrowDown}{Shift>}{ArrowUp}{/Shift}')
  expect(chosen()).toEqual(['R2', 'C3'])
  // The focus is on R2 and goes to C3, while all six rows stay chosen.
  await userEvent.keyboard('{Control>}a{/Control}{ArrowDown}')
  expect(chosen()).toHaveLength(6)
  await expect.element(part('C3')).toHaveFocus()
})

test('a tree is opened, entered and left with Right and Left', async () => {
  const FILES: Record<string, string[]> = { docs: ['wiring.png'], exports: [] }
  // Gives undefined for what is no folder, and an empty array for the folder `exports`.
  const filesIn = (name: string) => FILES[name]
  function Files() {
    // Folding empties the whole set, which is enough here, as `docs` is the only folder that gets
    // opened.
    const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
    return (
      <Tree
        label="Files"
        roots={['docs', 'exports', 'board']}
        keyOf={itself}
        textOf={itself}
        childrenOf={filesIn}
        open={open}
        onFold={(name, isOpen) => setOpen(new Set(isOpen ? [...open, name] : []))}
      >
        {itself}
      </Tree>
    )
  }
  await render(<Files />)
  const file = (name: string) => page.getByRole('treeitem', { name })
  await userEvent.tab()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(file('docs')).toHaveAttribute('aria-expanded', 'true')
  // The first Right only unfolded `docs`; the second enters it.
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(file('wiring.png')).toHaveFocus()
  await expect.element(file('wiring.png')).toHaveAttribute('aria-level', '2')
  // The first Left goes from the file to its folder, the second folds that, which removes the
  // file's row.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.element(file('docs')).toHaveFocus()
  await expect.element(file('wiring.png')).not.toBeInTheDocument()
})

test('a table is sorted by its headings, and Enter leads into its fields', async () => {
  const columns: Column<string>[] = [
    { id: 'name', heading: 'Part', cell: itself },
    {
      id: 'quantity',
      heading: 'Per build',
      width: 120,
      // Sorts by length of name: Nut 3, Screw 5, Washer 6.
      compare: (a, b) => a.length - b.length,
      cell: (name) => <input aria-label={`Quantity of ${name}`} defaultValue={name.length} />,
    },
  ]
  await render(
    <Table label="Hardware" columns={columns} items={['Screw', 'Nut', 'Washer']} keyOf={itself} textOf={itself} />,
  )
  const rows = () => [...document.querySelectorAll<HTMLElement>('tbody [data-row]')].map((row) => row.dataset['row'])
  await userEvent.tab()
  // Up from the first row leads to the headings. Only `Per build` has a `compare` and so a button,
  // which Enter presses.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(rows()).toEqual(['Nut', 'Screw', 'Washer'])
  await expect.element(page.getByRole('columnheader', { name: 'Per build' })).toHaveAttribute('aria-sort', 'ascending')
  await userEvent.keyboard('{Enter}')
  expect(rows()).toEqual(['Washer', 'Screw', 'Nut'])
  // Down returns to the rows and `w` finds Washer. Without an `onOpen`, Enter is free to lead into
  // the row's field.
  await userEvent.keyboard('{ArrowDown}w{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Quantity of Washer' })).toHaveFocus()
  // Washer is now the first row, so the fields of Screw and Nut come after it. Tab passes them by,
  // because only the current row's controls are tab stops.
  await userEvent.tab()
  expect(document.activeElement?.closest('table')).toBeNull()
})
