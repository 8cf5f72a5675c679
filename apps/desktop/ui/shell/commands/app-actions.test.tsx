/*
 * Runs the commands from useAppActions against a core whose requests are answered and recorded by
 * each test. What counts is what a command sends, what it changes in the UI store, and when it
 * must do nothing. The cases are a hidden draft, board tools with one or several boards, a refused
 * tool, and a chat whose record hasn't arrived yet.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useMessages } from '../../../data/accessors/threads.ts'
import { composerHandlers } from '../../chat/composer/composer-handlers.ts'
import { dispatchOf } from '../../chat/composer/outbox.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { runCommand, useAppActions } from './app-actions.ts'
import { useUiStore } from '../../state/ui-store.ts'

beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))
afterEach(() => {
  // The handlers are one object shared by the whole module; a mock left in it would be called by
  // later tests.
  composerHandlers.send = null
})

test('a draft that is out of sight is shown before it is sent', async () => {
  const send = vi.fn<() => void>()
  composerHandlers.send = send
  const { result } = await renderHook(() => useAppActions(), coreThat(() => []).options)
  const { setActiveProject, setInventoryOpen } = useUiStore.getState()

  setActiveProject('amp')
  // The board covers the assistant here, so the first call only opens it and focuses the composer.
  // The second finds it open and sends.
  result.current.send()
  expect(send).not.toHaveBeenCalled()
  expect(useUiStore.getState()).toMatchObject({ assistantOpen: true, composerFocusNonce: 1 })
  result.current.send()
  expect(send).toHaveBeenCalledOnce()

  // With the inventory open, and then with a modal dialog open, the command does nothing at all,
  // so the count stays at one.
  setInventoryOpen(true)
  result.current.send()
  setInventoryOpen(false)
  await render(<Dialog open onClose={() => {}} title="Export" />)
  result.current.send()
  expect(send).toHaveBeenCalledOnce()
})

test('board tools run on a single board as the screens run them; of several the user chooses one first', async () => {
  // Read at each request, so changing it later changes what the core answers from then on.
  let mode = 'single'
  const calls: unknown[] = []
  const { options } = coreThat((request, body) => {
    if (request.endsWith('/board-sources')) return { projectId: 'amp', mode, sources: [] }
    if (request === 'GET /projects/amp') return { id: 'amp', files: [{ path: 'board.kicad_pcb' }] }
    if (!request.startsWith('POST /tools/')) return []
    // Keeps the tool's name and its arguments: POST /tools/verify_drc is recorded as verify_drc.
    calls.push([request.slice('POST /tools/'.length), body])
    return { result: { text: 'done' } }
  })
  const { result } = await renderHook(() => useAppActions(), options)
  const { setActiveProject, setStencilThickness } = useUiStore.getState()
  // Must send nothing, which the exact list of three calls below confirms.
  await result.current.routeBoard() // no project, no board
  setActiveProject('amp')
  setStencilThickness('amp', 0.2)
  await result.current.routeBoard()
  await result.current.runDrc()
  await result.current.exportStencil()
  expect(calls).toEqual([
    ['route_run', { args: { applyPolicy: 'manual' }, project: 'amp' }],
    ['verify_drc', { args: { schematicParity: false }, project: 'amp' }],
    ['export_stencil', { args: { thicknessMm: 0.2 }, project: 'amp' }],
  ])
  // With several boards no tool may run: the count stays at three, and the outputs area opens at
  // the renders instead.
  mode = 'assembly'
  await result.current.renderBoard()
  expect(calls).toHaveLength(3)
  expect(useUiStore.getState()).toMatchObject({ workspaceArea: 'outputs', boardTab: 'renders' })
})

test('a board tool that refuses says why at the message field', async () => {
  const { options } = coreThat((request) => {
    if (request.endsWith('/board-sources')) return { projectId: 'amp', mode: 'single', sources: [] }
    // The request itself succeeds and only its result is marked as an error, so the refusal has to
    // be turned into a rejection before runCommand can catch it.
    return request.startsWith('POST /tools/') ? { result: { isError: true, text: 'There is no paste layer.' } } : []
  })
  const { result } = await renderHook(() => useAppActions(), options)
  useUiStore.getState().setActiveProject('amp')
  runCommand(result.current.exportStencil)
  // No chat is active, so the error stands under the key of amp's new chat. It has to be waited
  // for, because runCommand returns nothing.
  await vi.waitFor(() => expect(dispatchOf('__new__:amp').error).toEqual(new Error('There is no paste layer.')))
})

test('pinning and branching take the chat on show, never the one before', async () => {
  const changes: unknown[] = []
  // Makes 49 characters, and the plug after it takes two UTF-16 units, the 50th and 51st. A plain
  // cut after 50 would leave half of it; the branch's title is expected without any of it.
  const start = 'Power '.repeat(8) + '!'
  const chat = (id: string) => ({
    id,
    projectId: 'amp',
    title: `${start}🔌`,
    agentId: 'claude',
    model: null,
    pinned: true,
  })
  // Holds back the answer for t2 until the test calls it, which keeps the chat active without a
  // record.
  let loadSecond = () => {}
  const said = [{ id: 'm1' }]
  const { options } = coreThat((request, body) => {
    if (request === 'GET /threads/t1') return chat('t1')
    if (request === 'GET /threads/t2') return new Promise((resolve) => (loadSecond = () => resolve(chat('t2'))))
    if (request === 'GET /threads/t1/messages') return said
    if (request.startsWith('GET')) return []
    changes.push([request, body])
    return chat('t2')
  })
  const { result } = await renderHook(() => ({ ...useAppActions(), seen: useMessages('t1').data }), options)
  useUiStore.getState().setActiveThread('t1')
  // Makes sure that only m1 has been loaded before m2 is added. The branch must still start from
  // m2, so the messages held by then aren't enough.
  await vi.waitFor(() => expect(result.current.seen).toHaveLength(1))
  said.push({ id: 'm2' }) // an agent writes on in a chat that isn't on show
  // Pinning does nothing until the record of t1 has loaded, so it is repeated until one change has
  // gone out.
  await vi.waitUntil(async () => {
    await result.current.pinThread()
    return changes.length > 0
  })
  await result.current.branchThread()
  expect(useUiStore.getState().activeThreadId).toBe('t2')
  // The active chat is t2, whose record is missing. Nothing may be sent, least of all a change to
  // t1, so the list below ends with the branch.
  await result.current.pinThread() // its record is still on its way
  expect(changes).toEqual([
    ['PATCH /threads/t1', { pinned: false }],
    [
      'POST /threads',
      {
        projectId: 'amp',
        title: `${start} (branch)`,
        agentId: 'claude',
        parentThreadId: 't1',
        branchFromMessageId: 'm2',
      },
    ],
  ])
  // Answers the held request so that it doesn't stay open after the test.
  loadSecond()
})
