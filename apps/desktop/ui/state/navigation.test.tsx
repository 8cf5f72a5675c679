/*
 * Runs the hooks for output boards and project exit in a browser against a core whose answer the
 * test builds itself, and reads their effects from the real store. The first test drives the
 * store's board, the hook's own request and the manifest hash apart, then joins them again by an
 * explicit choice. The second follows one exit block from absent to set to removed.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { useOutputSource, useProjectExitGuard } from './navigation.ts'
import { useUiStore } from './ui-store.ts'

const hash = (letter: string) => letter.repeat(64)

/** Boards "main" at the root and "psu" in boards/psu. */
const boards = (manifestSha256: string): ProjectBoardSources => ({
  projectId: 'amp',
  mode: 'assembly',
  manifestSha256,
  assembly: {
    contract: 'tallvine.assembly.v1',
    sources: [],
    instances: ['main', 'psu'].map((id) => ({ id: `${id}-1`, sourceId: id, name: id })),
    connections: [],
  },
  sources: ['main', 'psu'].map((id) => ({
    source: { id, name: id, location: 'project', directory: id === 'main' ? '.' : `boards/${id}` },
    status: 'available',
    pcbSha256: hash('c'),
  })),
  observedAt: '2026-05-04T12:30:00Z',
  editing: 'explicit-source-tools',
})

// The second argument replaces the whole state instead of merging into it, so nothing carries over
// between tests. The project is opened only afterwards, since the reset would close it again.
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('amp')
})

test('outputs stay with the board that the user saw until they choose again', async () => {
  // The answer is built from this variable when the callback runs, so a new value reaches the hook
  // with the next fetch.
  let manifest = hash('a')
  const { options } = coreThat(() => boards(manifest))
  const chosen = { projectId: 'amp', instanceId: 'psu-1', sourceId: 'psu', manifestSha256: manifest }
  useUiStore.getState().setAssemblyBoard(chosen)
  const { result } = await renderHook(() => useOutputSource('amp'), options)
  await vi.waitFor(() =>
    expect(result.current).toMatchObject({ ready: true, sourceId: 'psu', board: { directory: 'boards/psu' } }),
  )

  // The store now names main while the hook's request still names psu. As the two differ, the
  // request wins and the screen stays on psu.
  useUiStore.getState().setAssemblyBoard({ ...chosen, instanceId: 'main-1', sourceId: 'main' })
  manifest = hash('b')
  await result.current.sources.refetch()
  // Waiting until fetching has ended makes sure that `ready` is false because of the differing
  // hashes and not because of a running request.
  await vi.waitFor(() => expect(result.current.sources).toMatchObject({ isFetching: false, data: boards(manifest) }))
  expect(result.current).toMatchObject({
    ready: false,
    board: { selection: { sourceId: 'psu', manifestSha256: hash('a') } },
  })

  // The choice takes its hash from the data loaded last, here the one of b's, which makes the
  // board usable again.
  result.current.choose('main')
  const current = { sourceId: 'main', manifestSha256: hash('b') }
  await vi.waitFor(() =>
    expect(result.current).toMatchObject({ ready: true, board: { directory: '.', selection: current } }),
  )
  expect(useUiStore.getState().assemblyBoardByProject['amp']).toEqual({
    projectId: 'amp',
    instanceId: 'main-1',
    ...current,
  })
})

test('a screen holds its project open exactly while it has something unfinished', async () => {
  const blocks = () => Object.values(useUiStore.getState().projectExitBlocks)
  const { rerender, unmount } = await renderHook((message?: string) => useProjectExitGuard('amp', message), {
    initialProps: '',
  })
  // An empty message counts as no edit, so the effect returns before it sets a block.
  expect(blocks()).toEqual([])
  await rerender('Save the notes.')
  expect(blocks()).toEqual([{ projectId: 'amp', message: 'Save the notes.' }])
  // Unmounting runs the effect's cleanup, which writes null under the same key and so removes the
  // entry.
  await unmount()
  expect(blocks()).toEqual([])
})
