/*
 * Renders MessageList in a box of 400 by 600 pixels and checks where the list stands when messages
 * arrive, the user scrolls, a message is searched for or a question waits. The tests set scrollTop
 * themselves, let frames pass so that the scroll handler runs, then draw again with other messages
 * and measure. Where the time since the last scroll counts, performance.now stands still and a
 * test must move it on purpose. The two stores are shared by the whole page, so they go back to
 * their first state before each test.
 */
import type { WorkspaceContext } from '@orvenix/model/workspace-context'
import type { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { call, message, result, said } from '../../../../../tests/messages.ts'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { MessageList } from './message-list.tsx'
import { sendDraft } from '../composer/outbox.ts'

// `true` replaces the state instead of merging into it, so a live run or a focused message of one
// test can't reach the next.
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useRunsStore.setState(useRunsStore.getInitialState(), true)
})

const list = () => page.getByRole('region', { name: 'Conversation' }).element()
/**
 * scrollTop may be a fraction while the two heights are rounded, so the tests ask for less than 1,
 * not for 0.
 */
const distanceFromEnd = () => list().scrollHeight - list().scrollTop - list().clientHeight
/** Until what has changed is drawn. */
const aFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/** After scrolling. The clock stands still otherwise: a busy machine tells late of what the user has scrolled. */
async function comeToRest() {
  // The frames come first because the scroll handler notes the time when it runs. Were the clock
  // moved before that, the note would still be fresh afterwards. Works only with fake timers on.
  await aFrame()
  // Past the 200 ms of SCROLLING_MS, in which new words leave the list alone.
  vi.advanceTimersByTime(250)
}

/** `count` runs, each with steps and an answer. */
const runs = (count: number): MessageRecord[] =>
  Array.from({ length: count }, (_, index) => [
    said(`Question ${index}`),
    message([call('1', 'bash', 'ls'), result('1'), `Step ${index}`], { id: `step ${index}`, runId: `run ${index}` }),
    message(`Answer ${index}. ${'It is a long one. '.repeat(index % 40)}`, { runId: `run ${index}` }),
  ]).flat()

/**
 * Gives a function that draws the same tree with other messages. The component stays mounted, so
 * what the hook holds in its refs lives on between updates.
 */
async function show(messages: MessageRecord[]) {
  const conversation = (shown: MessageRecord[]) => (
    <div className="flex h-[600px] w-[400px] flex-col">
      <MessageList thread={null} messages={shown} loading={false} />
    </div>
  )
  const { rerender } = await render(conversation(messages), coreThat(() => []).options)
  return (shown: MessageRecord[]) => rerender(conversation(shown))
}

test('a long conversation opens at its end, and the rest of it is drawn where the user goes', async () => {
  await show(runs(150))
  await expect.element(page.getByText('Answer 149.')).toBeInViewport()
  await aFrame()
  expect(distanceFromEnd()).toBeLessThan(1)
  const drawn = () => page.getByText(/^Question/).elements().length
  // Of 150 questions: the list opens without drawing the greater part of them.
  expect(drawn()).toBeLessThan(50)
  const first = page.getByText('Question 0', { exact: true })
  // As somebody who holds the scroll bar there: rows that are being drawn near the end still move the list.
  const comeToTop = () => {
    list().scrollTop = 0
    return first.elements().length
  }
  await expect.poll(comeToTop).toBe(1)
  await expect.element(first).toBeInViewport()
  // The jump to the top hasn't drawn everything in between either.
  expect(drawn()).toBeLessThan(100)
})

// The two sides of NEAR_END, which is compared with `<`: 79 still counts as the end, 80 no longer
// does.
test.each([
  [79, true],
  [80, false],
])('the list follows new words only while the user is at its end: %i px away', async (distance, follows) => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const messages = runs(10)
  const update = await show(messages)
  list().scrollTop = list().scrollHeight - list().clientHeight - distance
  // Without the rest, the scroll up itself would hold the list back for a while, and the case of
  // 79 would fail.
  await comeToRest()
  await update([...messages, said('One more')])
  expect(distanceFromEnd() < 1).toBe(follows)
})

