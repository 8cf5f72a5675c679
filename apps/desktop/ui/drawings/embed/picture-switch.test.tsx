/*
 * Checks that keyboard focus passes from one `PictureSwitch` to the next, as `Board` mounts a new
 * one under another key at each change.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PictureSwitch } from './picture-switch.tsx'

test('who changes the picture with the keyboard goes on in the switch of the other one', async () => {
  function Board() {
    const [shown, setShown] = useState<'drawing' | 'realistic'>('drawing')
    const other = shown === 'drawing' ? 'realistic' : 'drawing'
    return <PictureSwitch key={shown} shown={shown} onSwitch={() => setShown(other)} />
  }
  await render(<Board />)
  // The order counts: the drawing shows first, and choosing the picture already shown would switch
  // nothing.
  for (const name of ['Realistic', 'Drawing']) {
    page.getByRole('button', { name }).element().focus()
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByRole('button', { name, pressed: true })).toHaveFocus()
  }
})
