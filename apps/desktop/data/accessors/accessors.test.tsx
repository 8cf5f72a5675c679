/*
 * Checks how the data hooks behave when answers come late, overtake each other or have to be asked
 * for repeatedly. Each test hands coreThat a function that answers the requests and renders its
 * hooks with the options it gets back. Promises held open or a faked clock then decide what
 * happens when. Where a late answer must change nothing, answersArrive is awaited before the
 * check, as it would otherwise pass too early.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { useAuthStore } from '../connection/auth-store.ts'
import { livePreviewKey, refresh, threadsKey } from '../connection/query-keys.ts'
import { useInstallRouter, useRouters } from './routing.ts'
import { useSettings, useChangeSettings } from './service.ts'
import { useSignInPolling } from './sign-in.ts'
import { useImportTeamBoard } from './team-projects.ts'
import { useChatSearch, useMessages, useThreads, useUnqueueMessage } from './threads.ts'

test('a search asks once the typing rests, and not for a single letter', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }) // nobody types slowly because the machine is busy
  const { requests, options } = coreThat(() => ({ titles: [], messages: [] }))
  const search = (text: string) => ({ initialProps: text, ...options })
  const { result, rerender } = await renderHook((text?: string) => useChatSearch(text ?? ''), search('us'))
  for (const text of [' usb ', 'usb']) await rerender(text)
  // The faked clock stands still during the rerenders, so "us" is replaced before its pause is
  // over. waitFor moves that clock on with each check, and only then is "usb" asked for.
  await vi.waitFor(() => expect(result.current).toMatchObject({ isSuccess: true, hasNextPage: false }))
  await rerender('u')
  // Without this step a delayed request for "u" would have had no chance to show up in the list
  // below.
  vi.advanceTimersByTime(300)
  expect(requests).toEqual(['GET /search/results?q=usb&offset=0'])
})

test('a change during the first reading is not missed', async () => {
  const answers: ((threads: unknown) => void)[] = []
  const { options, answersArrive } = coreThat(
    () =>
      new Promise((resolve) => {
        // Every request stays open until the test answers it, so the second can be answered before
        // the first.
        answers.push(resolve)
      }),
  )
  const { result } = await renderHook(() => ({ cache: useQueryClient(), threads: useThreads().data }), options)
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  // TanStack Query lets a refetch join a first fetch that has no data yet, so invalidating alone
  // would not bring the second request awaited here.
  refresh(result.current.cache, threadsKey)
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]?.([{ id: 'new' }])
  await vi.waitFor(() => expect(result.current.threads).toEqual([{ id: 'new' }]))
  // The first reading began before the change, so its empty list must not replace the newer one.
  answers[0]?.([])
  await answersArrive()
  expect(result.current.threads).toEqual([{ id: 'new' }])
})

test('a message that can no longer be withdrawn comes back', async () => {
  let refuse = () => {}
  const refused = new Promise<Response>((resolve) => {
    // The refusal is held back until refuse() is called; this leaves time to see the list without
    // the message.
    refuse = () => resolve(Response.json({ error: 'already_started' }, { status: 409 }))
  })
  const { options } = coreThat((request) => (request.startsWith('DELETE') ? refused : [{ id: 'm' }]))
  const { result } = await renderHook(() => ({ list: useMessages('t').data, unqueue: useUnqueueMessage() }), options)
  await vi.waitFor(() => expect(result.current.list).toEqual([{ id: 'm' }]))
  result.current.unqueue.mutate({ threadId: 't', messageId: 'm' })
  // The message disappears while the DELETE is still unanswered.
  await vi.waitFor(() => expect(result.current.list).toEqual([]))
  refuse()
  await vi.waitFor(() => expect(result.current.list).toEqual([{ id: 'm' }]))
  expect(result.current.unqueue.error).toMatchObject({ status: 409 })
})

test('settings that were being read do not undo a change', async () => {
  let answerOld = () => {}
  const old = new Promise((resolve) => {
    answerOld = () => resolve({ theme: 'light' })
  })
  // Only the reading of the settings waits; the change is answered at once and so overtakes it.
  const { options, answersArrive } = coreThat((request) => (request === 'GET /settings' ? old : { theme: 'dark' }))
  const { result } = await renderHook(() => ({ settings: useSettings().data, patch: useChangeSettings() }), options)
  await result.current.patch.mutateAsync({ theme: 'dark' })
  answerOld()
  // The light theme was read before the change and arrives after it; it has to be dropped.
  await answersArrive()
  expect(result.current.settings).toEqual({ theme: 'dark' })
})

test('the progress of an installation is followed until it has ended', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let state = 'not_installed'
  // The state is read anew for each request, so assigning the variable decides what the next
  // answer says.
  const { requests, options, answersArrive } = coreThat(() => ({ routers: [{ id: 'krt', state }] }))
  const { result } = await renderHook(
    () => ({ routers: useRouters().data?.routers, install: useInstallRouter() }),
    options,
  )
  await vi.waitFor(() => expect(result.current.routers).toMatchObject([{ state }]))
  state = 'installing'
  await result.current.install.mutateAsync('krt')
  await vi.waitFor(() => expect(result.current.routers).toMatchObject([{ state: 'installing' }]))
  state = 'installed'
  // Nothing here asks again by hand: waitFor moves the faked interval on until a poll brings the
  // new state.
  await vi.waitFor(() => expect(result.current.routers).toMatchObject([{ state: 'installed' }]))
  const asked = requests.length
  // A poll that was still running would add requests during this minute.
  vi.advanceTimersByTime(60_000)
  await answersArrive()
  expect(requests).toHaveLength(asked)
})

test('two screens that wait for the same sign-in ask together', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const { requests, options, answersArrive } = coreThat(() => ({
    mode: 'tallvine',
    status: requests.length < 3 ? 'pending' : 'signed_in',
  }))
  const { result } = await renderHook(() => {
    useSignInPolling()
    useSignInPolling()
    return useQueryClient()
  }, options)
  useAuthStore.getState().setState({ mode: 'tallvine', status: 'pending' })
  for (const count of [1, 2, 3]) {
    // Each round adds one request for both hooks together, and it must be finished before the
    // clock moves on. The step after the third round would reveal a fourth request, though the
    // sign-in has ended.
    await expect.poll(() => [requests.length, result.current.isFetching()]).toEqual([count, 0])
    vi.advanceTimersByTime(2500)
  }
  await answersArrive()
  expect([requests.length, useAuthStore.getState().state?.status]).toEqual([3, 'signed_in'])
})

test('taking a shared board neither waits for a preview that is being made nor has it made anew', async () => {
  // This promise never settles, so an import that waited for the preview would hang the test.
  const make = vi.fn<() => Promise<string>>(() => new Promise(() => {}))
  const { options } = coreThat(() => ({ id: 'copy' }))
  const { result } = await renderHook(() => {
    // The initial data gives the query something to show while its fetch hangs.
    useQuery({ queryKey: livePreviewKey('p'), queryFn: make, initialData: 'local' })
    return useImportTeamBoard()
  }, options)
  expect(await result.current('team', 'board')).toEqual({ id: 'copy' })
  // The one call comes from mounting the query; a second would mean that the import had the
  // preview made again.
  expect(make).toHaveBeenCalledOnce()
})
