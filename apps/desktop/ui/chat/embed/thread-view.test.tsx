/*
 * Runs the chat view in a real browser against a test core service and compares the page with what
 * the service and the UI store hold. Tests mostly begin with `open`, which renders the view beside
 * the sidebar and returns a second client for preparing or changing data. The UI store is one
 * object for the whole module, so it is reset before each test. Changes reach the page with a
 * delay: page checks wait for them, while plain reads of the store or the service come after such
 * a wait.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { say } from '../../../../../tests/say.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ThreadView, type ThreadViewProps } from './thread-view.tsx'
import { ThreadSidebar } from '../sidebar/thread-sidebar.tsx'

// `true` replaces the state instead of merging into it, so drafts or an open chat from one test
// can't leak into the next.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

/**
 * A function and not a constant, because the store swaps its state object on a change and a kept
 * one would go stale.
 */
const ui = () => useUiStore.getState()
/**
 * Locators are looked up again at each use, so they can be made here, before anything is rendered.
 */
const field = page.getByRole('textbox', { name: 'Message' })
const conversation = page.getByRole('region', { name: 'Conversation' })
/**
 * Without `exact`, 'Seven segments' would also match 'Seven segments (branch)'.
 */
const chat = (title: string) => page.getByRole('button', { name: title, exact: true })
/**
 * Where list items are nested, an outer one contains the chat's button too. The last match in
 * document order is the innermost, which belongs to the chat itself.
 */
const menuOf = (title: string) =>
  page
    .getByRole('listitem')
    .filter({ has: chat(title) })
    .last()
    .getByRole('button', { name: 'Chat menu' })

/** The chat beside the list of chats. `client` is like another window on the same core service. */
async function open(core: TestCore, props: ThreadViewProps = {}) {
  // Kept apart from the client that the provider gets, so a change made through it has to reach
  // the page by way of the core service.
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  await render(
    <CoreProvider client={new CoreClient({ baseUrl: core.url, token: core.token })}>
      <div className="grid h-[600px] grid-cols-[260px_1fr]">
        <ThreadSidebar onNewChat={() => ui().setProjectPickerOpen(true)} />
        <ThreadView {...props} />
      </div>
    </CoreProvider>,
  )
  return client
}

test('a first message without a project begins an idea', async ({ core }) => {
  const client = await open(core, { presentation: 'start' })
  // The ids from before the message, so that the project it creates can be told from those that
  // already exist.
  const known = new Set((await client.listProjects()).map(({ id }) => id))
  await userEvent.fill(field, 'A lamp that follows the sun')
  await say()
  // This wait has to come before the lists are read: they are fetched once, without polling, and
  // could otherwise miss the new project.
  await expect.element(conversation).toHaveTextContent('A lamp that follows the sun')
  const begun = (await client.listProjects()).filter(({ id }) => !known.has(id))
  // Matching against an array also checks its length, so exactly one project may have been added.
  expect(begun).toMatchObject([{ isDraft: true }])
  const threads = (await client.listThreads()).filter(({ projectId }) => projectId === begun[0]?.id)
  expect(threads).toMatchObject([{ id: ui().activeThreadId }])
})

