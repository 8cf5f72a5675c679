/*
 * Fills query caches by hand and checks which previews are invalidated, fetched again or removed,
 * and how a trashed one is refused. The cache tests build their keys from `scope` and start from
 * the cache of `previews`. They read directory, kind and revision by position (3, 6 and 7), so the
 * order of the key matters.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import type { CoreClient } from './client.ts'
import {
  forgetEarlierPreviews,
  type PreviewKind,
  refreshPreviewArtifacts,
  refreshPreviewPresence,
  respectPreviewTrash,
} from './preview-cache.ts'

const scope = (directory: string) => ['p', 'http://core', directory, 'root', ''] as const

/** The previews of two boards, and those that have become stale as "directory kind". */
function previews() {
  const cache = new QueryClient()
  const keys = ['.', 'boards/b'].flatMap((directory) =>
    (['pcb', 'schematic', 'model', 'layers'] as PreviewKind[]).map((kind) => [
      'live-preview',
      ...scope(directory),
      kind,
      'r1',
    ]),
  )
  for (const key of keys) cache.setQueryData(key, 1)
  const stale = () =>
    cache
      .getQueryCache()
      .findAll({ stale: true, predicate: (query) => query.state.isInvalidated })
      .map(({ queryKey }) => `${String(queryKey[3])} ${String(queryKey[6])}`)
  return { cache, stale }
}

// Backslashes count as slashes, and a folder below `renders` other than `schematic` matches
// nothing.
test.each([
  ['renders/pcb.svg.revision.json', ['. pcb']],
  ['boards/b/renders/board.glb.revision.json', ['boards/b model']],
  [String.raw`boards\b\renders\board-layers.json`, ['boards/b layers']],
  ['renders/old/board-layers.json', []],
  ['renders/pcb.svg', ['. pcb']],
  ['boards/b/renders/schematic/page-2.svg', ['boards/b schematic']],
])('a change of %s concerns %j', (path, expected) => {
  const { cache, stale } = previews()
  refreshPreviewArtifacts(cache, 'p', ['NOTES.md', path])
  expect(stale()).toEqual(expected)
})

test('a preview whose file has gone is out of date, one that has failed may try again with its file', async () => {
  const { cache, stale } = previews()
  // A file that is there concerns only failed queries, and all of these hold data.
  refreshPreviewPresence(cache, scope('.'), 'pcb', true)
  expect(stale()).toEqual([])
  refreshPreviewPresence(cache, scope('.'), 'pcb', false)
  expect(stale()).toEqual(['. pcb'])

  const queryFn = vi.fn<() => Promise<never>>(() => Promise.reject(new Error('No model.')))
  const queryKey = ['live-preview', ...scope('.'), 'model', 'r2']
  // The observer keeps the query active, so that invalidating it fetches at once; without retries
  // the first rejection is final.
  new QueryObserver(cache, { queryKey, queryFn, retry: false }).subscribe(() => {})
  await vi.waitFor(() => expect(cache.getQueryState(queryKey)?.status).toBe('error'))
  // This query has failed without ever holding data, so there is nothing to call out of date.
  refreshPreviewPresence(cache, scope('.'), 'model', false)
  expect(queryFn).toHaveBeenCalledTimes(1)
  refreshPreviewPresence(cache, scope('.'), 'model', true)
  expect(queryFn).toHaveBeenCalledTimes(2)
})

test('of the earlier revisions of a preview only the last stay', () => {
  const { cache } = previews()
  // Rising times make r9 the newest; writes within the same millisecond would otherwise tie.
  for (let time = 2; time <= 9; time++)
    cache.setQueryData(['live-preview', ...scope('.'), 'pcb', `r${time}`], 1, { updatedAt: Date.now() + time })
  const shown = ['live-preview', ...scope('.'), 'pcb', 'r4']
  // Being observed, r4 isn't inactive and doesn't count among the three that stay. The endless
  // `staleTime` prevents a fetch, for which there is no function.
  new QueryObserver(cache, { queryKey: shown, staleTime: Infinity }).subscribe(() => {})
  forgetEarlierPreviews(cache, scope('.'), 'pcb')
  const left = cache.getQueryCache().findAll({ queryKey: shown.slice(0, 7) })
  expect(left.map(({ queryKey }) => queryKey[7])).toEqual(['r4', 'r7', 'r8', 'r9'])
  // Four are left of this preview, and the seven others from `previews` are untouched.
  expect(cache.getQueryCache().getAll()).toHaveLength(4 + 7)
})

test.each([
  ['renders/board.glb', '3D model is in Trash'],
  ['boards/b/renders/pcb.svg', 'PCB drawing is in Trash'],
  ['renders/schematic/a.svg', 'Schematic drawing is in Trash'],
  ['renders/never-trashed.glb', ''],
])('%s, which is missing, is made again unless it lies in the trash', async (path, reason) => {
  const trashed = ['renders/board.glb', 'boards/b/renders/pcb.svg', 'renders/schematic/a.svg']
  const client = { listOutputTrash: async () => ({ files: trashed.map((file) => ({ path: file })) }) }
  const refusal = await respectPreviewTrash(client as unknown as CoreClient, 'p', path).then(
    () => '',
    (error: Error) => error.message,
  )
  // Only the first sentence is compared; a path that isn't in the trash resolves and gives the
  // empty string.
  expect(refusal.split('. ')[0]).toBe(reason)
})
