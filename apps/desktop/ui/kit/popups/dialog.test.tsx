/*
 * Runs dialogs in a browser and checks where the focus is and who gets a key: while a dialog is
 * open, while something lies over it, and after it has gone. The tests draw a small page, use it
 * by pointer and keyboard, and wait for the focus where it may move only after the drawing. Where
 * a dialog has to change from outside, the same tree is drawn again with other props, so that it
 * stays the same instance. The last test measures widths instead.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Button } from '../button.tsx'
import { ContextMenu, MenuItem } from './context-menu.tsx'
import { Dialog, type DialogProps } from './dialog.tsx'
import { Input } from '../fields/field.tsx'

/** A button that opens a dialog, as screens have it. */
function Opening({ name, ...rest }: { name: string } & Partial<DialogProps>) {
  // Each opening has its own state, so one can be nested in another; `rest` comes last in the
  // dialog, so a test can replace its props.
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>Open {name}</Button>
      <Dialog open={open} onClose={() => setOpen(false)} title={name} {...rest} />
    </>
  )
}

/**
 * Exact, since a name would otherwise also be found as part of a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })

test('two dialogs: only the upper one answers to keys, and each gives the focus back', async () => {
  const pageKeys = vi.fn<(event: KeyboardEvent) => void>()
  // Stands for shortcuts of the page: an Escape that a dialog has used must not arrive here.
  document.addEventListener('keydown', pageKeys)
  await render(
    <Opening name="Export">
      <Input aria-label="File name" />
      <Opening name="Folder" />
    </Opening>,
  )
  await button('Open Export').click()
  // The field gets the focus before the Close button; the inner dialog holds no field, so there
  // Close gets it.
  await expect.element(page.getByLabelText('File name')).toHaveFocus()
  await button('Open Folder').click()
  await expect.element(dialog('Folder').getByRole('button', { name: 'Close' })).toHaveFocus()
  // Close is the only stop in the inner dialog, so Tab has to come round to it again and not reach
  // the dialog below.
  await userEvent.tab()
  await expect.element(dialog('Folder').getByRole('button', { name: 'Close' })).toHaveFocus()

  pageKeys.mockClear()
  // Closes the inner dialog alone: the button that gets the focus back lies in the outer one,
  // which has to be open still.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('Folder')).not.toBeInTheDocument()
  await expect.element(button('Open Folder')).toHaveFocus()
  await userEvent.tab() // from the last stop to the first
  await expect.element(dialog('Export').getByRole('button', { name: 'Close' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Open Export')).toHaveFocus()
  // Covers both presses of Escape. The Tab between them may arrive, so only this key is asked for.
  expect(pageKeys.mock.calls.map(([event]) => event.key)).not.toContain('Escape')
  // The document outlives the test, and so would the listener.
  document.removeEventListener('keydown', pageKeys)
})

test('a field can have Escape for itself', async () => {
  const onClose = vi.fn<() => void>()
  await render(
    <Dialog open onClose={onClose} title="Chats">
      <Input aria-label="Chat title" data-takes-escape />
    </Dialog>,
  )
  await expect.element(page.getByLabelText('Chat title')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  expect(onClose).not.toHaveBeenCalled()
  // Leaves the field, so that the next Escape is meant for the dialog. `open` is fixed here, which
  // lets the calls be counted without the dialog going away.
  await userEvent.tab()
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
})

test('Escape closes a menu before the dialog in which it is open', async () => {
  const [closeMenu, closeDialog] = [vi.fn<() => void>(), vi.fn<() => void>()]
  // The menu is a child of the dialog in React but lies in the body in the DOM, so nesting there
  // can't decide which of them closes first.
  await render(
    <Dialog open onClose={closeDialog} title="Chats">
      <ContextMenu x={20} y={20} onClose={closeMenu}>
        <MenuItem onClick={closeMenu}>Pin</MenuItem>
      </ContextMenu>
    </Dialog>,
  )
  await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toHaveFocus()
  // Neither callback takes anything away, so a single press that reached both would show in the
  // counts.
  await userEvent.keyboard('{Escape}')
  expect(closeMenu).toHaveBeenCalledOnce()
  expect(closeDialog).not.toHaveBeenCalled()
})

test('what takes the focus instead of a lost button is never behind an open dialog', async () => {
  const field = () => document.querySelector('input')
  // `nothing` removes the question and the button it was opened from in one drawing, while the
  // outer dialog stays open.
  const chats = (shown: 'row' | 'row and question' | 'nothing') => (
    <>
      <Input aria-label="Message" />
      <Dialog open onClose={() => {}} title="Chats">
        {shown !== 'nothing' && <Button>Delete Antenna</Button>}
        <Dialog open={shown === 'row and question'} onClose={() => {}} title="Delete?" fallbackFocus={field} />
      </Dialog>
    </>
  )
  const { rerender } = await render(chats('row'))
  ;(await button('Delete Antenna').findElement()).focus()
  await rerender(chats('row and question'))
  await expect.element(dialog('Delete?').getByRole('button', { name: 'Close' })).toHaveFocus()
  // The button can't have the focus back, and the field named by `fallbackFocus` lies behind the
  // open dialog, so the focus has to stay inside that one.
  await rerender(chats('nothing'))
  await expect.element(dialog('Chats').getByRole('button', { name: 'Close' })).toHaveFocus()
})

test('where nothing had the focus, the dialog hands it on', async () => {
  const field = () => document.querySelector('input')
  const news = (open: boolean) => (
    <>
      <Input aria-label="Message" />
      <Dialog open={open} onClose={() => {}} title="News" fallbackFocus={field} />
    </>
  )
  ;(document.activeElement as HTMLElement | null)?.blur()
  const { rerender } = await render(news(true))
  await expect.element(dialog('News').getByRole('button', { name: 'Close' })).toHaveFocus()
  // No element had the focus at the opening, so `fallbackFocus` has to say where it goes.
  await rerender(news(false))
  await expect.element(page.getByLabelText('Message')).toHaveFocus()
})

test('where nothing can have the focus back, the page goes on with its main part', async () => {
  // Hides the imported `page` within this test; `dialog` still uses the import, as it was defined
  // outside.
  const page = (open: boolean) => (
    <>
      <main tabIndex={-1} />
      <Dialog open={open} onClose={() => {}} title="Build this" />
    </>
  )
  ;(document.activeElement as HTMLElement | null)?.blur()
  const { rerender } = await render(page(true))
  await expect.element(dialog('Build this').getByRole('button', { name: 'Close' })).toHaveFocus()
  await rerender(page(false))
  // Polled, because the active element is read from the document and not through a locator that
  // waits by itself.
  await expect.poll(() => document.activeElement?.tagName).toBe('MAIN')
})

test('a dialog that takes the place of another one gives the focus back to what opened that', async () => {
  function Page() {
    // One state for both dialogs, so that the first closes and the second opens in the same
    // drawing.
    const [shown, setShown] = useState('')
    return (
      <>
        <button onClick={() => setShown('Share')}>Open</button>
        <Dialog open={shown === 'Share'} title="Share" onClose={() => setShown('')}>
          <button onClick={() => setShown('Package')}>Download</button>
        </Dialog>
        <Dialog open={shown === 'Package'} title="Package" onClose={() => setShown('')} />
      </>
    )
  }
  await render(<Page />)
  await page.getByRole('button', { name: 'Open' }).click()
  await page.getByRole('button', { name: 'Download' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Package' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // The second dialog was opened from Download, which went away with the first, so the focus has
  // to go back one step further, to Open.
  await expect.element(page.getByRole('button', { name: 'Open' })).toHaveFocus()
})

test('a busy dialog stays open and takes the focus back afterwards', async () => {
  const onClose = vi.fn<() => void>()
  const moving = (busy: boolean) => (
    <Dialog open onClose={onClose} closeDisabled={busy} title="Move files">
      <Button disabled={busy}>Move</Button>
    </Dialog>
  )
  const { rerender } = await render(moving(false))
  await button('Move').click()
  // Disables the very button that was pressed and has the focus.
  await rerender(moving(true))
  // The button that closes the dialog has this name while `closeDisabled` is set.
  await expect.element(button('Wait for the current action to finish')).toBeDisabled()
  await expect.element(dialog('Move files')).toHaveAttribute('aria-busy', 'true')
  await userEvent.keyboard('{Escape}')
  const backdrop = document.querySelector('.zq-dialog-backdrop')!
  // Near the corner of the backdrop, as a click in its middle would hit the dialog.
  await userEvent.click(backdrop, { position: { x: 4, y: 4 } })
  expect(onClose).not.toHaveBeenCalled()

  await rerender(moving(false))
  await expect.element(button('Move')).toHaveFocus()
  // The same click as before now closes, which shows that it was the busy state that held it back.
  await userEvent.click(backdrop, { position: { x: 4, y: 4 } })
  expect(onClose).toHaveBeenCalledOnce()
})

test('the keyboard goes on from a button that was pressed, though that is gone', async () => {
  function Devices() {
    const [devices, setDevices] = useState(['Phone', 'Tablet', 'Laptop'])
    // The paragraphs are keyed by name, so forgetting one removes the pressed button itself; with
    // keys by index another name would move into it and the focus would stay.
    const forget = (name: string) => setDevices(devices.filter((other) => other !== name))
    return (
      <Dialog open onClose={() => {}} title="Devices">
        {devices.map((name) => (
          <p key={name}>
            <Button onClick={() => forget(name)}>{name}</Button>
          </p>
        ))}
      </Dialog>
    )
  }
  await render(<Devices />)
  await button('Tablet').click()
  await expect.element(button('Tablet')).not.toBeInTheDocument()
  await userEvent.tab()
  await expect.element(button('Phone')).toHaveFocus() // not the dialog's own first button
})

// Each case gives its name, the props that differ and the expected width in pixels with the
// border.
test.each<[string, Partial<DialogProps>, number]>([
  ['as usual', { className: 'max-w-full' }, 640],
  ['a width of its own', { className: 'w-[300px] max-w-full' }, 300],
  ['an insisting width', { className: '!w-[320px]' }, 320],
  ['bare: as wide as what it holds', { bare: true, title: undefined }, 202],
])('the width of a dialog: %s', async (_case, props, width) => {
  // Wider than the widest case, 640, so that the window doesn't limit any of them.
  await page.viewport(900, 600)
  // `ariaLabel` names the dialog for the lookup below even in the bare case, where `props` takes
  // the title away.
  await render(
    <Dialog open onClose={() => {}} title="Width" ariaLabel="Width" {...props}>
      <div style={{ width: 200 }} />
    </Dialog>,
  )
  // `clientWidth` leaves out the border, for which 2 is added: the bare dialog holds 200 and comes
  // to 202.
  expect(dialog('Width').element().clientWidth + 2).toBe(width)
})
