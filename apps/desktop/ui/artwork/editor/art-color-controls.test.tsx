/*
 * Mounts the color controls in a browser page and takes one user through the printed background:
 * switching to multicolor, picking a swatch, typing hex values and going back to the board color.
 * A small wrapper holds mode and background in state, so each choice returns to the controls as a
 * prop.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ColorMode } from '@orvenix/model/artwork/options'
import './artwork.css'
import { ArtColorControls } from './art-color-controls.tsx'

test('a printed background is chosen, written down and taken away again', async () => {
  function Controls() {
    const [mode, setMode] = useState<ColorMode>('monotone')
    const [background, setBackground] = useState<string | null>(null)
    return (
      <ArtColorControls
        {...{ mode, background }}
        onMode={setMode}
        onBackground={setBackground}
        mask="green"
        onMask={() => {}}
        ink="#f4efd8"
        onInk={() => {}}
        recolorControls={null}
      />
    )
  }
  await render(<Controls />)
  const hex = page.getByRole('textbox', { name: 'Printed background hex' })
  // Checked before the switch, so that finding the field later shows that the mode brought it in.
  await expect.element(hex).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Multicolor' }).click()
  await expect.element(page.getByRole('group', { name: 'Physical solder mask color' })).not.toBeInTheDocument()

  const boardColor = page.getByRole('button', { name: 'Use board color (no printed background)' })
  const white = page.getByRole('button', { name: 'Printed background: White' })
  await expect.element(boardColor).toHaveAttribute('aria-pressed', 'true')
  await expect.element(white).toHaveAttribute('aria-pressed', 'false')
  await page.getByRole('button', { name: 'Printed background: Blue' }).click()
  await expect.element(hex).toHaveValue('#1d3f7a')
  // In capitals it must still match the White swatch, so case may not matter.
  await hex.fill('#FFFFFF')
  await expect.element(white).toHaveAttribute('aria-pressed', 'true')
  await hex.fill('#fff')
  await expect.element(page.getByText('Use # followed by six hex digits.')).toBeVisible()
  // The refused `#fff` is still in the field at this point. Clearing has to remove the typed text
  // and its error too.
  await boardColor.click()
  await expect.element(hex).toHaveValue('')
  await expect.element(hex).toBeValid()
})
