/*
 * Turns a box of controls off and on again through its `isOff` prop and watches where the focus
 * goes. The hook notes the focused button in a layout effect and gives the focus back only if it
 * has not moved to something else meanwhile.
 */
import { useRef } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useKeptFocus } from './use-kept-focus.ts'

function Settings({ isOff }: { isOff: boolean }) {
  const boxRef = useRef<HTMLDivElement>(null)
  useKeptFocus(boxRef, isOff)
  return (
    <>
      <div ref={boxRef}>
        <fieldset disabled={isOff}>
          <button type="button">Match</button>
        </fieldset>
      </div>
      <button type="button">Stop</button>
    </>
  )
}

test('a setting has the focus again after its work, unless the user has gone elsewhere', async () => {
  const [match, stop] = ['Match', 'Stop'].map((name) => page.getByRole('button', { name }))
  const { rerender } = await render(<Settings isOff={false} />)
  await match!.click()
  await rerender(<Settings isOff />)
  // Waiting for the loss matters: otherwise the check after the next render could pass although
  // nothing had been given back.
  await expect.element(match!).not.toHaveFocus()
  await rerender(<Settings isOff={false} />)
  await expect.element(match!).toHaveFocus()

  await rerender(<Settings isOff />)
  await expect.element(match!).not.toHaveFocus()
  // `Match` is disabled, so Tab lands on `Stop`, which doesn't contain `Match`: the hook then
  // leaves the focus alone.
  await userEvent.keyboard('{Tab}')
  await expect.element(stop!).toHaveFocus()
  await rerender(<Settings isOff={false} />)
  await expect.element(stop!).toHaveFocus()
})
