/*
 * Drives the menus and the tab bar in a real browser with true key presses and clicks, and checks
 * where the focus lands, what closes and where a menu stands. Small components inside the tests
 * hold the open state, so that a menu goes away when its onClose handler changes that state. The
 * steps of a test build on one another: each key goes to whatever the step before has left
 * focused.
 */
import { useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AnchoredMenu } from './anchored-menu.tsx'
import { ContextMenu, MenuItem } from './context-menu.tsx'
import { Tabs } from '../bars/tabs.tsx'
import { WorkspaceMenu } from './workspace-menu.tsx'

const item = (name: string) => page.getByRole('menuitem', { name })

test('a menu at the pointer stays inside the window and is walked through with the arrow keys', async () => {
  // Unlike the row "Pin", this handler doesn't close the menu, so the menu is still there for the
  // Escape at the end of the test.
  const archive = vi.fn<() => void>()
  function Chat() {
    const [place, setPlace] = useState<{ x: number; y: number } | null>(null)
    const close = () => setPlace(null)
    // The place given is the window's lower right corner, where a menu of any size would stick out
    // on both sides.
    return (
      <>
        <button onClick={() => setPlace({ x: innerWidth, y: innerHeight })}>Chat</button>
        {place && (
          <ContextMenu {...place} onClose={close}>
            <MenuItem onClick={close}>Pin</MenuItem>
            <MenuItem disabled>Branch</MenuItem>
            <MenuItem onClick={archive}>Archive</MenuItem>
          </ContextMenu>
        )}
      </>
    )
  }
  await render(<Chat />)
  await page.getByRole('button').click()
  const menu = page.getByRole('menu').element().getBoundingClientRect()
  // Moved back from the corner, the menu keeps 8 pixels to both edges, the same distance as EDGE
  // in popup.ts.
  expect([innerWidth - menu.right, innerHeight - menu.bottom]).toEqual([8, 8])
  await expect.element(item('Pin')).toHaveFocus()
  // "Branch" is disabled, so one step down leads from "Pin" to "Archive"; the next one goes round
  // the end, back to "Pin".
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('Archive')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('Pin')).toHaveFocus()
  // Up from the first row goes round to "Archive", which Enter then presses.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(archive).toHaveBeenCalledOnce()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button')).toHaveFocus()
})