test('a chat that could not be made leaves one idea, with the message and the reason in it', async ({ core }) => {
  const requests: string[] = []
  // Built here instead of through `open`, because the rendered client itself must have the failing
  // `fetch`.
  const client = new CoreClient({
    baseUrl: core.url,
    token: core.token,
    // Inside this method `fetch` still means the global function, so requests other than the
    // creation of a thread go on to the core service.
    async fetch(url, init) {
      // The method is part of the comparison, so that reading with 'GET /threads' keeps working
      // while 'POST /threads' fails.
      const request = `${init?.method} ${new URL(url as string).pathname}`
      requests.push(request)
      return request === 'POST /threads' ? new Response('The disk is full.', { status: 500 }) : fetch(url, init)
    },
  })
  await render(
    <CoreProvider client={client}>
      <ThreadView presentation="start" />
    </CoreProvider>,
  )
  await userEvent.fill(field, 'A lamp')
  // The second try shows that the project from the first is used again: thread requests go from 1
  // to 2, project requests stay at 1.
  for (const tries of [1, 2]) {
    await expect.element(page.getByRole('button', { name: 'Send' })).toBeEnabled()
    await userEvent.click(page.getByRole('button', { name: 'Send' }))
    // The alert of the first try may still be on the page during the second, so the number of
    // requests is what proves that another attempt was made.
    await expect.poll(() => requests.filter((request) => request === 'POST /threads')).toHaveLength(tries)
    await expect.element(page.getByRole('alert')).toHaveTextContent('The disk is full.')
  }
  // The text has moved from the key of a new chat without a project to that of the project just
  // made, and no third draft exists.
  expect(ui().drafts).toEqual({ [newChatDraftKey(ui().activeProjectId)]: 'A lamp', [newChatDraftKey(null)]: '' })
  expect(requests.filter((request) => request === 'POST /projects')).toHaveLength(1)
})

test('without a project, a message asks for one', async ({ core }) => {
  await open(core)
  await expect.element(page.getByRole('heading', { name: 'How can I help with your board?' })).toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Choose project' }))
  expect(ui().projectPickerOpen).toBe(true)
})

test('a chat of another project is not opened over the open one', async ({ core }) => {
  const client = await open(core)
  const [lamp, radio] = [await client.createProject('Lamp'), await client.createProject('Radio')]
  const { id } = await client.createThread({ agentId: 'claude', projectId: radio.id })
  // No project is open yet, so the view may open the chat's own one and keep the chat active.
  ui().setActiveThread(id)
  await expect.poll(() => ui().activeProjectId).toBe(radio.id)
  expect(ui().activeThreadId).toBe(id)

  ui().closeProject()
  // With Lamp open, the same call ends differently: the view clears the active chat instead of
  // switching to Radio.
  ui().setActiveProject(lamp.id)
  ui().setActiveThread(id)
  await expect.poll(() => ui().projectExitRequested).toBe(true)
  expect(ui()).toMatchObject({ activeProjectId: lamp.id, activeThreadId: null })
})

test('chats are renamed, branched and deleted from their menu, by keyboard', async ({ core }) => {
  const client = await open(core)
  const { id: projectId } = await client.createProject('Clock')
  const { id } = await client.createThread({ agentId: 'claude', projectId, title: 'Display' })
  await client.queueMessage(id, { content: 'rehearse text' })
  ui().setActiveProject(projectId)
  ui().setActiveThread(id)
  await expect.element(conversation).toHaveTextContent('rehearse text')
  // Done once a message is on the page, so that the accessibility check covers a filled
  // conversation.
  expect(await seriousProblems()).toEqual([])

  // Picks an entry of a chat's menu with the keyboard alone. `title` must be the chat's present
  // name, since the menu is found by it.
  const choose = async (title: string, item: string) => {
    ;(await menuOf(title).findElement()).focus()
    await userEvent.keyboard('{Enter}')
    // Arrow keys pressed before the menu has taken the focus would go elsewhere.
    await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toHaveFocus()
    // These are the rows below 'Pin', in the order of the menu: 'Branch' takes two presses of the
    // arrow. The list must follow the menu, and a name missing from it would run to the end and
    // choose 'Delete'.
    for (const row of ['Rename', 'Branch', 'Delete']) {
      await userEvent.keyboard('{ArrowDown}')
      if (row === item) break
    }
    await userEvent.keyboard('{Enter}')
  }
  await choose('Display', 'Rename')
  // Typed without naming a field, so this works only if renaming takes the focus and the typed
  // text replaces the old title.
  await userEvent.keyboard('Seven segments{Enter}')
  await expect.element(chat('Seven segments')).toHaveFocus()

  await choose('Seven segments', 'Branch')
  await expect.element(page.getByRole('heading', { name: 'Seven segments (branch)' })).toBeVisible()
  await expect.element(conversation).toHaveTextContent('rehearse text')

  // Left unsent on purpose, for the check at the end that deleting the chat here also discards its
  // draft.
  await field.fill('Half a thought')
  await choose('Seven segments (branch)', 'Delete')
  const dialog = page.getByRole('dialog', { name: 'Delete chat?' })
  await expect.element(dialog).toHaveTextContent('Delete Seven segments (branch)? This cannot be undone.')
  await userEvent.click(dialog.getByRole('button', { name: 'Delete' }))
  await expect.element(dialog).not.toBeInTheDocument()
  await expect.element(page.getByRole('heading', { name: 'What would you like to work on?' })).toBeVisible()
  await expect.element(field).toHaveFocus()
  expect(await client.listThreads({ projectId })).toMatchObject([{ title: 'Seven segments' }])
  // Searching the serialized drafts finds the text under whichever key it might have been kept.
  expect(JSON.stringify(ui().drafts)).not.toContain('Half a thought')
})

