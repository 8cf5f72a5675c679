import { once } from 'node:events'
import { join } from 'node:path'
import { installAgent } from '../installed-agent.ts'
import { openChats, openTimer, say, test } from './window.ts'

test('an installed agent works on the board, and goes on after a stop, a crash and a restart', async ({ desktop }) => {
  const programs = join(desktop.folder, 'programs')
  await installAgent(programs)
  const start = async () => {
    const host = desktop.start({ env: { ORVENIX_AGENT_PATH: programs } })
    const page = await desktop.page()
    return { host, page, chat: page.getByRole('region', { name: 'Conversation' }) }
  }
  const first = await start()
  const { page, chat } = first
  await openTimer(page)
  await page.getByRole('button', { name: /Grok/ }).waitFor() // new chats begin with it, since it is installed
  await say(page, 'use pcb_inspect')
  await chat.getByText('pcb_inspect is done.').waitFor()

  await page.getByTestId('permissions').click()
  await page.getByRole('menuitemradio', { name: /^Ask for approval/ }).click()
  await page.getByRole('button', { name: 'Permissions: Ask for approval' }).waitFor()
  await say(page, 'use pcb_place {"placements":[{"reference":"R1","position":{"x":30,"y":20},"rotation":0}]}')
  await chat.getByText('Place R1 at 30, 20 (0°)').waitFor()
  await chat.getByRole('button', { name: 'Approve' }).click()
  await chat.getByText('pcb_place is done.').waitFor()

  await say(page, 'slow')
  await chat.getByText(/^\d+( \d+)+$/).waitFor()
  await page.getByTestId('send-message').click()
  await chat.getByText(/· Stopped$/).waitFor()
  await say(page, 'crash')
  await chat.getByText('Grok stopped before finishing').waitFor()
  await say(page, 'recall')
  await chat.getByText('You said: use, use, slow', { exact: true }).waitFor()

  first.host.kill()
  await once(first.host, 'exit')
  const second = await start()
  await openChats(second.page)
  await second.page.getByRole('button', { name: 'use pcb_inspect', exact: true }).click()
  await second.chat.getByText('You said: use, use, slow', { exact: true }).waitFor()
  await say(second.page, 'recall')
  await second.chat.getByText('You said: use, use, slow, recall', { exact: true }).waitFor()
})
