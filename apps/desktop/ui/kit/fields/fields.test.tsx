/*
 * Renders the field controls in a real browser and drives them with typed text, keys, clicks, the
 * wheel and hand-made drag events. The checks cover what a control shows, what it hands to its
 * callback and what assistive technology is told. The number tests share one helper whose state
 * plays the parent, so a committed number comes back in as the new value. React may render a
 * little after an event, so changes in the page are awaited, while spies are read directly.
 */
import { type ReactNode, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ColorField } from './color-field.tsx'
import { DropZone } from './drop-zone.tsx'
import { Field, Input } from './field.tsx'
import { NumberField } from './number-field.tsx'

/**
 * Holds the same limits as the field in `cableLength`, since the hook builds its message from
 * `min` and `max`.
 */
const REFUSED = 'Use a value from 0.1 to 2000. Previous value kept.'

async function cableLength(around: (field: ReactNode) => ReactNode = (field) => field) {
  const onChange = vi.fn<(length: number) => void>()
  function Cable() {
    // Has more decimals than the three shown: `toFixed(3)` makes it 2.5. Leaving the field must
    // not write that rounded number back.
    const [length, setLength] = useState(2.50049)
    return around(
      <>
        <NumberField
          label="Cable length"
          min={0.1}
          max={2000}
          value={length}
          onChange={(next) => {
            // The spy records only what the field commits; the button below sets the state without
            // it.
            onChange(next)
            setLength(next)
          }}
        />
        <button onClick={() => setLength(7)}>Seven</button>
      </>,
    )
  }
  await render(<Cable />)
  const field = page.getByRole('spinbutton', { name: 'Cable length' })
  await expect.element(field).toHaveValue('2.5')
  return { field, onChange }
}

// Columns: typed text, committed numbers, text shown afterwards, message. "2.50" differs from the
// text shown but equals it as a number, so nothing is committed. "1,234.5" becomes "1.234.5",
// which is NaN, and NaN fails both limit checks.
test.each([
  ['12,75', [12.75], '12.75', ''],
  [' 3.14159 ', [3.14159], '3.142', ''],
  ['2.50', [], '2.5', ''],
  ['2000', [2000], '2000', ''],
  ['2000.1', [], '2.5', REFUSED],
  ['1,234.5', [], '2.5', REFUSED],
  ['1,000', [], '2.5', REFUSED],
  ['', [], '2.5', REFUSED],
  ['Infinity', [], '2.5', REFUSED],
])('a number field that is left with "%s" in it', async (typed, committed, shown, message) => {
  const { field, onChange } = await cableLength()
  await field.fill(typed)
  expect(onChange).not.toHaveBeenCalled()
  // Enter only blurs the field; the blur commits.
  await userEvent.keyboard('{Enter}')
  await expect.element(field).not.toHaveFocus()
  expect(onChange.mock.calls).toEqual(committed.map((length) => [length]))
  await expect.element(field).toHaveValue(shown)
  expect(page.getByRole('alert').query()?.textContent ?? '').toBe(message)
  await expect.element(field).toHaveAccessibleDescription(message)
})

test('arrow keys step within the limits, Escape takes the draft back and nothing else', async () => {
  const escape = vi.fn<() => void>()
  const { field, onChange } = await cableLength((children) => <div onKeyDown={escape}>{children}</div>)
  // 0.3 - 0.1 is 0.19999999999999998 in binary; rounding to 12 digits gives "0.2". Two more steps
  // would reach 0, but `min` holds them at 0.1.
  await field.fill('0.3')
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(field).toHaveValue('0.2')
  await userEvent.keyboard('{ArrowDown}{ArrowDown}')
  await expect.element(field).toHaveValue('0.1')
  // The arrow keys did bubble to the wrapper, so their calls are cleared before Escape is tested.
  escape.mockClear()
  await userEvent.keyboard('{Escape}')
  await expect.element(field).toHaveValue('2.5')
  expect(escape).not.toHaveBeenCalled()
  // After Escape the draft equals the text shown, so this commit returns early.
  await userEvent.keyboard('{Enter}')
  expect(onChange).not.toHaveBeenCalled()
})

