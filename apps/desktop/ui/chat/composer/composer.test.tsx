/*
 * Runs the chat view in a real browser page against a running core service, and checks what the
 * user sees as well as what the core has stored. Each test gets its core from the fixture, usually
 * opens a new project through openProject, and then writes with say, keyboard or clicks. Failures
 * and delays are staged in two ways: by rules sent to the core, or by a fetch function that loses
 * requests or answers. The UI store is shared by the whole page, so it is set back before each
 * test, and tests also use it directly to add attachments or to open a chat.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { say } from '../../../../../tests/say.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { automationApi } from '../../automation/automation-api.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import type { CoreClientOptions } from '../../../data/connection/requests.ts'
import { applyThemeIdTo } from '../../state/theme.ts'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ThreadView, type ThreadViewProps } from '../embed/thread-view.tsx'

// The second argument replaces the state instead of merging into it, so drafts, attachments and
// the open project of one test don't reach the next.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

const field = page.getByRole('textbox', { name: 'Message' })
const queue = page.getByRole('region', { name: 'Queued messages' })
const alert = page.getByRole('alert')
const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * Takes the texts of the user's messages as they stand on the page at this moment, in page order.
 * It doesn't wait, so tests hand it to expect.poll.
 */
const sent = () =>
  page
    .getByRole('article', { name: 'Your message' })
    .elements()
    .map((message) => message.querySelector('.zq-message > p')?.textContent)

/**
 * Makes a new client on every call. Tests use further ones to set rules beside the client under
 * test, and to stand for a connection made anew.
 */
const connect = ({ url, token }: TestCore, options?: Partial<CoreClientOptions>) =>
  new CoreClient({ baseUrl: url, token, ...options })

const chat = (client: CoreClient, props?: ThreadViewProps) => (
  <CoreProvider client={client}>
    <div className="h-[800px]">
      <ThreadView {...props} />
    </div>
  </CoreProvider>
)

/** Opens a new chat in a new project. */
async function openProject(core: TestCore, options?: Partial<CoreClientOptions>) {
  // The options go only to the client the page uses; a fetch that fails on purpose therefore
  // doesn't touch the rules sent by arrange.
  const client = connect(core, options)
  const { id } = await client.createProject('Lamp')
  useUiStore.getState().setActiveProject(id)
  const view = await render(chat(client))
  await expect.element(field).toHaveFocus()
  await expect.element(button(/^Agent and model/)).toBeEnabled() // until then nothing can be sent
  return { client, view, projectId: id }
}

/**
 * Waits until the send button has become "Stop": only then is a message that follows sure to be
 * queued instead of starting a run.
 */
async function startSlowRun() {
  await say('rehearse slow')
  await expect.element(page.getByTestId('send-message')).toHaveAccessibleName(/^Stop/)
  await expect.element(field).toHaveFocus()
}

/**
 * Reads the field once, without waiting, so something must have settled the page before.
 */
const draft = () => (field.element() as HTMLTextAreaElement).value

/** Has the core service answer some requests in another way. */
const arrange = (core: TestCore, rules: object[]) =>
  connect(core).request('/test-state', { method: 'PUT', json: { rules } })

test('messages wait behind the agent, can be taken back, and the agent can be stopped', async ({ core }) => {
  await openProject(core)
  await startSlowRun()

  // With an agent at work, these two go into the queue, numbered in the order they were sent.
  await say('First')
  await expect.element(queue).toHaveTextContent('1.First')
  await say('Second')
  await expect.element(queue).toHaveTextContent('2.Second')
  await button('Cancel queued message 1').click()
  await expect.element(queue).not.toHaveTextContent('First')

  // The field is empty while the agent runs, so this same button now means "Stop". Ending the run
  // lets the queue go on with 'Second'; 'First' was cancelled and must not turn up.
  await page.getByTestId('send-message').click()
  await expect.poll(sent).toEqual(['rehearse slow', 'Second'])
  await expect.element(field).toHaveFocus()
})

