/*
 * Plays whole conversations against a running core service and operates the drawn ThreadView as a
 * user would. openChat creates a project and a thread through the client, selects them in the UI
 * store and renders the view. A test then sends a prompt, often a list of steps for the agent to
 * act out, and what happens reaches the page by way of the core. Since runs go on by themselves,
 * tests wait for something visible before they take the next step. Approvals and questions hold a
 * run until they are answered or the run is stopped.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import lamp from '../../../../../apps/core/src/board/fixtures/lamp.kicad_sch?raw'
import driver from '../../../../../apps/core/src/board/fixtures/driver.kicad_sch?raw'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { applyThemeIdTo } from '../../state/theme.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ThreadView } from '../embed/thread-view.tsx'

beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

/**
 * Locators look only when they are used, so these can be made before anything is rendered.
 */
const conversation = page.getByRole('region', { name: 'Conversation' })
const button = (name: string | RegExp) => conversation.getByRole('button', { name })
/**
 * `exact` asks for the whole text of an element when a string is given. Regular expressions still
 * match a piece of it.
 */
const text = (words: string | RegExp) => conversation.getByText(words, { exact: true })

/** A chat in a new project, in which the agent shows what it is told to. */
async function openChat(core: TestCore) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  // Stands in for the host's clipboard, so that a test can read what was copied.
  const copyText = vi.fn<(text: string) => Promise<void>>(() => Promise.resolve())
  const { id: projectId } = await client.createProject('Lamp')
  const { id } = await client.createThread({ agentId: 'claude', projectId })
  // Selected before rendering, because the view is given no thread of its own and takes it from
  // the store.
  useUiStore.getState().setActiveProject(projectId)
  useUiStore.getState().setActiveThread(id)
  await render(
    <CoreProvider client={client} host={{ ...nullHost, copyText }}>
      <div className="h-[800px]">
        <ThreadView />
      </div>
    </CoreProvider>,
  )
  await expect.element(conversation).toBeVisible()
  const send = (content: string) => client.queueMessage(id, { content })
  return {
    client,
    projectId,
    copyText,
    send,
    // The steps travel as JSON within an ordinary message, after the word that makes the agent act
    // them out.
    rehearse: (...steps: object[]) => send(`rehearse ${JSON.stringify(steps)}`),
  }
}

test('a long command is there to read, and the decision stays in sight beside all that belongs to it', async ({
  core,
}) => {
  const { rehearse } = await openChat(core)
  // Sixty lines are long enough to push the buttons out of the window if the opened command took
  // all the room it wanted.
  const summary = Array.from({ length: 60 }, (_, line) => `echo ${line} &&`).join('\n')
  await rehearse({ approve: { name: 'bash', input: { command: summary }, summary, forChat: true } })
  await expect.element(text('Also holds for later commands of this chat.')).toBeVisible()
  await button(/^echo 0/).click()
  await expect.element(text('bash')).toBeVisible()
  // A ratio of 1 asks for the whole button, not just an edge of it.
  await expect.element(button('Approve')).toBeInViewport({ ratio: 1 })
  await button('Deny').click()
  await expect.element(text('denied')).toBeVisible()

  await rehearse({ approve: { name: 'bash', summary: 'ls' } })
  // The run is stopped while its approval is still open, which is told apart from a denial.
  await button(/^Stop current run/).click()
  await expect.element(text('not answered')).toBeVisible()
})

