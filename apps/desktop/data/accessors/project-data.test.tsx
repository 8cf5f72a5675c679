/*
 * Renders the data hooks against a core whose answers each test scripts, and checks what the
 * shared query cache holds after an account switch, a change or a late answer. Hooks are rendered
 * together in one component where a write by one has to be seen through another. Where the core
 * returns a promise that never settles, a value that appears afterwards can't have come from a new
 * read.
 */
import { useQueryClient } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { useAccountScope } from './account-scope.ts'
import { useAuthStore } from '../connection/auth-store.ts'
import { useRemixOpenSource } from './catalog.ts'
import { shoppingListKey, useCloudStatus, useShoppingList, useShoppingListMutations } from './cloud.ts'
import { useBoardCommentMutations, useBoardComments } from './comments.ts'
import { useFinishIt, useFinishItNeedsWork, useStartFinishIt } from './finish-it.ts'
import { useProjectShareSettings } from './project-share.ts'
import { useProject, useProjects } from './projects.ts'
import { finishItKey, writeAnswer } from '../connection/query-keys.ts'

const signIn = (subject: string) =>
  useAuthStore.getState().setState({ mode: 'tallvine', status: 'signed_in', principal: { subject } } as never)

test('what was read for one account is never shown to the next', async () => {
  let answer = true
  const { options } = coreThat((request) => {
    // From the switch on the core stays silent, so whatever is shown for grace could only be left
    // over from ada.
    if (!answer) return new Promise(() => {})
    return request === 'GET /cloud/status' ? { signedIn: true } : { visibility: 'private' }
  })
  const { result } = await renderHook(
    () => ({ cloud: useCloudStatus().data, share: useProjectShareSettings('p').data, isCurrent: useAccountScope() }),
    options,
  )
  signIn('ada')
  await vi.waitFor(() => expect(result.current).toMatchObject({ cloud: { signedIn: true }, share: {} }))
  // Taken while ada is signed in: this function stays tied to her account, and turns false as soon
  // as another one takes its place.
  const { isCurrent } = result.current
  expect(isCurrent()).toBe(true)
  answer = false
  signIn('grace')
  expect(isCurrent()).toBe(false)
  await vi.waitFor(() => expect(result.current).toMatchObject({ cloud: undefined, share: undefined }))
})

test('whoever waits for a change of the shopping list sees the new list', async () => {
  let items = ['R1']
  // Reads take 20 ms while the deletion answers at once. That opens the gap in which a mutation
  // could settle with the old list still cached.
  const { requests, options } = coreThat(async (request) => {
    if (request.startsWith('DELETE')) items = []
    else await new Promise((resolve) => setTimeout(resolve, 20))
    return { cart: { items } }
  })
  const { result } = await renderHook(
    () => ({ cache: useQueryClient(), list: useShoppingList('p').data, change: useShoppingListMutations('p') }),
    options,
  )
  await vi.waitFor(() => expect(result.current.list).toEqual({ cart: { items: ['R1'] } }))
  await result.current.change.remove.mutateAsync('i')
  // Looked up once, without waiting: the new list has to be there by the time mutateAsync
  // resolves.
  const cached = result.current.cache.getQueriesData({ queryKey: shoppingListKey('p') })
  expect(cached.map(([, list]) => list)).toEqual([{ cart: { items: [] } }])
  // The first read, the deletion, and the read that follows it.
  expect(requests).toHaveLength(3)
})

test('without a project nothing is put on a shopping list', async () => {
  const { requests, options } = coreThat(() => null)
  const { result } = await renderHook(() => useShoppingListMutations(null), options)
  await expect(result.current.create.mutateAsync()).rejects.toThrow('no project selected')
  // The mutation fails by itself, before the core is asked for anything.
  expect(requests).toEqual([])
})