test('a drop-down menu closes after a choice, but not after a press on a row that is off', async () => {
  const choose = vi.fn<() => void>()
  await render(
    <WorkspaceMenu label="Board">
      <button onClick={choose}>Status</button>
      <button disabled>Review</button>
    </WorkspaceMenu>,
  )
  const summary = document.querySelector('summary')!
  const menu = document.querySelector('details')!
  await userEvent.click(summary)
  // Without force, the click would wait for the disabled button to become enabled and time out.
  await userEvent.click(page.getByText('Review'), { force: true })
  expect(menu.open).toBe(true)
  await userEvent.click(page.getByText('Status'))
  expect(choose).toHaveBeenCalledOnce()
  expect(menu.open).toBe(false)
  expect(document.activeElement).toBe(summary)

  // The focus is on the summary after the choice, so Enter opens the menu again without the
  // pointer.
  await userEvent.keyboard('{Enter}{ArrowDown}')
  await expect.element(page.getByText('Status')).toHaveFocus()
  // Tab closes the menu and leaves the focus on its summary, rather than on a row that is now
  // hidden.
  await userEvent.keyboard('{Tab}')
  expect(menu.open).toBe(false)
  expect(document.activeElement).toBe(summary)
  // A typed letter moves the focus to the row that begins with it, here "s" for "Status".
  await userEvent.keyboard('{Enter}s')
  await expect.element(page.getByText('Status')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect(menu.open).toBe(false)
  await userEvent.click(summary)
  await userEvent.click(document.body, { position: { x: 300, y: 300 } })
  expect(menu.open).toBe(false)
})

test('a menu of choices starts at the chosen one and gives the focus back to its button', async () => {
  // Listens on the document while the menu is open, to show that the keys the menu handles don't
  // get through to the page's own shortcuts.
  const pageKeys = vi.fn<(event: KeyboardEvent) => void>()
  function Permissions() {
    const anchorRef = useRef<HTMLButtonElement>(null)
    const [open, setOpen] = useState(false)
    return (
      <>
        <button ref={anchorRef} onClick={() => setOpen(!open)}>
          Permissions
        </button>
        {open && (
          <AnchoredMenu
            {...{ anchorRef, reserve: 12, maxHeight: 300 }}
            align="start"
            label="Modes"
            onClose={() => setOpen(false)}
          >
            <MenuItem role="menuitemradio">Ask</MenuItem>
            <MenuItem role="menuitemradio" aria-checked>
              Full
            </MenuItem>
          </AnchoredMenu>
        )}
      </>
    )
  }
  await render(<Permissions />)
  const button = page.getByRole('button', { name: 'Permissions' })
  await button.click()
  // The chosen row has the focus although it is the second one; ArrowDown then goes round to
  // "Ask".
  await expect.element(page.getByRole('menuitemradio', { name: 'Full' })).toHaveFocus()
  document.addEventListener('keydown', pageKeys)
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('menuitemradio', { name: 'Ask' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  // Covers both ArrowDown and Escape, since the listener was added before either was pressed.
  expect(pageKeys).not.toHaveBeenCalled()
  // The document outlives this test, so a listener left on it would go on hearing the keys of
  // later ones.
  document.removeEventListener('keydown', pageKeys)
  await expect.element(button).toHaveFocus()
  await button.click()
  await userEvent.click(document.body, { position: { x: 300, y: 300 } })
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
})

test('of two menus, the upper one alone answers to Escape, and a press in it leaves the lower one open', async () => {
  function Layers() {
    const anchorRef = useRef<HTMLButtonElement>(null)
    // One state for both menus: "colors" keeps the lower menu mounted and adds the upper one, and
    // null removes both. Closing the upper menu therefore means going back to "layers".
    const [open, setOpen] = useState<'layers' | 'colors' | null>(null)
    return (
      <>
        <button ref={anchorRef} onClick={() => setOpen('layers')}>
          Layers
        </button>
        {open && (
          <AnchoredMenu
            {...{ anchorRef, reserve: 12, maxHeight: 300 }}
            align="start"
            label="Layers"
            onClose={() => setOpen(null)}
          >
            <MenuItem onClick={() => setOpen('colors')}>Front copper</MenuItem>
          </AnchoredMenu>
        )}
        {open === 'colors' && (
          <ContextMenu x={300} y={200} onClose={() => setOpen('layers')}>
            <p>Colour</p>
            <MenuItem>Red</MenuItem>
          </ContextMenu>
        )}
      </>
    )
  }
  await render(<Layers />)
  await page.getByRole('button').click()
  await item('Front copper').click()
  // This paragraph is no menu item, so the press chooses nothing. If the lower menu took it for a
  // press outside, its onClose would set null and both menus would be gone.
  await page.getByText('Colour').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(item('Red')).not.toBeInTheDocument()
  // The focus goes back to the row that opened the upper menu, so the second Escape reaches the
  // lower one.
  await expect.element(item('Front copper')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button')).toHaveFocus()
})

test('the arrow keys select the next tab, around the ends', async () => {
  const tabs = ['Library', 'Models', 'Exports'].map((label) => ({ id: label.toLowerCase(), label }))
  function Outputs() {
    // No tab has this id, so nothing is selected at first; the Tab key must still be able to reach
    // the first tab.
    const [tab, setTab] = useState('none of them')
    return <Tabs tabs={tabs} value={tab} onChange={setTab} />
  }
  await render(<Outputs />)
  await userEvent.tab()
  await expect.element(page.getByRole('tab', { name: 'Library' })).toHaveFocus()
  // Left from "Library" goes round to "Exports", which is focused and selected at once; right from
  // there goes round again.
  await userEvent.keyboard('{ArrowLeft}')
  const last = page.getByRole('tab', { name: 'Exports', selected: true })
  await expect.element(last).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent('Library')
})

test.each(['start', 'end'] as const)(
  'a drop-down menu that keeps to the %s of its button stays inside a phone’s window',
  async (align) => {
    // In so narrow a window, one of the two menus would run out whichever side it keeps to: the
    // right one with "start", the left one with "end".
    await page.viewport(390, 844)
    const menu = (label: string) => (
      <WorkspaceMenu label={label} align={align}>
        <button>Status</button>
      </WorkspaceMenu>
    )
    await render(
      <div className="flex justify-between">
        {menu('Left')}
        {menu('Right')}
      </div>,
    )
    for (const label of ['Left', 'Right']) {
      await userEvent.click(page.getByText(label))
      // Takes the first open menu in the document. In the second round that is the right one
      // because the press on "Right" has closed the left one.
      const { left, right } = document.querySelector('details[open] > div')!.getBoundingClientRect()
      expect([left >= 0, right <= innerWidth]).toEqual([true, true])
    }
  },
)
