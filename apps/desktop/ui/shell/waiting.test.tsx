import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { useRunsStore } from '../../data/connection/runs-store.ts'
import { useUiStore } from '../state/ui-store.ts'
import { WaitingButton } from './waiting-button.tsx'
import { useWindowTitle } from './window-title.ts'

beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useRunsStore.setState(useRunsStore.getInitialState(), true)
})

const approval = (decision: string) => ({ type: 'approval', requestId: decision, tool: 'save', summary: '', decision })
const question = { type: 'question', requestId: 'side', question: 'Which side?', answer: null }
const message = (runId: string, ...parts: object[]) => ({ id: runId, role: 'assistant', runId, parts, contentMd: '' })

const MESSAGES: Record<string, object[]> = {
  route: [message('ended', question), message('live', approval('approve'), approval('pending'), question)],
  works: [message('live', approval('deny'))],
  rests: [message('ended', approval('pending'))],
}

function Header() {
  useWindowTitle()
  return <WaitingButton />
}

test('what waits for the user stands in the window title and leads to its chat', async () => {
  const { options } = coreThat((request) => {
    const threadId = /\/threads\/(\w+)\/messages/.exec(request)?.[1]
    if (threadId) return MESSAGES[threadId]
    return request === 'GET /threads' ? [{ id: 'route', projectId: null, title: 'Route the board' }] : []
  })
  const title = document.title
  const run = (threadId: string) => ({ threadId, runId: 'live', agentId: 'claude', startedAt: 0 }) as const
  useRunsStore.setState({ runsByThread: { works: run('works'), route: run('route') } })

  const { unmount } = await render(<Header />, options)
  const button = page.getByRole('button', { name: 'Waiting for you' })
  await expect.element(button).toHaveAccessibleDescription('Route the board')
  expect(document.title).toBe(`(2) ${title}`)

  await button.click()
  expect(useUiStore.getState().activeThreadId).toBe('route')
  await expect.element(button).not.toBeInTheDocument()
  expect(document.title).toBe(`(2) ${title}`)

  useRunsStore.getState().endRun('live')
  await expect.poll(() => document.title).toBe(title)
  await unmount()
})
