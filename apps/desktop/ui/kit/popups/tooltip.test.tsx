/*
 * Checks when a label appears and goes, for the pointer and for the keyboard, and which Escape
 * presses get past it to the elements around. Labels are looked up in the whole document by their
 * class.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Button } from '../button.tsx'
import { Tooltip } from './tooltip.tsx'

const shown = () => document.querySelector('.zq-floating-tool-label')?.textContent ?? null
const tool = (name: string) => page.getByRole('button', { name })

function Tools({ onClick }: { onClick?: () => void }) {
  return (
    <>
      <Tooltip text="Undo move R1" keys="Ctrl + Z">
        <Button onClick={onClick}>Undo</Button>
      </Tooltip>
      <Tooltip text="Nothing to redo">
        <Button disabled>Redo</Button>
      </Tooltip>
    </>
  )
}

test('it shows for the pointer, one at a time, and tells why a control is off', async () => {
  await render(<Tools />)
  await tool('Undo').hover()
  await expect.poll(shown).toBe('Undo move R1Ctrl + Z')
  // The pointer goes to the element around the button, as a disabled button can't be relied on for
  // pointer events.
  await userEvent.hover(tool('Redo').element().parentElement!)
  await expect.poll(shown).toBe('Nothing to redo')
  expect(document.querySelectorAll('.zq-floating-tool-label')).toHaveLength(1)
  await expect.element(tool('Redo')).toHaveAccessibleDescription('Nothing to redo')
  await userEvent.unhover(tool('Redo').element().parentElement!)
  await expect.poll(shown).toBeNull()
})

test('it shows for whoever comes with the keyboard, and Escape takes it back before anything else', async () => {
  // Counts the Escape presses that bubble up to the element around the tools; the one that removes
  // a label must not be among them.
  const escape = vi.fn<() => void>()
  await render(
    <div onKeyDown={({ key }) => key === 'Escape' && escape()}>
      <Button>Before</Button>
      <Tools />
    </div>,
  )
  await userEvent.click(tool('Before'))
  await userEvent.tab()
  expect(shown()).toContain('Undo move R1')
  await userEvent.keyboard('{Escape}')
  expect([shown(), escape.mock.calls.length]).toEqual([null, 0])
  await userEvent.keyboard('{Escape}')
  expect(escape).toHaveBeenCalledOnce()

  // Leaving and coming back makes the focus arrive anew, since Escape had removed the label while
  // "Undo" stayed focused.
  await userEvent.tab({ shift: true })
  await userEvent.tab()
  await expect.element(tool('Undo')).toHaveFocus()
  await userEvent.keyboard('{Enter}{Escape}') // after a press, Escape is meant for what the press has done
  expect([shown(), escape.mock.calls.length]).toEqual([null, 2])
})