test('a message whose answer is lost is neither lost nor sent twice', async ({ core }) => {
  // 'before' loses the request on its way, so the core never hears of it; 'after' lets the core
  // handle it and loses only the answer. The page sees the same TypeError in both cases, and can't
  // tell from it whether the message arrived.
  let breaks = ''
  await openProject(core, {
    async fetch(url, init) {
      const isMessage = init?.method === 'POST' && (url as string).includes('/messages')
      if (isMessage && breaks === 'before') throw new TypeError('Failed to fetch')
      const answer = await fetch(url, init)
      if (isMessage && breaks === 'after') throw new TypeError('Failed to fetch')
      return answer
    },
  })
  // Nothing has reached the core, so the text has to be back in the field for another try.
  breaks = 'before'
  await say('One')
  await expect.element(alert).toBeVisible()
  await expect.element(field).toHaveValue('One')

  // Now the core takes 'One', but the page is told of a failure.
  breaks = 'after'
  await say()
  await expect.element(alert).toBeVisible()
  // Says it once more with the same text. As breaks is still 'after', no message request has been
  // answered yet; even so the core must hold 'One' a single time, and the field must empty.
  await say()
  await expect.poll(sent).toEqual(['One'])
  await expect.element(field).toHaveValue('')

  // The core has 'Two', though the page shows an error. The text then grows to 'Two and a half',
  // which makes it another message: both are expected, and the edited one must not be taken for a
  // repeat.
  await say('Two')
  await expect.element(alert).toBeVisible()
  breaks = ''
  await say(' and a half')
  await expect.poll(sent).toEqual(['One', 'Two', 'Two and a half'])
})

test('a message keeps its way when the connection is made anew', async ({ core }) => {
  const { client, view } = await openProject(core)
  const { id } = await client.createThread({ agentId: 'claude', projectId: useUiStore.getState().activeProjectId })
  useUiStore.getState().setActiveThread(id)
  // A held request stays unanswered until the rules are replaced, which keeps the page in its
  // sending state for as long as the test needs.
  await arrange(core, [{ on: `POST /threads/${id}/messages`, held: true }])
  await expect.element(button(/^Agent and model/)).toBeEnabled()
  await say('One')
  // Gives the view a new client while the old one's request is still under way. The button must go
  // on showing that a message is being sent.
  await view.rerender(chat(connect(core)))
  await expect.element(button('Sending message')).toBeVisible()
  // Enter must not send a second time during sending, while the letters after it must still arrive
  // in the field.
  await userEvent.keyboard('{Enter} and more')
  // An empty list of rules lets the held request go through.
  await arrange(core, [])
  await expect.poll(sent).toEqual(['One'])
  await expect.element(button('Send message')).toBeEnabled()
  // The text sent was 'One', but the draft has changed since, so it is kept whole and not cut down
  // to the part that was added.
  expect(draft()).toBe('One and more')
})

test('what is typed while a message is sent stays', async ({ core }) => {
  const { projectId } = await openProject(core)
  // The draft of a chat that doesn't exist yet is kept under its project's id, and this is the key
  // the composer on the page reads.
  const key = `__new__:${projectId}`
  const photo = { path: 'photo.png', mime: 'image/png', label: 'photo.png' }
  useUiStore.getState().addAttachment(key, photo)
  await arrange(core, [{ on: 'POST /threads', held: true }])
  await say('One')
  await button('Remove attachment').click()
  // A copy with equal content but another identity. Sent attachments are told apart by identity,
  // so the first photo goes with the message and this one stays in the draft.
  useUiStore.getState().addAttachment(key, { ...photo })
  await userEvent.type(field, ' x{Backspace}{Backspace}') // reads the same again, but the user has touched it
  await arrange(core, [])
  await expect.element(button('Send message')).toBeEnabled()
  expect(draft()).toBe('One')
  await expect.element(page.getByText('photo.png')).toBeVisible()
  expect(useUiStore.getState().activeThreadId).toBeNull() // there is still something to say in the new chat
})

test('a chat that was made for a refused message gets the next one', async ({ core }) => {
  const { client, projectId } = await openProject(core)
  await userEvent.keyboard('x{Backspace}')
  // No file is at this path, so the message is refused, but only after the chat for it has been
  // made.
  const file = { path: '/nowhere/photo.png', mime: 'image/png', label: 'photo.png' }
  useUiStore.getState().addAttachment(`__new__:${projectId}`, file)
  await say('One')
  await expect.element(alert).toBeVisible()
  await button('Remove attachment').click()
  await userEvent.click(field)
  await say()
  await expect.poll(sent).toEqual(['One'])
  // One chat, not two: the second attempt went into the chat that the refused one had left behind.
  expect(await client.listThreads({ projectId })).toHaveLength(1)
})

