/*
 * Leads a new user through one long conversation on the sample project, in a single page and in a
 * fixed order. The later steps lean on the earlier ones: the branch and the search look for
 * messages sent before. Waiting takes the place of assertions, as a text that never comes ends the
 * test with a timeout.
 */
import type { Page } from 'playwright'
import { openChats, openTimer, say, test } from './window.ts'

const conversation = (page: Page) => page.getByRole('region', { name: 'Conversation' })

test('a new user works on a sample project by talking with the guide', async ({ window: page }) => {
  const chat = conversation(page)
  await openTimer(page)
  await say(page, 'draw the board')
  await chat.getByRole('img', { name: 'The board' }).waitFor()
  await say(page, 'run the checks')
  await chat.getByText(/^On the board:/).waitFor()

  await page.getByTestId('permissions').click()
  await page.getByRole('menuitemradio', { name: /^Ask for approval/ }).click()
  await page.getByRole('button', { name: 'Permissions: Ask for approval' }).waitFor()
  // With approval switched on, the turn takes three steps: the guide asks for the part, shows the
  // intended place, and moves R1 only after the click on Approve.
  await say(page, 'turn by 90')
  await chat.getByRole('textbox', { name: 'Your answer' }).fill('R1')
  await chat.getByRole('button', { name: 'Submit answer' }).click()
  await chat.getByText(/^Place R1 at/).waitFor()
  await page.waitForFunction(() => document.title.startsWith('(1) Tallvine')) // an approval waits
  await chat.getByRole('button', { name: 'Approve' }).click()
  await chat.getByText(/^R1 is at .* now, at an angle of/).waitFor()

  // The slow rehearsal keeps the guide busy, so that the next message has to queue. The send
  // button then stops the running answer, and the queued message gets its turn.
  await say(page, 'rehearse slow')
  await chat.getByText('0 s …').waitFor()
  await say(page, 'draw the schematic')
  await page.getByRole('region', { name: 'Queued messages' }).getByText('draw the schematic').waitFor()
  await page.getByTestId('send-message').click()
  await chat.getByText(/· Stopped$/).waitFor()
  await chat.getByText('The schematic is drawn from the saved files.').waitFor()

  await openChats(page)
  await page.getByRole('button', { name: 'draw the board', exact: true }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Branch' }).click()
  await chat.getByText(/Branched from/).waitFor({ state: 'attached' })
  await openChats(page)
  await page.getByRole('searchbox', { name: 'Find conversations' }).fill('turn by 90')
  // It is marked for a moment only: the page itself looks at each frame, as a busy machine may ask too late.
  const isMarked = () => document.querySelector('.zq-search-highlight')?.textContent.includes('turn by 90')
  await Promise.all([page.waitForFunction(isMarked), page.getByRole('button', { name: 'turn by 90' }).last().click()])
})
