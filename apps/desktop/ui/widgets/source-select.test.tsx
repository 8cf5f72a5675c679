/*
 * Checks the options that the board select offers, as the browser holds them: text, whether each
 * can be chosen, and which one is selected. One select is rendered twice, first with nothing
 * chosen, then with a board that the assembly no longer declares.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { SourceSelect } from './source-select.tsx'

/**
 * One board of each kind: "main" can be read, "display" can't.
 */
const boards = ['main', 'display'].map((id): InspectedBoardSource => ({
  source: { id, name: `The ${id} board`, location: 'project', directory: id },
  status: id === 'main' ? 'available' : 'missing',
}))

test('offers each board, and tells of a chosen one that is gone', async () => {
  const onChoose = vi.fn<(sourceId: string) => void>()
  const select = page.getByRole('combobox', { name: 'Board source for exports' })
  const options = () =>
    [...document.querySelectorAll('option')].map(({ text, disabled, selected }) => ({ text, disabled, selected }))
  const given = { sources: boards, onChoose, 'aria-label': 'Board source for exports' }
  const { rerender } = await render(<SourceSelect {...given} value={null} unavailable="source unavailable" />)
  expect(options()).toEqual([
    { text: 'Choose a board…', disabled: true, selected: true },
    { text: 'The main board', disabled: false, selected: false },
    { text: 'The display board · source unavailable', disabled: false, selected: false },
  ])
  // Chosen by its name, reported by its id.
  await userEvent.selectOptions(select, 'The main board')
  expect(onChoose).toHaveBeenCalledExactlyOnceWith('main')

  // No source is called "sensor", so an option is added to hold that value. Being clearable
  // enables the placeholder, and the unreadable board is now disabled.
  await rerender(<SourceSelect {...given} value="sensor" offersUnavailable={false} clearable />)
  expect(options()).toEqual([
    { text: 'Choose a board…', disabled: false, selected: false },
    { text: 'Source definition changed', disabled: true, selected: true },
    { text: 'The main board', disabled: false, selected: false },
    { text: 'The display board · unavailable', disabled: true, selected: false },
  ])
})