test('a run asks for what it needs, and folds its steps over the answer', async ({ core }) => {
  const { client, copyText, rehearse } = await openChat(core)
  await rehearse(
    { tool: { name: 'bash', input: { command: 'ls' }, output: 'board.kicad_pcb' } },
    { approve: { name: 'pcb_place', input: { reference: 'R1' }, summary: 'Turn R1 by 90°', output: 'Turned.' } },
    { ask: { question: 'Which side?', options: ['Left', 'Right'] } },
    { ask: { question: 'Which name?' } },
    { say: 'All **done**.' },
  )
  // The tool step needs nobody, so the run gets as far as the approval and waits there.
  await expect.element(text(/^Waiting for your response · \d+s$/)).toBeVisible()
  await button('Turn R1 by 90°').click()
  await expect.element(text(/"reference": "R1"/)).toBeVisible()

  // Fails only once. The second click reaches the real client, which shows that the card can still
  // be used after an error.
  vi.spyOn(client, 'answerApproval').mockRejectedValueOnce(new Error('The connection was lost.'))
  await button('Approve').click()
  await expect.element(conversation.getByRole('alert')).toHaveTextContent('The connection was lost.')
  await button('Approve').click()
  await expect.element(text('approved')).toBeVisible()

  await expect.element(conversation.getByRole('group', { name: 'Which side?' })).toBeVisible()
  // The focus lands on the question's legend, from where the keys below start.
  await expect.poll(() => document.activeElement?.textContent).toBe('Which side?')
  await expect.element(button('Submit answer')).toBeDisabled()
  // Tab enters the options, the arrow moves from Left to Right, the next Tab reaches the button
  // and Enter submits. Right is looked for again at the end.
  await userEvent.keyboard('{Tab}{ArrowDown}{Tab}{Enter}')
  await expect.element(text('Answer submitted')).toBeVisible()

  await userEvent.fill(conversation.getByRole('textbox', { name: 'Your answer' }), ' Lamp 2 ')
  await button('Submit answer').click()
  // Finds the bold word: Markdown makes it an element of its own, whose whole text is `done`.
  await expect.element(text('done')).toBeVisible()
  await expect.element(text(/^Worked for \d+s$/)).toBeVisible()
  // The finished run has folded its steps, and they are gone from the page rather than merely
  // hidden from view.
  expect(button('Turn R1 by 90°').elements()).toEqual([])

  await button('Copy message').last().click()
  // The Markdown source of the answer is copied, with its asterisks and without the steps.
  expect(copyText).toHaveBeenCalledExactlyOnceWith('All **done**.')
  // From here everything is unfolded again, level by level: the run, its group of tools, the
  // single call, and then its output.
  await text(/^Worked for/).click()
  await expect.element(text('Lamp 2')).toBeVisible()
  await expect.element(text('Right')).toBeVisible()
  await button('Used tools').click()
  await button('Ran ls').click()
  await expect.element(text('board.kicad_pcb')).toBeVisible()
})

test('a stopped run leaves a question that a message can still answer', async ({ core }) => {
  const { rehearse } = await openChat(core)
  await rehearse({ ask: { question: 'Which side?', options: ['Left', 'Right'] } })
  await conversation.getByRole('radio', { name: 'Write my own answer' }).click()
  // Typed but not submitted when the run is stopped.
  await userEvent.fill(conversation.getByRole('textbox'), 'The top')
  await button(/^Stop current run/).click()
  await expect.element(text(/^Worked for \d+s · Stopped$/)).toBeVisible()

  await button('Answer in chat').click()
  // The typed answer has outlived the stop and the change of the card.
  await expect.element(conversation.getByRole('textbox')).toHaveValue('The top')
  await conversation.getByRole('radio', { name: 'Right' }).click()
  await button('Review answer in chat').click()
  const draft = page.getByRole('textbox', { name: 'Message' })
  // The answer is only put into the message field together with its question. Nothing is sent
  // until the user does so.
  await expect.element(draft).toHaveValue('About your earlier question: Which side?\nMy answer: Right')
  await expect.element(draft).toHaveFocus()
  // Nothing has been sent yet, so the question can still be answered.
  await expect.element(button('Answer in chat')).toBeVisible()
})

test('a failure is explained where the answer would be, and brings the prompt back', async ({ core }) => {
  const { send } = await openChat(core)
  await send('rehearse failure')
  // The raw error is replaced by an explanation in plain words.
  await expect.element(text('This model is busy right now')).toBeVisible()
  await expect.element(text(/Failed$/)).toBeVisible()
  await button('Review prompt').click()
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveValue('rehearse failure')

  await send('rehearse silent')
  // This run fails without writing a message, and still gets a row of its own. The first failure
  // is on the page too, which makes two.
  await expect.poll(() => text(/Failed$/).elements().length).toBe(2)
})

