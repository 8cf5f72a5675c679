/*
 * Runs the toolbar, the floating panel and the toolbar slot in a browser, with real keys, clicks
 * and drags, since focus, measured widths and places on the page are what is checked. `button`
 * finds controls by their accessible name. `Placement` is the toolbar that the tests of keys and
 * of narrowing share, while the other tests build the small component they need. Several tests
 * render again with other props and look at what outlives the change: the focus, the place of a
 * panel, the tools in the row.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { FloatingPanel } from '../popups/floating-panel.tsx'
import { Segment } from '../fields/segment.tsx'
import { type Tool, Toolbar } from './toolbar.tsx'
import { useToolbarSlot } from './toolbar-slot.ts'

/**
 * Gives a locator, which searches the page anew at each use, so it also finds a button that a
 * later render has replaced.
 */
const button = (name: string) => page.getByRole('button', { name })
const nothing = () => {}

/**
 * Without a width the row isn't held to a fixed size. Undo is off, so that the arrow keys have
 * something to pass, and Pan comes last, so that it is the first to go into the menu. The button
 * behind the toolbar shows where Tab leads out of it.
 */
function Placement({ width, onPan = nothing }: { width?: number; onPan?: () => void }) {
  const [side, setSide] = useState('front')
  const groups: Tool[][] = [
    [
      { label: 'Select', icon: 'cursor', pressed: true, onClick: nothing },
      { label: 'Undo', icon: 'undo', hint: 'Nothing to undo', disabled: true, onClick: nothing },
    ],
    [
      { label: 'Checks', icon: 'checkCircle', onClick: nothing },
      { label: 'Pan', icon: 'hand', onClick: onPan },
    ],
  ]
  const sides = [
    { id: 'front', label: 'Front' },
    { id: 'back', label: 'Back' },
  ]
  return (
    <div className="flex" style={{ width }}>
      <Toolbar label="Placement" groups={groups}>
        <Segment label="Side" options={sides} value={side} onChange={setSide} />
      </Toolbar>
      <button>After</button>
    </div>
  )
}

test('a toolbar is one tab stop, at the tool used last, and arrow keys pass what is off', async () => {
  await render(<Placement />)
  await userEvent.tab()
  await expect.element(button('Front')).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}{Enter}')
  await expect.element(button('Back')).toHaveAttribute('aria-pressed', 'true')
  // From Back the first arrow leads to Select and the second to Checks, because Undo between them
  // is off.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.element(button('Checks')).toHaveFocus()
  await userEvent.tab()
  await expect.element(button('After')).toHaveFocus()
  await userEvent.tab({ shift: true })
  await expect.element(button('Checks')).toHaveFocus()
  // End goes to Pan, the last tool, and one more arrow goes round to the first control.
  await userEvent.keyboard('{End}{ArrowRight}')
  await expect.element(button('Front')).toHaveFocus()
})

// The toolbar keys its tools by their position. With the label as key, the press would replace the
// button by a new one and the focus would be lost.
test('a tool keeps the focus when its label tells what it does now', async () => {
  function Placing() {
    const [isOn, setOn] = useState(false)
    const tool: Tool = { label: isOn ? 'Finish placing' : 'Place', icon: 'move', onClick: () => setOn(!isOn) }
    return <Toolbar label="Preview" groups={[[tool]]} />
  }
  await render(<Placing />)
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Finish placing')).toHaveFocus()
})

// While the fieldset is disabled, none of the options can take the focus. Once it is enabled, the
// tab stop has to be at Inner, the chosen one in the middle, and not at the first.
test('a tool that was off at first with all of its form is reached where it stands', async () => {
  const sides = ['Front', 'Inner', 'Back'].map((label) => ({ id: label, label }))
  const form = (disabled: boolean) => (
    <fieldset disabled={disabled}>
      <Toolbar label="Sides" groups={[]}>
        <Segment label="Side" options={sides} value="Inner" onChange={nothing} />
      </Toolbar>
    </fieldset>
  )
  const { rerender } = await render(form(true))
  await rerender(form(false))
  await userEvent.tab()
  await expect.element(button('Inner')).toHaveFocus()
})

