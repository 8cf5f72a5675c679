/*
 * Follows a user through a project: open it, ask the agent, close it, and find both the project
 * and the chat again. A second test checks which style sheet wins on the send button. Both get a
 * window that is already running from the fixture.
 */
import { expect } from 'vitest'
import { openChats, say, test } from './window.ts'

test('the user opens a project, talks with the agent and finds both again', async ({ window: page }) => {
  await page.getByRole('banner').waitFor()
  // The project is made through the core's own interface, so the page has to show it without
  // having created it itself.
  await page.evaluate(async () => {
    const { url, token } = (await window.orvenix?.coreInfo()) ?? {}
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    await fetch(`${url}/projects`, { method: 'POST', headers, body: '{"name":"Headphone amp"}' })
  })
  const message = page.getByRole('textbox', { name: 'Message' })
  const project = page.getByRole('button', { name: /^Headphone amp/ })
  await project.click()
  await say(page, 'What can you do?')
  await page.getByText('I am the board guide.').waitFor()

  await page.getByRole('button', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Close project' }).click()
  await page.getByText('What would you like to make?').waitFor()
  await project.click()
  await openChats(page)
  await page.getByRole('button', { name: 'What can you do?' }).click()
  await page.getByText('I am the board guide.').waitFor()
  await openChats(page)
  await page.getByRole('button', { name: 'New chat', exact: true }).click()
  await page.getByRole('button', { name: 'Start conversation here' }).click()
  // Waiting until the old answer is gone proves that the new chat begins empty.
  await page.getByText('I am the board guide.').waitFor({ state: 'detached' })
  // The field must have the focus already, so the user can type without a click.
  expect(await message.evaluate((field) => field === document.activeElement)).toBe(true)
})

test('sheets that come with a feature win over those of the kit, wherever the browser puts them', async ({
  window: page,
}) => {
  const send = page.getByTestId('send-message')
  // The computed radius tells which rule has won, whatever order the sheets were loaded in.
  expect(await send.evaluate((button) => getComputedStyle(button).borderRadius)).toBe('50%')
})