test('a slow way up leads away from the end even while words arrive, and the way back to it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] }) // a busy machine makes no pauses in the user's way
  const messages = runs(10)
  const update = await show(messages)
  for (let step = 0; step < 10; step++) {
    // After the first step the list is 15 px from its end, well within NEAR_END, so it still
    // follows. Only the fresh time of the scroll keeps the new message from pulling it back down.
    list().scrollTop -= 15
    await aFrame()
    messages.push(said('One more'))
    // A copy, because an array that was only pushed to is still the same one to an effect that
    // depends on it.
    await update([...messages])
  }
  // Ten steps of 15 px make 150, and the messages that came in below add to it.
  expect(distanceFromEnd()).toBeGreaterThan(150)
  // A scroll downwards clears the noted time, so the list follows again at once although the clock
  // has not moved.
  list().scrollTop = list().scrollHeight
  await aFrame()
  await update([...messages, said('The last')])
  expect(distanceFromEnd()).toBeLessThan(1)
})

test('whoever sends a message from further up sees it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const messages = runs(10)
  const update = await show(messages)
  // This ends the following, so the new message alone would leave the list at the top. Sending has
  // to turn it on again.
  list().scrollTop = 0
  await comeToRest()
  const thread = { id: 't' } as ThreadRecord
  await sendDraft(thread.id, {
    thread,
    createThread: () => Promise.resolve(thread),
    write: () => ({ agentId: 'claude', content: 'One more', workspaceContext: { capturedAt: '' } as WorkspaceContext }),
    post: aFrame,
    hasArrived: () => Promise.resolve(false),
  })
  await update([...messages, said('One more')])
  expect(distanceFromEnd()).toBeLessThan(1)
})

test('a message that was searched for is unfolded and marked, whatever arrives meanwhile', async () => {
  // The highlight ends by a timeout. Faked, it lasts until the test runs it, however slow the
  // machine is.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const messages = runs(150)
  const update = await show(messages)
  useUiStore.getState().setFocusMessageId('step 20')
  const found = page.getByText('Step 20', { exact: true })
  await expect.element(found).toBeInViewport()
  const marked = () => document.querySelector('.zq-search-highlight')
  expect(marked()?.textContent).toContain('Step 20')

  // The way there may be smooth, so the middle of the message reaches the middle of the list only
  // after a while.
  await expect.poll(() => Math.abs(centreOf(marked()!) - centreOf(list()))).toBeLessThan(1)
  // The user moves on while the highlight is still there. The next message must not scroll back to
  // the one that was found.
  list().scrollTop -= 200
  const top = list().scrollTop
  await update([...messages, said('One more')])
  await aFrame()
  expect(Math.abs(list().scrollTop - top)).toBeLessThan(2)
  expect(marked()).not.toBeNull()
  // Clears the focused message in the store, and the class goes when the effect is cleaned up.
  vi.runAllTimers()
  await expect.poll(marked).toBeNull()
  expect(useUiStore.getState().focusMessageId).toBeNull()
})

const centreOf = (element: Element) => {
  const { top, height } = element.getBoundingClientRect()
  return top + height / 2
}

test('a question comes into view once, with the focus', async () => {
  const runId = 'live'
  useRunsStore.getState().startRun({ runId, threadId: 't', agentId: 'claude', startedAt: Date.now() })
  const question = { type: 'question', requestId: 'q', question: 'Which side?', answer: null } as const
  // Long text on both sides: without enough below the card, the list could not scroll far enough
  // to bring it near the top.
  const asking = message(['Well. '.repeat(2000), question, 'Hm. '.repeat(2000)], { runId })
  const update = await show([...runs(5), asking])
  const legend = page.getByText('Which side?')
  await expect.element(legend).toHaveFocus()
  const card = () => document.querySelector('[data-pending-question]')!.getBoundingClientRect().top
  // ABOVE_QUESTION, give or take half a pixel.
  expect(card() - list().getBoundingClientRect().top).toBeCloseTo(16, 0)

  list().scrollTop = 0
  await aFrame()
  // A new object with the same run and request, as when a run goes on writing. The key `live/q`
  // has been shown already, so the list stays at the top.
  await update([...runs(5), { ...asking }])
  expect(list().scrollTop).toBe(0)
})

test('a question takes no letters from what the user writes', async () => {
  const runId = 'live'
  useRunsStore.getState().startRun({ runId, threadId: 't', agentId: 'claude', startedAt: Date.now() })
  const update = await show(runs(5))
  // A field outside the rendered tree, which therefore has to be removed by hand.
  const search = document.body.appendChild(document.createElement('input'))
  onTestFinished(() => search.remove())
  search.focus()
  await userEvent.keyboard('lamp')
  await update([
    ...runs(5),
    message([{ type: 'question', requestId: 'q', question: 'Which side?', answer: null }], { runId }),
  ])
  // The list still scrolls to the question. Only the focus is held back while somebody types.
  await expect.element(page.getByText('Which side?')).toBeInViewport()
  await userEvent.keyboard(' driver')
  expect(search.value).toBe('lamp driver')
})
