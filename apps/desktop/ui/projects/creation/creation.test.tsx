/*
 * Runs both creation dialogs in a browser against a real core service, with chosen requests
 * answered by the test instead. The tests act as a user would, by role and label, and then ask the
 * core, the store or the callbacks what really came of it. They cover the ways that can fail:
 * refused, canceled and impossible requests, after which nothing typed may be gone.
 */
import type { ReactNode } from 'react'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { nullHost } from '../../../bridge/contract/app-host.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { CreateIdeaProjectDialog } from './create-idea-project-dialog.tsx'
import { CreateProjectDialog } from './create-project-dialog.tsx'

// The store outlives a test, so its drafts would leak into the next one. The second argument
// replaces the state instead of merging into it.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

const button = (name: string | RegExp) => page.getByRole('button', { name })
const nameField = page.getByRole('textbox', { name: 'Project name' })

type Answer = (init: RequestInit) => Response | Promise<Response>

/** Shows the dialog. What `answers` names, such as "POST /projects", doesn't reach the core service. */
async function show(core: TestCore, dialog: ReactNode, answers: Record<string, Answer> = {}) {
  const address = { baseUrl: core.url, token: core.token }
  const client = new CoreClient({
    ...address,
    // The key is the method and the path without host or query, for example "POST
    // /projects/import-github". When there is no such key the request goes to the core.
    fetch: async (url, init = {}) =>
      answers[`${init.method} ${new URL(url as string).pathname}`]?.(init) ?? fetch(url, init),
  })
  // Picking a folder always yields one that doesn't exist, which is how the tests provoke a
  // failing location.
  const host = { ...nullHost, pickDirectory: async () => '/not/there' }
  await render(
    <CoreProvider client={client} host={host}>
      {dialog}
    </CoreProvider>,
  )
  // A second client without the replaced answers, so that a test can see what the core holds even
  // where the dialog is refused it.
  return new CoreClient(address)
}

const refusal = (status: number, message: string, code = 'x') => Response.json({ error: { code, message } }, { status })