test('the first message of an idea says why it was not sent, also in the project made for it', async ({ core }) => {
  // With times set to 1, only the first attempt to make a chat fails; the later one reaches the
  // core as usual.
  await arrange(core, [{ on: 'POST /threads', status: 500, body: { message: 'The disk is full.' }, times: 1 }])
  const view = await render(chat(connect(core), { presentation: 'start' }))
  await userEvent.fill(field, 'A lamp that follows the sun')
  await say()
  await expect.element(alert).toBeVisible()
  await view.rerender(chat(connect(core), { presentation: 'start' })) // as after a restart of the core service
  await expect.element(alert).toBeVisible()
  expect(draft()).toBe('A lamp that follows the sun')
  await userEvent.click(field)
  await say()
  await expect.poll(sent).toEqual(['A lamp that follows the sun'])
  // The idea's project was made before the chat failed. The second attempt has to use it again, or
  // there would be two draft projects here.
  const ideas = (await connect(core).listProjects()).filter(({ isDraft }) => isDraft)
  expect(ideas).toHaveLength(1)
})

test('agent, effort and permissions are chosen with the keyboard alone', async ({ core }) => {
  const { client } = await openProject(core)
  await say('hello')
  await expect.poll(sent).toEqual(['hello'])
  const agent = button(/^Agent and model/)
  await expect.element(agent).toBeEnabled()

  agent.element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitem', { name: 'Board guide' })).toHaveFocus()
  // Goes from the agent into its models and picks 'built-in', which the saved setting below
  // confirms.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{ArrowDown}{Enter}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(agent).toHaveFocus()
  // The choice is saved by a request of its own, so the core is asked repeatedly until it shows.
  await expect.poll(async () => (await client.getSettings()).agents['claude']?.model).toBe('built-in')

  await expect.element(agent).toHaveTextContent('built-in') // the menu begins anew with what is chosen
  await userEvent.keyboard('{Enter}')
  const effort = page.getByRole('menuitem', { name: /^Reasoning effort/ })
  await expect.element(effort).toBeVisible()
  // End goes to the last item, and the effort is the one above it.
  await userEvent.keyboard('{End}{ArrowUp}')
  await expect.element(effort).toHaveFocus()
  await userEvent.keyboard('{Enter}{ArrowDown}{ArrowDown}{Enter}')
  // Choosing an effort leads back to the item it was opened from, whose name now carries the
  // choice. The menu is still open, hence the Escape that follows.
  await expect.element(page.getByRole('menuitem', { name: 'Reasoning effort: Low' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(agent).toHaveTextContent('built-in Low')

  await userEvent.keyboard('{Shift>}{Tab}{/Shift}')
  const permissions = button('Permissions: Run without approval')
  permissions.element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitemradio', { name: /Run without/ })).toHaveFocus()
  // The menu opens on the permission in force, so one step up is "Ask for approval". Focus then
  // returns to the button, which is looked up by its new name.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await expect.element(button('Permissions: Ask for approval')).toHaveFocus()
})

test('no agent is named while nobody tells who answers', async ({ core }) => {
  // Without an answer to this request the page can't know which agent would reply, and the button
  // must not claim one.
  await arrange(core, [{ on: 'GET /doctor', status: 500, body: {} }])
  await openProject(core)
  await expect.element(button(/^Agent and model/)).toHaveAccessibleName(/^Agent and model: Agent: /)
  await arrange(core, [])
})

test('a choice that could not be saved for new chats holds in this one', async ({ core }) => {
  const { client } = await openProject(core)
  // Only the first attempt to save the default fails, so the Retry button further down can
  // succeed.
  await arrange(core, [{ on: 'PUT /settings/agent-preference', status: 404, body: {}, times: 1 }])
  await expect.element(button(/^Agent and model/)).toBeEnabled()
  await button(/^Agent and model/).click()
  await page.getByRole('menuitem', { name: 'Codex' }).click()
  await page.getByRole('menuitemradio').first().click()
  // The choice applies to this chat although it wasn't saved. The notice tells the two apart, and
  // Codex's own setup notice appears beside it.
  await expect.element(page.getByText('Using Codex · default not saved')).toBeVisible()
  await expect.element(page.getByText('Codex is not installed')).toBeVisible()
  await button('Retry').click()
  await expect.poll(async () => (await client.getSettings()).defaultAgent).toBe('codex')
  // Puts the default agent back to 'claude', as the retry has really changed the core's settings.
  await client.saveAgentPreference({ agentId: 'claude', model: null })
})

test('a question is answered in the conversation, unless the user wants to write', async ({ core }) => {
  await openProject(core)
  // The rehearsing agent takes these steps as JSON from the message: it asks first, and says
  // 'Done.' after that.
  const steps = [{ ask: { question: 'Which side?', options: ['Front', 'Back'] } }, { say: 'Done.' }]
  await userEvent.fill(field, `rehearse ${JSON.stringify(steps)}`)
  await say()
  await expect.element(page.getByText('Answer the question above')).toBeVisible()
  // While the question waits and the draft is empty, the composer folds up and the field is taken
  // off the page, not just hidden.
  await expect.element(field).not.toBeInTheDocument()
  await button('Write a message instead').click()
  await expect.element(field).toHaveFocus()
})

test('a command is completed, and becomes a prompt for the agent', async ({ core }) => {
  await openProject(core)
  await userEvent.keyboard('/p')
  await button('/parts [request]').click()
  await expect.element(field).toHaveFocus()
  await say('add 4 M3 screws')
  // The user typed only the request; the command wraps it in a longer prompt. In the pattern, [^]
  // matches any character including line breaks, which a dot would not.
  await expect.poll(() => sent()[0]).toMatch(/"toolset":"project"[^]*\nRequest: add 4 M3 screws$/)
})

test('the agent finishes a board by itself until it is stopped', async ({ core }) => {
  await openProject(core)
  await expect.element(button('Finish it')).toBeEnabled()
  // Typed as a message, but it starts the run instead of going to the agent as text. That is why
  // the field must be empty afterwards.
  await say('/finish-it')
  const panel = page.getByTestId('finish-it-panel')
  await expect.element(panel).toHaveTextContent('Verify DRC / ERC')
  await expect.element(panel).toHaveTextContent('Skipped: Finish schematic') // there is none
  await expect.element(field).toHaveValue('')
  // The run needs a chat, so one has been made and opened, although the user never sent a first
  // message.
  await expect.poll(() => useUiStore.getState().activeThreadId).not.toBeNull()

  await button('Hide details').click()
  await expect.element(button(/: show details$/)).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Hide details')).toHaveFocus()
})

test('whoever takes an attachment from a message goes on writing', async ({ core }) => {
  const { projectId } = await openProject(core)
  const picture = { path: 'a.png', mime: 'image/png', label: 'a.png' }
  useUiStore.getState().addAttachment(newChatDraftKey(projectId), picture)
  await button('Remove attachment').click()
  await expect.element(field).toHaveFocus()
})

test('another program writes, chooses the agent and sends as the user would', async ({ core }) => {
  await openProject(core)
  const { __invoke: invoke } = automationApi
  // An unknown agent is turned down and the result says so. The single 'hello' expected at the end
  // shows that this call sent nothing.
  expect(await invoke('sendMessage', ['hello', 'nobody'])).toMatchObject({ sent: false })
  expect(await invoke('sendMessage', ['hello', 'claude'])).toMatchObject({ sent: true })
  await expect.poll(sent).toEqual(['hello'])
})

// Brings up as many parts as possible at once, a running agent, a queue, an attachment, a board
// context and the command suggestions, so that one check per theme covers them together.
test('everything in the composer can be read and has a name, in every theme', async ({ core }) => {
  const { projectId } = await openProject(core)
  await startSlowRun()
  await say('Then route it')
  await expect.element(queue).toBeVisible()
  // Read after the run has begun: the chat exists by now, and its draft is kept under the thread's
  // id instead of the new-chat key.
  const { activeThreadId, addAttachment, setDraftBoardContext, setAgentPickerOpen } = useUiStore.getState()
  addAttachment(activeThreadId!, { path: 'a.png', mime: 'image/png', label: 'a.png' })
  setDraftBoardContext(activeThreadId!, {
    projectId,
    sourceKey: 'k',
    label: 'A finding',
    instruction: 'U1 is near C3.',
  })
  await userEvent.keyboard('/')
  for (const theme of THEME_IDS) {
    applyThemeIdTo(theme, document.documentElement)
    await expect.poll(seriousProblems).toEqual([]) // colours take a moment to change
    // Menus are on the page only while open, so each is opened, checked and closed again before
    // the next theme.
    await button(/^Permissions/).click()
    await expect.poll(seriousProblems).toEqual([])
    await userEvent.keyboard('{Escape}')
    setAgentPickerOpen(true)
    await page.getByRole('menuitem', { name: 'Board guide' }).click()
    await expect.poll(seriousProblems).toEqual([])
    await userEvent.keyboard('{Escape}')
  }
})