// Four tools allow five steps: the first takes the words away, and each one after it moves one
// more tool into the menu.
test('a narrow toolbar gives up words first, then its last tools to a menu, and takes them back', async () => {
  const onPan = vi.fn<() => void>()
  const { rerender } = await render(<Placement width={800} onPan={onPan} />)
  // Polled, because the row is measured again only after the browser has reported its new size.
  // Glyphs add no text, so the labels stand here without anything between them.
  const words = () => page.getByRole('toolbar').element().textContent
  await expect.poll(words).toBe('FrontBackSelectUndoChecksPan')
  await rerender(<Placement width={360} onPan={onPan} />)
  await expect.poll(words).toBe('FrontBack')
  // Pan still being a button shows that only the first step was taken: the second would have put
  // it into the menu.
  await expect.element(button('Pan')).toBeVisible()

  await rerender(<Placement width={270} onPan={onPan} />)
  await button('More tools').click()
  await page.getByRole('menuitem', { name: 'Pan' }).click()
  expect(onPan).toHaveBeenCalledOnce()
  await expect.element(button('More tools')).toHaveFocus()
  // The wider parent sets the steps back to none, so words and tools return together.
  await rerender(<Placement width={800} onPan={onPan} />)
  await expect.poll(words).toBe('FrontBackSelectUndoChecksPan')
})

test('a floating panel is dragged by its head, keeps its place, and leaves by Escape', async () => {
  const onClose = vi.fn<() => void>()
  const canvas = (shown: boolean) => (
    <div style={{ position: 'relative', width: 600, height: 400 }}>
      <button>Part</button>
      {shown && (
        <FloatingPanel title="U1" placeKey="test" className="top-0 right-0 w-50" onClose={onClose}>
          <input aria-label="X" />
        </FloatingPanel>
      )}
    </div>
  )
  await page.viewport(900, 600)
  const { rerender } = await render(canvas(false))
  // Puts the focus on Part before the panel appears, which is where it has to return at the end.
  await button('Part').click()
  await rerender(canvas(true))
  // Looked up at each call, since the panel is taken away and drawn anew during the test.
  const panel = () => document.querySelector<HTMLElement>('.zq-panel')!
  const place = () => [panel().offsetLeft, panel().offsetTop]
  // The panel is 200 pixels wide and stands at the right edge of a canvas of 600, so its left side
  // is at 400.
  expect(place()).toEqual([400, 0])

  const head = page.getByRole('heading', { name: 'U1' })
  const at = { sourcePosition: { x: 5, y: 5 } }
  await userEvent.dragAndDrop(head, button('Part'), { ...at, targetPosition: { x: 5, y: 5 } })
  await expect.poll(place).toEqual([8, 8]) // it never leaves the canvas
  await rerender(canvas(false))
  await rerender(canvas(true))
  expect(place()).toEqual([8, 8])

  // Escape has to come from within the panel, so the focus goes into its field first. `onClose` is
  // only a mock here: the panel stays until the next render takes it away.
  await page.getByLabelText('X').click()
  await userEvent.keyboard('{Escape}')
  expect(onClose).toHaveBeenCalledOnce()
  await rerender(canvas(false))
  await expect.element(button('Part')).toHaveFocus()
  // The place outlives the panel in the browser's storage. Left there, it would be the starting
  // place of the next run, which expects 400 and 0.
  localStorage.removeItem('orvenix.panel-place.test')
})

test('a floating panel that a key has opened takes the focus, and hands it back', async () => {
  function Canvas() {
    const [isOpen, setOpen] = useState(false)
    return (
      <>
        <button onClick={() => setOpen(true)}>Checks</button>
        <button>Next</button>
        {isOpen && (
          <FloatingPanel title="Fit review" onClose={() => setOpen(false)}>
            Nothing to review
          </FloatingPanel>
        )}
      </>
    )
  }
  await render(<Canvas />)
  const panel = page.getByRole('region', { name: 'Fit review' })
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(panel).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Checks')).toHaveFocus()
  // Next takes the focus away from Checks first, so the last line proves that the click brought it
  // back there and that a panel opened by the pointer didn't take it.
  await button('Next').click()
  await button('Checks').click()
  await expect.element(panel).toBeVisible()
  await expect.element(button('Checks')).toHaveFocus()
})

test("a view's tools stand in the bar above it, or in the view where there is no such bar", async () => {
  function View() {
    return <main>{useToolbarSlot('data-area-toolbar-slot')(<button>Arrange</button>)}</main>
  }
  const { rerender } = await render(
    <>
      <header data-area-toolbar-slot="" />
      <View />
    </>,
  )
  expect(button('Arrange').element().parentElement?.tagName).toBe('HEADER')
  // The new key makes this a new view. The slot is looked up when a view appears or an argument of
  // the hook changes, not when the bar goes away.
  await rerender(<View key="alone" />)
  expect(button('Arrange').element().parentElement?.tagName).toBe('MAIN')
})
