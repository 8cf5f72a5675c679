import { expect, test, vi } from 'vitest'
import { openStencilFolder } from './stencil-folder.ts'

const LOCAL = 'http://127.0.0.1:4100'

test.each<[result: unknown, baseUrl: string, folder: string | null]>([
  [{ json: { path: '/home/ada/Timer/exports/stencil.stl' } }, LOCAL, '/home/ada/Timer/exports'],
  [{ path: 'C:\\boards/timer\\stencil.stl' }, LOCAL, 'C:\\boards/timer'],
  [{ path: '\\\\server\\boards\\stencil.stl' }, LOCAL, '\\\\server\\boards'],
  [{ path: '/stencil.stl' }, LOCAL, '/'],
  [{ json: { path: 'exports/stencil.stl' } }, LOCAL, null],
  [{ json: {}, text: 'Nothing to cut.' }, LOCAL, null],
  [{ path: '/home/ada/stencil.stl' }, 'http://192.168.1.5:4100', null],
])('of %j from %s it opens %s', async (result, baseUrl, folder) => {
  const openPath = vi.fn<(path: string) => Promise<void>>(async () => {})
  const state = { status: 'done', result } as const
  expect(await openStencilFolder(state, { openPath }, baseUrl)).toBe(state)
  expect(openPath.mock.calls).toEqual(folder === null ? [] : [[folder]])
})

test('a stencil whose folder does not open is there all the same', async () => {
  const state = { status: 'done', result: { path: '/exports/stencil.stl' } } as const
  const openPath = () => Promise.reject(new Error('no file manager'))
  expect(await openStencilFolder(state, { openPath }, LOCAL)).toEqual({
    ...state,
    note: 'Stencil exported, but could not open /exports: no file manager',
  })
  expect(await openStencilFolder(state, {}, LOCAL)).toBe(state)
  const failed = { status: 'failed', error: 'No PCB.' } as const
  expect(await openStencilFolder(failed, { openPath }, LOCAL)).toBe(failed)
})