test('images show in their place, those that the agent only looked at in their opened card', async ({ core }) => {
  const { client, projectId, rehearse } = await openChat(core)
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'
  await client.writeFile(projectId, 'renders/pcb.svg', drawing)
  // The first tool yields an image to show and a file that is none. The second marks its image as
  // one for inspection. The question at the end keeps the run from finishing, so its steps are not
  // folded.
  await rehearse(
    { tool: { name: 'render_pcb_svg', output: { files: ['renders/pcb.svg', 'drc.json'] } } },
    { tool: { name: 'render_view', output: { _imagePresentation: 'inspection', image: 'renders/pcb.svg' } } },
    { ask: { question: 'Go on?' } },
  )
  const images = () => conversation.getByRole('img', { name: 'renders/pcb.svg' }).elements().length
  await expect.element(text('Go on?')).toBeVisible()
  // Only the image of the first tool. That of the second appears when its card is opened, which
  // makes two below.
  await expect.poll(images).toBe(1)
  await button('Used tools').click()
  await button('Used render_view').click()
  await expect.poll(images).toBe(2)
})

test('a component that was found is shown on its sheet', async ({ core }) => {
  const { client, projectId, send } = await openChat(core)
  // R1 can be found in one place only, so the agent has nothing to ask. R2 is made ambiguous by
  // the file that follows.
  await client.writeFile(projectId, 'board.kicad_sch', lamp)
  // The same reference on both sheets that share this file.
  await client.writeFile(projectId, 'parts/driver.kicad_sch', driver.replaceAll('"R3"', '"R2"'))
  await send('show R1 on the schematic')
  await text(/^Worked for/).click()
  await button('Used tools').click()
  await button('Show R1 on schematic').click()
  const shown = () => useUiStore.getState().schematicFocus?.focus
  await expect.poll(shown).toMatchObject({ reference: 'R1' })

  await send('show R2 on the schematic')
  // Two sheets hold an R2, so the run asks which one is meant before it can finish.
  await conversation.getByRole('radio', { name: '/Right/' }).click()
  await button('Submit answer').click()
  // The second run must have finished too, or `nth(1)` would find nothing to open.
  await expect.poll(() => text(/^Worked for/).elements()).toHaveLength(2)
  await text(/^Worked for/)
    .nth(1)
    .click()
  await button('Used tools').nth(1).click()
  // The answer was /Right/, but the card lets the user pick any of the sheets. The last button is
  // that of /Left/, and the focus follows the click, not the answer.
  await conversation.getByRole('region', { name: 'Choose schematic sheet' }).getByRole('button').last().click()
  await expect.poll(shown).toMatchObject({ reference: 'R2', sheet: { hierarchyPath: '/Left/' } })
})

test('a branch leads back to its chat, as long as there is one', async ({ core }) => {
  const { client, projectId } = await openChat(core)
  const parent = await client.createThread({ agentId: 'claude', projectId, title: 'Lamp driver' })
  const branch = await client.createThread({ agentId: 'claude', projectId, parentThreadId: parent.id })
  useUiStore.getState().setActiveThread(branch.id)
  // The button bears the title of the parent chat.
  await button('Lamp driver').click()
  expect(useUiStore.getState().activeThreadId).toBe(parent.id)

  useUiStore.getState().setActiveThread(branch.id)
  await client.deleteThread(parent.id)
  // With the parent its title is gone, so a general name takes its place.
  await expect.element(button('parent thread')).toBeVisible()
})

test('every part can be read and operated by everybody', async ({ core }) => {
  const { send } = await openChat(core)
  await send('rehearse tour')
  await expect.element(button('Approve')).toBeVisible()
  // Cards are opened first, so that their contents are examined as well.
  await button('Used tools').click()
  await expect.element(button(/^Failed capability_call/)).toBeVisible() // it has ended well, but with a refusal
  await button(/^Failed route_run/).click()
  // Colours differ from theme to theme, so a page that passes in one may fail in another. The
  // theme is set on the root element, and the page is examined anew each time.
  for (const theme of THEME_IDS) {
    applyThemeIdTo(theme, document.documentElement)
    expect(await seriousProblems()).toEqual([])
  }
})