test('a new comment is shown wherever the comments of the project are', async () => {
  const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }
  const comments: unknown[] = []
  const { requests, options } = coreThat((request, body) => {
    if (request.startsWith('POST')) comments.push(body)
    // A copy each time, so that a later push can't reach into an answer that was already given
    // out.
    return request.startsWith('POST') ? { comment: body } : { comments: [...comments] }
  })
  // The list of the whole project and the one narrowed to a board are on show together. The pin is
  // made for the board, and both have to take it up.
  const { result } = await renderHook(
    () => ({
      lists: [useBoardComments('p').data?.comments, useBoardComments('p', board).data?.comments],
      pin: useBoardCommentMutations('p', board).pin,
    }),
    options,
  )
  await vi.waitFor(() => expect(result.current.lists).toEqual([[], []]))
  const comment = { question: 'Why 10k?', anchor: { view: 'pcb' as const, ref: 'R1' } }
  expect(await result.current.pin.mutateAsync(comment)).toEqual({ comment })
  await vi.waitFor(() => expect(result.current.lists).toEqual([[comment], [comment]]))
  expect(requests).toContain(`POST /projects/p/comments?sourceId=sensor&manifestSha256=${board.manifestSha256}`)
})

test('a run that finishes the board is shown from its start', async () => {
  const session = { id: 's', projectId: 'p', threadId: 't' }
  const bodies: unknown[] = []
  const { options } = coreThat((request, body) => {
    // Reads go on saying that there is no session, so the one shown in the end can only come from
    // the answer to the start.
    if (request.startsWith('GET')) return { session: null }
    bodies.push(body)
    return { session }
  })
  const { result } = await renderHook(
    () => ({
      latest: useFinishIt('p').data,
      needsWork: useFinishItNeedsWork('p', true).data,
      start: useStartFinishIt(),
    }),
    options,
  )
  await vi.waitFor(() => expect(result.current).toMatchObject({ latest: null, needsWork: true }))
  await result.current.start.mutateAsync({ projectId: 'p', agentId: 'codex', model: '' })
  await vi.waitFor(() => expect(result.current.latest).toEqual(session))
  // The empty model is left out of the body, and projectId isn't part of it either.
  expect(bodies).toEqual([{ agentId: 'codex' }])
})

test('a run that ends before its start is answered has ended', async () => {
  const session = { id: 's', projectId: 'p', threadId: 't', status: 'running', endedAt: null }
  const failed = { ...session, status: 'failed', endedAt: '2027-01-01T00:00:00Z' }
  const { options } = coreThat((request) => {
    if (request.startsWith('GET')) return { session: null }
    // The failed run reaches the cache while the start is still unanswered; the answer, which says
    // "running", comes after it and must not replace it. `result` is declared further down, but
    // this line runs only on the POST, when it has long been set.
    writeAnswer(result.current.cache, finishItKey('p'), failed)
    return { session }
  })
  const { result } = await renderHook(
    () => ({ cache: useQueryClient(), latest: useFinishIt('p').data, start: useStartFinishIt() }),
    options,
  )
  await result.current.start.mutateAsync({ projectId: 'p' })
  await vi.waitFor(() => expect(result.current.latest).toEqual(failed))
})

test('a copy from the catalog is listed once and can be opened at once', async () => {
  const old = { id: 'old', name: 'Timer' }
  const copy = { id: 'copy', name: 'Lamp', files: [] }
  let answer = true
  const { options } = coreThat((request) => {
    if (request.startsWith('POST')) return { project: copy, sourceId: 'ada/lamp' }
    // Once `answer` is false neither the list nor the opened project can be read, so both must be
    // filled from the answer to the copying.
    return answer ? [old] : new Promise(() => {})
  })
  const { result, rerender } = await renderHook(
    (id?: string) => ({ projects: useProjects().data, opened: useProject(id).data, remix: useRemixOpenSource() }),
    options,
  )
  await vi.waitFor(() => expect(result.current.projects).toEqual([old]))
  answer = false
  // Copying twice returns the same project id, and the list must still hold that copy once, ahead
  // of the old project.
  for (const _time of [1, 2]) await result.current.remix.mutateAsync('ada/lamp')
  await rerender('copy')
  await vi.waitFor(() => expect(result.current).toMatchObject({ projects: [copy, old], opened: copy }))
})
