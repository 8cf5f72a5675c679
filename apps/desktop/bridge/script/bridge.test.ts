/*
 * Plays the host for the page's bridge object, so that its rules can be checked without a browser.
 * The helper answers each request with null and hands back the bridge, the recorded requests and a
 * function that sends notices. The tests cover the shape of the object, links that arrive before
 * anyone listens, and subscriptions that end. Notices are delivered synchronously, but a new
 * subscriber gets a kept link only in a later microtask.
 */
import { expect, test, vi } from 'vitest'
import { createBridge } from './bridge.ts'

/** The page's bridge object over a host that a test plays. */
function open(pageArgs: string[] = []) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const invoke = vi.fn<(channel: string, ...args: unknown[]) => Promise<unknown>>().mockResolvedValue(null)
  const bridge = createBridge({
    platform: 'linux',
    pageArgs,
    zoomFactor: () => 1,
    invoke,
    on(notice, listener) {
      const all = listeners.get(notice) ?? new Set()
      listeners.set(notice, all.add(listener))
      return () => all.delete(listener)
    },
  })
  const notify = (notice: string, payload: unknown) => listeners.get(notice)?.forEach((listener) => listener(payload))
  return { bridge, invoke, notify }
}

test('the page sees 42 members and the flags of its start', () => {
  const { bridge } = open(['--orvenix-automation'])
  // The four speech functions count as one member, since they sit together in a nested object.
  expect(Object.keys(bridge)).toHaveLength(42)
  expect(bridge).toMatchObject({ automationEnabled: true, devBuild: false, errorReporting: false, sentryTest: false })
})

test('a link that arrives while nobody listens goes to the next who listens or asks, once', async () => {
  const { bridge, invoke, notify } = open()
  const first = vi.fn<(intent: unknown) => void>()
  notify('orvenix:open-catalog', { catalogId: 'acme/lamp', remix: 'yes' })
  // The subscription ends before its queued delivery runs, so the link is still kept for the
  // second listener.
  bridge.onOpenCatalog(first)() // a listener that leaves at once takes nothing with it
  const second = vi.fn<(intent: unknown) => void>()
  bridge.onOpenCatalog(second)
  await Promise.resolve()
  // `remix` was sent as "yes", and only the boolean true counts, so it arrives as false.
  expect([first.mock.calls, second.mock.calls]).toEqual([[], [[{ catalogId: 'acme/lamp', remix: false }]]])
  expect(await bridge.pendingOpenCatalog()).toBeNull()
  expect(invoke).toHaveBeenCalledExactlyOnceWith('orvenix:pending-open-catalog')

  // A `shareId` that is not text is passed over, and the project's id is read instead.
  notify('orvenix:open-shared-project', { shareId: 5, projectId: 'p' })
  expect(await bridge.pendingOpenSharedProject()).toEqual({ projectId: 'p' })
  expect(await bridge.pendingOpenSharedProject()).toBeNull()
})

test('notices reach every listener that is still there, and nothing but text reaches the menu', () => {
  const { bridge, notify } = open()
  const [menu, status] = [vi.fn<(command: string) => void>(), vi.fn<(info: unknown) => void>()]
  const leave = bridge.onMenu(menu)
  bridge.onMenu(menu)
  // Leaving twice must end only the first of two subscriptions with the same callback, so one call
  // remains.
  leave()
  leave()
  bridge.onCoreStatus(status)
  notify('orvenix:menu', { command: 'palette' })
  notify('orvenix:menu', 'palette')
  notify('orvenix:core-status', 'status')
  expect([menu.mock.calls, status.mock.calls]).toEqual([[['palette']], [['status']]])
})
