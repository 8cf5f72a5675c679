/*
 * Checks that `onDemand` loads a component once, when it is first shown or by `preload`, and has
 * it ready for later drawings.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { onDemand } from './on-demand.tsx'

test('is loaded when it is first shown, and there at once from then on', async () => {
  const load = vi.fn<() => Promise<(props: { name: string }) => string>>(
    async () =>
      ({ name }) =>
        `Board ${name}`,
  )
  const Board = onDemand(load)
  expect(load).not.toHaveBeenCalled()
  await render(<Board name="A" />)
  await expect.element(page.getByText('Board A')).toBeInTheDocument()
  // A second instance, checked without waiting for the text: it starts with what the first one
  // loaded.
  const { container } = await render(<Board name="B" />)
  expect(container).toHaveTextContent('Board B')
  expect(load).toHaveBeenCalledOnce()
})

test('what was loaded before is there with the first drawing', async () => {
  const Board = onDemand(async () => () => <input aria-label="Name" autoFocus />)
  await Board.preload()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // `flushSync` puts the result into the DOM before the next line, so a component that came only
  // after a promise would miss the check.
  flushSync(() => root.render(<Board />))
  expect(document.activeElement).toHaveAccessibleName('Name')
  root.unmount()
})