test('what another window does to the chat is seen at once', async ({ core }) => {
  const client = await open(core)
  const { id } = await client.createThread({ agentId: 'claude', title: 'Shared' })
  ui().setActiveThread(id)
  await expect.element(page.getByRole('heading', { name: 'Shared' })).toBeVisible()
  await client.queueMessage(id, { content: 'Hello from the other window' })
  await expect.element(conversation).toHaveTextContent('Hello from the other window')
  await client.patchThread(id, { title: 'Ours' })
  await expect.element(chat('Ours')).toBeVisible()
  // Unlike a deletion from the chat's own menu, one from another window must not cost the user
  // this text.
  await field.fill('Half a thought')
  await client.deleteThread(id)
  await expect.element(chat('Ours')).not.toBeInTheDocument()
  await expect.element(page.getByRole('heading', { name: 'This chat was deleted' })).toBeVisible()
  // Limited to the thread view, because the sidebar beside it has its own way to start a chat.
  // This button moves the draft along.
  await page.getByTestId('thread-view').getByRole('button', { name: 'New chat' }).click()
  await expect.element(field).toHaveValue('Half a thought')
})

test('a chat whose messages cannot be read says so, and tries again', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createThread({ agentId: 'claude', title: 'Shared' })
  await client.queueMessage(id, { content: 'Hello' })
  // Fails the messages but not the chat itself, which is the case where the view would otherwise
  // look like an empty chat.
  const rules = [{ on: `GET /threads/${id}/messages`, status: 500, body: {} }]
  // Has to be in place before the chat is opened, so that the first load already fails.
  await client.request('/test-state', { method: 'PUT', json: { rules } })
  await open(core)
  ui().setActiveThread(id)
  await expect.element(page.getByText('Could not load this chat')).toBeVisible()
  // Lifting the rule changes nothing on the page by itself; the button below has to fetch again.
  await client.request('/test-state', { method: 'PUT', json: { rules: [] } })
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(conversation).toHaveTextContent('Hello')
})

test('an old message is found and shown', async ({ core }) => {
  const client = await open(core)
  const { id: projectId } = await client.createProject('Scale')
  const { id } = await client.createThread({ agentId: 'claude', projectId, title: 'Load cell' })
  // 'heater' stands in the message but in neither the title nor the project's name, so a hit must
  // come from the message text.
  await client.queueMessage(id, { content: 'Keep the load cell away from the heater' })
  await client.patchThread(id, { archived: true })

  await userEvent.fill(page.getByRole('searchbox', { name: 'Find projects or chats' }), 'heater')
  await expect.element(page.getByText('No matching projects.')).toBeVisible()
  await expect.element(page.getByRole('heading', { name: 'Load cell · Archived' })).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  // Without `exact` the name matches as a substring, so the beginning of the message is enough.
  await userEvent.click(page.getByRole('button', { name: 'Keep the load cell away' }))
  await expect.element(conversation.getByText('Keep the load cell away')).toBeVisible()
  // Opening the hit has to set the project as well as the chat, although the chat is archived and
  // no project was open before.
  expect(ui()).toMatchObject({ activeProjectId: projectId, activeThreadId: id })
})
