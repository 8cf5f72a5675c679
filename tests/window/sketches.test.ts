/*
 * Draws in the sketch pad, reloads the page in the middle of a stroke, and attaches the recovered
 * draft to the message. A saved drawing is then opened as a copy, changed and attached too. All
 * along, requests to anything but local addresses are collected, and there must be none.
 */
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { test } from './window.ts'

async function openSketchPad(page: Page) {
  await page.keyboard.press('Control+Shift+S')
  // Being attached is enough here, as the toolbar's element may exist without being visible.
  await page.getByTestId('toolbar-rectangle').waitFor({ state: 'attached' })
  await page.locator('.excalidraw canvas.interactive').waitFor()
  return page.getByRole('dialog', { name: 'Sketch or image' })
}

/** Begins a box on the canvas. The pen stays down. */
async function beginBox(page: Page, x: number) {
  // The canvas needs the focus, or the key that picks the rectangle tool would go elsewhere.
  await page.locator('.excalidraw').focus()
  await page.keyboard.press('r')
  await page.mouse.move(x, 500)
  await page.mouse.down()
  await page.mouse.move(x + 80, 560, { steps: 4 })
}

test('a sketch outlives the page, goes with the message and can be changed again', async ({ window: page }) => {
  const foreign: string[] = []
  page.on('request', (request) => {
    if (!/^(file|data|blob|http:\/\/127\.0\.0\.1)/.test(request.url())) foreign.push(request.url())
  })
  await page.getByRole('button', { name: /^USB timer/ }).click()
  await page.getByRole('button', { name: 'Home' }).waitFor()
  let pad = await openSketchPad(page)
  await beginBox(page, 600)
  // The draft has to be stored while the pen is still down, because the reload comes before any
  // release.
  await pad.getByText('Draft kept on this device').waitFor()

  await page.reload() // with the pen still down
  await page.getByRole('button', { name: 'Home' }).waitFor()
  pad = await openSketchPad(page)
  await pad.getByText('Recovered local draft').waitFor()
  await pad.getByRole('button', { name: 'Save and attach' }).click()
  await pad.waitFor({ state: 'detached' })
  await page.getByText(/^sketch-\d+\.excalidraw\.png$/).waitFor()

  pad = await openSketchPad(page)
  await pad.getByRole('button', { name: 'Drawing options' }).click()
  await pad.getByLabel('Saved drawings').selectOption({ index: 1 })
  await pad.getByRole('button', { name: 'Open a copy' }).click()
  await pad.getByText('Editable drawing').waitFor()
  // The first box spans 600 to 680 across, so this one, from 800 to 880, lies beside it.
  await beginBox(page, 800)
  await page.mouse.up()
  await pad.getByRole('button', { name: 'Save and attach' }).click()
  await pad.waitFor({ state: 'detached' })
  // Two names show that the copy was added and the first attachment wasn't replaced.
  await expect.poll(() => page.getByText(/^sketch-\d+\.excalidraw\.png$/).count()).toBe(2)
  expect(foreign).toEqual([])
})
