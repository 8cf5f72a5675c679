/*
 * Tests the composer against a running core, with a small Chat component in place of the real
 * conversation view. Chat takes the open chat from the UI store, lists its messages and creates a
 * thread when the composer asks for one. The test follows messages through sending, queueing,
 * cancelling and stopping, and reads the outcome from the list and the queue strip.
 */
import { useQueryClient } from '@tanstack/react-query'
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { test } from '../../../../tests/page-core.ts'
import { CoreClient } from '../../core/client.ts'
import { CoreProvider, useCoreClient } from '../../core/provider.tsx'
import { threadsKey } from '../../core/query-keys.ts'
import { useMessages, useThread } from '../../core/threads.ts'
import { newChatDraftKey } from '../shell/state/areas.ts'
import { useUiStore } from '../shell/state/ui-store.ts'
import { Composer } from './composer.tsx'

beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

/** The open chat as plain lines, and its composer. */
function Chat() {
  const client = useCoreClient()
  const cache = useQueryClient()
  const { activeProjectId, activeThreadId } = useUiStore()
  const { data: thread } = useThread(activeThreadId)
  const { data: messages = [] } = useMessages(activeThreadId)
  // Messages with a status, such as queued ones, are left out, so the list holds what has really
  // entered the conversation.
  const said = messages.filter(({ status }) => !status)
  return (
    <>
      <ul aria-label="Conversation">
        {said.map(({ id, contentMd }) => (
          <li key={id}>{contentMd}</li>
        ))}
      </ul>
      <Composer
        key={activeThreadId ?? newChatDraftKey(activeProjectId)}
        thread={thread ?? null}
        loadingThread={activeThreadId !== null && !thread}
        onCreateThread={async (choice) => {
          // The new thread is returned without waiting for the list of threads to reload, so
          // sending can go on at once.
          const created = await client.createThread({ ...choice, projectId: activeProjectId })
          void cache.invalidateQueries({ queryKey: threadsKey })
          return created
        }}
      />
    </>
  )
}

const field = page.getByRole('textbox', { name: 'Message' })
const said = () =>
  page
    .getByRole('list', { name: 'Conversation' })
    .getByRole('listitem')
    .elements()
    .map((item) => item.textContent)
const queue = page.getByRole('region', { name: 'Queued messages' })

async function openProject(core: { url: string; token: string }) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Lamp')
  useUiStore.getState().setActiveProject(id)
  await render(
    <CoreProvider client={client}>
      <Chat />
    </CoreProvider>,
  )
  // The composer focuses its field when it mounts. Waiting for that lets the test type with plain
  // keyboard calls.
  await expect.element(field).toHaveFocus()
  return client
}

test('messages wait behind the agent, can be taken back, and the agent can be stopped', async ({ core }) => {
  await openProject(core)
  await userEvent.keyboard('rehearse slow{Enter}')
  // The answer has begun and is still running, which is what makes the next messages queue instead
  // of starting a run.
  await expect.poll(said).toEqual(['rehearse slow', expect.stringContaining('0 s …')])
  await expect.element(field).toHaveFocus()

  await userEvent.keyboard('First{Enter}')
  await expect.element(queue).toHaveTextContent('1.First')
  await userEvent.keyboard('Second{Enter}')
  await expect.element(queue).toHaveTextContent('2.Second')
  await page.getByRole('button', { name: 'Cancel queued message 1' }).click()
  await expect.element(queue).not.toHaveTextContent('First')

  // Stopping ends the current run alone: `Second` is still queued and moves into the conversation,
  // while the cancelled `First` must not appear.
  await page.getByRole('button', { name: 'Stop current run; queued messages stay scheduled' }).click()
  await expect.poll(said).toContain('Second')
  expect(said()).not.toContain('First')
})