test('a value from outside wins over a draft and over a message', async () => {
  const { field, onChange } = await cableLength()
  await field.fill('abc')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The new value no longer matches the one the draft was started from, which restarts the draft
  // and drops the refusal.
  await page.getByRole('button', { name: 'Seven' }).click()
  await expect.element(field).toHaveValue('7')
  expect(page.getByRole('alert').query()).toBeNull()
  expect(onChange).not.toHaveBeenCalled()
})

test('a field ties label, hint and error to its control, whatever else stands in the frame', async () => {
  const folder = (error?: string) => (
    <Field label="Folder" hint="Files stay where they are." error={error}>
      <Input after={<button>Choose…</button>} />
    </Field>
  )
  const { rerender } = await render(folder())
  const input = page.getByRole('textbox', { name: 'Folder', exact: true })
  await expect.element(input).toHaveAccessibleDescription('Files stay where they are.')
  await rerender(folder('There is no such folder.'))
  await expect.element(input).toHaveAccessibleDescription('There is no such folder.')
  await expect.element(input).toBeInvalid()
  // Without `exact`, the text would also match the error, which contains "folder".
  await page.getByText('Folder', { exact: true }).click()
  await expect.element(input).toHaveFocus()
})

test('a colour is passed on once it is complete', async () => {
  const onChange = vi.fn<(color: string) => void>()
  await render(<ColorField label="Ink" value="#f4efd8" onChange={onChange} />)
  const text = page.getByRole('textbox', { name: 'Ink hex' })
  // Only five digits, so nothing may be passed on yet.
  await text.fill('#1d3f7')
  await expect.element(text).toHaveAccessibleDescription('Use # followed by six hex digits.')
  expect(onChange).not.toHaveBeenCalled()
  await text.fill('#1D3F7A')
  expect(onChange.mock.calls).toEqual([['#1d3f7a']])
})

test('a drop zone takes files and leaves everything else that is dragged alone', async () => {
  const onFiles = vi.fn<(names: string[]) => void>()
  await render(<DropZone label="Drop a board" onFiles={(files) => onFiles(files.map(({ name }) => name))} />)
  const zone = document.querySelector('.zq-drop')!
  // `dispatchEvent` returns false once a listener prevents the default, so true here means that
  // the zone took the drag.
  const drag = (type: string, data: DataTransfer) =>
    !zone.dispatchEvent(new DragEvent(type, { dataTransfer: data, bubbles: true, cancelable: true }))

  const text = new DataTransfer()
  text.setData('text/plain', 'R1')
  expect(drag('dragover', text)).toBe(false)

  const files = new DataTransfer()
  for (const name of ['timer.kicad_pcb', 'lamp.kicad_pcb']) files.items.add(new File(['(kicad_pcb)'], name))
  expect(drag('dragover', files)).toBe(true)
  await expect.poll(() => zone.hasAttribute('data-over')).toBe(true)
  expect(drag('drop', files)).toBe(true)
  // Two files were dropped, but just the first is passed on. The nesting is calls, arguments,
  // names.
  expect(onFiles.mock.calls).toEqual([[['timer.kicad_pcb']]])
  await expect.poll(() => zone.hasAttribute('data-over')).toBe(false)
})

test('the wheel scrolls the panel around a number, and leaves it as it was typed', async () => {
  await render(
    <div style={{ height: 100, overflow: 'auto' }} data-testid="panel">
      <Field label="X (mm)">
        <Input type="number" defaultValue="12.5" />
      </Field>
      <p style={{ height: 900 }} />
    </div>,
  )
  const input = page.getByRole('spinbutton', { name: 'X (mm)' })
  // The click gives the input focus, in which state a browser may let the wheel change a number.
  await input.click()
  await userEvent.wheel(input, { delta: { y: 30 } })
  await expect.poll(() => page.getByTestId('panel').element().scrollTop).toBeGreaterThan(0)
  // A native number input is compared as a number, `NumberField` above as text.
  await expect.element(input).toHaveValue(12.5)
  await expect.element(input).toHaveFocus()
})