test('an import keeps what was typed through all that can go wrong, and ends with the chosen board', async ({
  core,
}) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  // Serves two ends: its folder makes the name "Timer" taken, and the project itself later stands
  // in for the imported one.
  const { id } = await client.createProject('Timer')
  const boards = ['V1/timer/timer.kicad_pcb', 'V2/timer/timer.kicad_pcb', 'backups/timer.kicad_pcb']
  // Each board carries its own path as title, so that the adopted file tells which one it came
  // from.
  for (const path of boards) await client.writeFile(id, path, `(kicad_pcb (title_block (title "${path}")))`)

  // One answer for each attempt, in this order: a refused clone, a request that hangs until it is
  // aborted, and a success with three boards.
  const answers = vi
    .fn<Answer>()
    .mockReturnValueOnce(
      refusal(502, 'could not clone https://github.com/mira/timer: Could not resolve host', 'clone_failed'),
    )
    .mockImplementationOnce(
      ({ signal }) =>
        new Promise((_, reject) => {
          // Rejects with the signal's reason, as fetch does, so the form can tell a cancellation
          // from a failure.
          signal?.addEventListener('abort', () => reject(signal.reason as Error))
        }),
    )
    .mockReturnValueOnce(Response.json({ project: { id }, boards }))
  const onCreated = vi.fn<(projectId: string) => void>()
  await show(core, <CreateProjectDialog initialMode="github" onClose={() => {}} onCreated={onCreated} />, {
    'POST /projects/import-github': answers,
  })

  await userEvent.fill(page.getByRole('textbox', { name: 'Public GitHub URL' }), 'https://github.com/mira/Timer')
  await expect.element(nameField).toHaveValue('Timer')
  await expect.element(page.getByText('This folder already exists.')).toBeVisible()
  await expect.element(button('Import project')).toBeDisabled()
  // A typed name replaces the suggested one and must survive everything that follows.
  await userEvent.fill(nameField, 'Clock')
  // Picks the folder that doesn't exist, so the location check fails; going back to the default
  // makes "Clock" a free destination again.
  await userEvent.click(button('Choose folder…'))
  await expect.element(page.getByText('Couldn’t check the project location.')).toBeVisible()
  await userEvent.click(button('Use default'))
  await expect.element(page.getByText(/projects\/Clock$/)).toBeVisible()
  expect(await seriousProblems()).toEqual([])

  await userEvent.click(button('Import project'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('Could not import this repository')
  await userEvent.click(button('Import project'))
  await userEvent.click(button('Cancel import'))
  await expect.element(page.getByText('Import canceled. No project was added.')).toBeVisible()
  await expect.element(nameField).toHaveValue('Clock')
  await userEvent.click(button('Import project'))

  // V2 comes before V1 and the backup is folded away, so the focus is on V2 and Enter alone
  // chooses it.
  await expect.element(page.getByRole('option', { name: 'V2/timer' })).toHaveFocus()
  const [newest] = page.getByRole('option', { name: 'timer' }).elements()
  expect(newest).toHaveTextContent('V2/')
  await userEvent.keyboard('{Enter}')
  // Exactly one call, with the id from the last answer: the failed and the canceled attempt
  // reported nothing.
  await expect.poll(() => onCreated.mock.calls).toEqual([[id]])
  expect(await client.readFile(id, 'board.kicad_pcb')).toContain('V2/')
})

test('a project that was made counts as made, whatever the list says', async ({ core }) => {
  const onCreated = vi.fn<(projectId: string) => void>()
  // Just the listing of projects is refused. The creation reaches the core and must be reported
  // although the list can't be loaded after it.
  const client = await show(core, <CreateProjectDialog onClose={() => {}} onCreated={onCreated} />, {
    'GET /projects': () => refusal(500, 'The disk is full.'),
  })
  await userEvent.click(button('Choose folder…'))
  // The spaces around the name are dropped on the way: the core is asked for "Lamp" below.
  await userEvent.fill(nameField, ' Lamp ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Choose a different folder')
  await userEvent.click(button('Use default'))
  await userEvent.click(button('Create project'))
  await expect.poll(() => onCreated.mock.calls).toHaveLength(1)
  const lamps = (await client.listProjects()).filter(({ name }) => name === 'Lamp')
  // Together with the single call above this proves that one project was made, not two, and that
  // its id was reported. The attempt in the missing folder left none.
  expect(onCreated.mock.calls).toEqual(lamps.map(({ id }) => [id]))
})

test.for([true, false])(
  'what an idea asks for is never lost: it waits in the message field if it is not sent (conversation: %s)',
  async (hasThread, { core }) => {
    const client = new CoreClient({ baseUrl: core.url, token: core.token })
    const { id } = await client.createIdeaDraft()
    // Puts the request where the dialog reads it, as if the user had asked for a build during the
    // idea.
    await client.updateProject(id, { manifest: { ideaDraft: { requestedBuild: 'Build a lamp' } } })
    const thread = await client.createThread({ agentId: 'claude', projectId: id })
    // The request is expected in the thread's own draft, or in that of the project's new chat when
    // no conversation is open.
    const draftKey = hasThread ? thread.id : newChatDraftKey(id)
    useUiStore.getState().setDraft(draftKey, 'A small one.')
    const onClose = vi.fn<() => void>()
    await show(
      core,
      <CreateIdeaProjectDialog
        project={await client.getProject(id)}
        threadId={hasThread ? thread.id : null}
        onClose={onClose}
      />,
      { [`POST /threads/${thread.id}/messages`]: () => refusal(500, 'The disk is full.') },
    )
    const wanted = hasThread ? 'Desk lamp' : 'Wall lamp'
    await userEvent.fill(nameField, wanted)
    await userEvent.click(button(hasThread ? 'Create project & generate' : 'Create project'))
    // The refused message keeps the dialog open until the user leaves. Without a conversation
    // nothing is sent and it closes by itself, so both cases end with one call of onClose.
    if (hasThread) await userEvent.click(button('Return to project'))
    await expect.poll(() => onClose.mock.calls).toHaveLength(1)
    // The request is added after what was already written there, with an empty line between, and
    // doesn't replace it.
    expect(useUiStore.getState().drafts[draftKey]).toBe('A small one.\n\nBuild a lamp')
    const { name, manifest } = await client.getProject(id)
    // The promotion succeeded in spite of the refused message: the name is set and the idea draft
    // is gone from the manifest. The request now lives in the message draft alone.
    expect([name, manifest.ideaDraft]).toEqual([wanted, undefined])
  },
)
