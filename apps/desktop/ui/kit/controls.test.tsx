/*
 * Tries the kit's basic controls in a browser: what a press does, where the focus stays, which
 * class wins and where a label floats. Controls that go off are pressed first and rendered again
 * as disabled, the way a caller does it while something is being saved. Mocks count the calls, so
 * a press that should do nothing shows as a count that stays the same.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Button, IconButton } from './button.tsx'
import { CanvasToolButton } from './bars/canvas-tool-button.tsx'
import { CheckLine } from './fields/check-box.tsx'
import { cn } from './cn.ts'
import { Select } from './fields/field.tsx'
import { Icon } from './icon.tsx'

test('a plain button leaves the form around it alone', async () => {
  const submit = vi.fn<() => void>()
  await render(
    <form action={submit}>
      <Button>Preview</Button>
      <Button type="submit">Save</Button>
    </form>,
  )
  await page.getByRole('button', { name: 'Preview' }).click()
  expect(submit).not.toHaveBeenCalled()
  await page.getByRole('button', { name: 'Save' }).click()
  expect(submit).toHaveBeenCalledOnce()
})

test('a button that goes off when it is pressed keeps the focus', async () => {
  const save = vi.fn<() => void>()
  const { rerender } = await render(<Button onClick={save} />)
  const button = page.getByRole('button')
  await button.click()
  await rerender(<Button disabled onClick={save} />)
  await expect.element(button).toHaveAttribute('aria-disabled', 'true')
  // The button still has the focus and gets the key, but its handler has been swapped, so `save`
  // stays at one call.
  await userEvent.keyboard('{Enter}')
  await expect.element(button).toHaveFocus()
  expect(save).toHaveBeenCalledOnce()
})

test('a check box that goes off when it is pressed keeps the focus, and what it says in detail isn’t its name', async () => {
  const change = vi.fn<(isChecked: boolean) => void>()
  const box = { label: 'Allow phones', hint: 'They may do everything.', checked: false, onChange: change }
  const { rerender } = await render(<CheckLine {...box} />)
  // Without `exact` a part of the name would be enough, and a hint that had slipped into it
  // wouldn't be noticed.
  const control = page.getByRole('checkbox', { name: 'Allow phones', exact: true })
  await control.click()
  await rerender(<CheckLine {...box} disabled />)
  await expect.element(control).toHaveAttribute('aria-disabled', 'true')
  await userEvent.keyboard(' ')
  await expect.element(control).toHaveFocus()
  await expect.element(control).toHaveAccessibleDescription('They may do everything.')
  // The box stays unchecked, as its `checked` never changes. The click therefore reports true, and
  // the space bar, pressed while it is off, reports nothing.
  expect(change.mock.calls).toEqual([[true]])
})

test("a caller's classes win over those of the control", async () => {
  await render(
    <IconButton title="Close" size="xs" className="w-10">
      <Icon name="close" />
    </IconButton>,
  )
  const box = page.getByRole('button', { name: 'Close' }).element().getBoundingClientRect()
  // `xs` alone gives 24 by 24. The caller's `w-10` replaces the width and leaves the height.
  expect([box.width, box.height]).toEqual([40, 24])
  // `text-sm` gives way to `text-2xs`, since both set the size, while `text-muted` is a colour and
  // stays.
  expect(cn('max-h-80 text-sm text-muted', false, 'max-h-none text-2xs')).toBe('text-muted max-h-none text-2xs')
})

// In the lower right corner a long label has no room to the right, so it has to move inwards and
// stand above the tool.
test('a tool that is off still tells why, inside the window', async () => {
  await render(
    <div style={{ position: 'fixed', right: 0, bottom: 0 }}>
      <CanvasToolButton
        icon="cursor"
        label="Cannot move timer.kicad_pcb: it is open elsewhere"
        active={false}
        disabled
      />
    </div>,
  )
  const tool = page.getByRole('button')
  await expect.element(tool).toHaveAttribute('aria-pressed', 'false')
  const wrapper = tool.element().parentElement!
  await userEvent.hover(wrapper, { force: true })
  const label = document.querySelector('.zq-floating-tool-label')!.getBoundingClientRect()
  expect(label.bottom).toBe(wrapper.getBoundingClientRect().top - 8)
  // Zero digits allow a difference of less than half a pixel.
  expect(innerWidth - label.right).toBeCloseTo(8, 0)
})

test('Escape closes the options of a select and nothing around it', async () => {
  const escape = vi.fn<(key: string) => void>()
  await render(
    <div onKeyDown={(event) => escape(event.key)}>
      <Select aria-label="Layer">
        <option>Top copper</option>
        <option>Bottom copper</option>
      </Select>
    </div>,
  )
  const select = page.getByRole('combobox')
  await select.click()
  expect(select.element().matches(':open')).toBe(true)
  await userEvent.keyboard('{Escape}')
  // The first Escape only closes the options. The second reaches the element around the select,
  // which shows that the key is held back only while they are open.
  expect(escape).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  expect(escape).toHaveBeenCalledWith('Escape')
})
