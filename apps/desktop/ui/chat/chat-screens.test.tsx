/*
 * Tests the list of chats and the chat view together against a running core. `open` puts both
 * under one provider, so they share a client and its data, while the UI store carries the choice
 * of chat and project. The test writes a first message with no project chosen and expects to find
 * it in the conversation.
 */
import { beforeEach, expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { test } from '../../../../tests/page-core.ts'
import type { TestCore } from '../../../../tests/start-core.ts'
import { CoreClient } from '../../core/client.ts'
import { CoreProvider } from '../../core/provider.tsx'
import { useUiStore } from '../shell/state/ui-store.ts'
import { ThreadView, type ThreadViewProps } from './embed/thread-view.tsx'
import { ThreadSidebar } from './thread-sidebar.tsx'

// Each test begins with the store's initial state, so no project or chat is active unless the test
// sets one.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

const connect = (core: TestCore) => new CoreClient({ baseUrl: core.url, token: core.token })

/** The chat beside the list of chats, as the workspace has them. */
async function open(core: TestCore, props: ThreadViewProps = {}) {
  const client = connect(core)
  await render(
    <CoreProvider client={client}>
      <div className="grid h-[800px] grid-cols-[280px_1fr]">
        <ThreadSidebar onNewChat={() => useUiStore.getState().setProjectPickerOpen(true)} />
        <ThreadView {...props} />
      </div>
    </CoreProvider>,
  )
  return client
}

test('a first message without a project begins an idea', async ({ core }) => {
  await open(core, { presentation: 'start' })
  await userEvent.fill(page.getByRole('textbox', { name: 'Message' }), 'A lamp that follows the sun')
  await userEvent.keyboard('{Enter}')
  await expect
    .element(page.getByRole('region', { name: 'Conversation' }))
    .toHaveTextContent('A lamp that follows the sun')
})
