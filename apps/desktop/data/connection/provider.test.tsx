/*
 * Mounts hooks and a small screen under `CoreProvider` in a browser page and checks how they
 * follow the connection. Most tests talk to the core service their fixture supplies; the last one
 * gets a client whose requests all fail. Data goes in through the client or an accessor and is
 * awaited in the hook's result, since it arrives there asynchronously. The sign-in store and
 * `onlineManager` are shared by the whole page, so what one test leaves in them can reach the
 * next.
 */
import { onlineManager, useQueryClient } from '@tanstack/react-query'
import { act, type ReactNode, useState } from 'react'
import { expect, onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { test } from '../../../../tests/page-running-core.ts'
import type { TestCore } from '../../../../tests/core-process.ts'
import { useAuthStore } from './auth-store.ts'
import { CoreClient } from './client.ts'
import { useProjectRecord } from '../accessors/project-record.ts'
import { useProjectJson, useProjectText } from '../accessors/projects.ts'
import { CoreProvider, useCore, useCoreClient } from './provider.tsx'
import { useThreadMutations } from '../accessors/threads.ts'
import { useAuthState } from '../accessors/sign-in.ts'

const clientOf = (core: TestCore) => new CoreClient({ baseUrl: core.url, token: core.token })

/**
 * The client is made once, outside the wrapper: a new one on each render would make the provider
 * drop its cache and mount everything again.
 */
const within = (client: CoreClient) => ({
  wrapper: ({ children }: { children: ReactNode }) => <CoreProvider client={client}>{children}</CoreProvider>,
})

test('a new client starts the screens afresh, and nobody is signed in to it yet', async ({ core }) => {
  const caches = new Set<unknown>()
  function Screen() {
    caches.add(useQueryClient())
    // The initial value is kept from the first render, so this shows what the store held when the
    // screen was mounted, even if it is cleared right after.
    const [signedInAtFirst] = useState(useAuthStore.getState().state?.status ?? 'unknown')
    return <p>{`${useCoreClient().token} ${signedInAtFirst}`}</p>
  }
  const app = (token: string) => (
    <CoreProvider client={new CoreClient({ baseUrl: core.url, token })}>
      <Screen />
    </CoreProvider>
  )
  const screen = await render(app('first'))
  await expect.element(page.getByText('first unknown')).toBeVisible()
  act(() => useAuthStore.getState().setState({ mode: 'tallvine', status: 'signed_in' }))
  // The changed client makes the provider render nothing until the store is cleared. The screen is
  // therefore mounted anew and reads `unknown`, not the `signed_in` set above.
  await screen.rerender(app('second'))
  await expect.element(page.getByText('second unknown')).toBeVisible()
  expect(caches.size).toBe(2)
})

test('what a screen shows of a file follows the file', async ({ core }) => {
  const client = clientOf(core)
  const { id } = await client.createProject('Timer')
  const { result } = await renderHook(
    () => ({
      ...useCore(),
      text: useProjectText(id, 'a.json').data,
      json: useProjectJson(id, 'a.json'),
      record: useProjectRecord<unknown>(id, 'a.json', JSON.parse, JSON.stringify),
    }),
    within(client),
  )
  // The stream must be open before the first write, or the event telling of it could be missed. A
  // file that isn't there yet reads as null.
  await vi.waitFor(() => expect(result.current).toMatchObject({ sseStatus: 'open', text: null, json: { data: null } }))
  await client.writeFile(id, 'a.json', '{"layers":')
  await vi.waitFor(() => expect(result.current.text).toBe('{"layers":'))
  // Half-written JSON still arrives as text, while the parsed value stays null and the error is
  // told beside it.
  expect(result.current.json).toMatchObject({ data: null, parseError: expect.any(String) as string })
  await client.writeFile(id, 'a.json', '{"layers":2}')
  await vi.waitFor(() => expect(result.current.json).toMatchObject({ data: { layers: 2 }, parseError: null }))
  await result.current.record.change(() => ({ layers: 4 }))
  await vi.waitFor(() => expect(result.current.json.data).toEqual({ layers: 4 }))
})

test('the sign-in store holds what the core service answers', async ({ core }) => {
  await renderHook(() => useAuthState(), within(clientOf(core)))
  await vi.waitFor(() => expect(useAuthStore.getState().state).toMatchObject({ mode: 'local', status: 'signed_in' }))
})

test('what had no answer is asked again once the core service gives one', async ({ core }) => {
  let isCut = false
  const client = new CoreClient({
    baseUrl: core.url,
    token: core.token,
    // `isCut` is read at each call, so one client can lose and regain its answers. The event
    // stream doesn't pass through this function.
    fetch: (url, init) => (isCut ? Promise.reject(new TypeError('Failed to fetch')) : fetch(url, init)),
  })
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, 'a.txt', 'saved')
  isCut = true // the event stream goes on
  const { result } = await renderHook(() => useProjectText(id, 'a.txt'), within(client))
  await vi.waitFor(() => expect(result.current.isError).toBe(true))
  // No file is written from here on, so no change event can be what brings the text.
  isCut = false
  await vi.waitFor(() => expect(result.current).toMatchObject({ isError: false, data: 'saved' }))
})

test('without a network a change fails at once, also on another computer', async () => {
  const client = new CoreClient({
    baseUrl: 'https://lab.example',
    token: 't',
    fetch: () => Promise.reject(new TypeError('Failed to fetch')),
    // This source stays connecting and never calls a handler.
    eventSourceFactory: () => ({ readyState: 0, onopen: null, onmessage: null, onerror: null, close() {} }),
  })
  onlineManager.setOnline(false)
  // Registered before anything can fail, so later tests don't inherit the offline state.
  onTestFinished(() => onlineManager.setOnline(true))
  const { result } = await renderHook(() => useThreadMutations().remove, within(client))
  act(() => result.current.mutate('chat'))
  // A mutation that waited for the network would be paused here, with no error to find.
  await vi.waitFor(() => expect(result.current.error?.message).toContain('Could not connect'))
})
