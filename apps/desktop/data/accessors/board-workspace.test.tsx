/*
 * Runs the board workspace hooks against a simulated core service that records what it is asked.
 * The first test follows a refused and an accepted change through to the list of links that is
 * read again. The second switches between pairs of revisions and counts which comparisons are
 * really fetched.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import {
  useBoardComparison,
  useBoardWorkspaceAction,
  usePartLinks,
  usePartLinkSuggestions,
  usePrefetchBoardComparisons,
} from './board-workspace.ts'

const list = 'POST /tools/connection_list'

test('a change shows before it is reported as done, and one that is refused asks for nothing anew', async () => {
  let declared: object[] = []
  const end = { boardPath: 'a.kicad_pcb', ref: 'J1' }
  const { requests, options } = coreThat((request) => {
    if (request === list) return { result: { json: { links: [], declared } } }
    if (request.endsWith('remove')) return { result: { isError: true, text: 'This connection is gone.' } }
    // Any request that is neither the list nor a removal lands here, so the next list answer holds
    // the new link.
    declared = [{ id: 'cable', a: end, b: end, source: 'assembly' }]
    return { result: { json: {} } }
  })
  const { result } = await renderHook(
    () => ({ links: usePartLinks('p').data, act: useBoardWorkspaceAction('p') }),
    options,
  )
  await expect.poll(() => result.current.links?.declared).toEqual([])

  await expect(result.current.act('connection_remove', { id: 'x' })).rejects.toThrow('This connection is gone.')
  await result.current.act('connection_add', { a: end, b: end })
  // Checked without polling: the action awaits the refetch before it resolves. The refused removal
  // throws before that step, so no list request stands between the two changes.
  expect(requests).toEqual([list, 'POST /tools/connection_remove', 'POST /tools/connection_add', list])
  await expect.poll(() => result.current.links?.declared).toEqual(declared)
})

test('a comparison stays while the next one loads, and those that were fetched ahead are not fetched again', async () => {
  const counts = { added: 0, removed: 0, moved: 0, changed: 0, renamed: 0 }
  const compared: string[] = []
  const { options } = coreThat((_request, body) => {
    const { from, to } = (body as { args: { from: string; to: string } }).args
    compared.push(`${from} to ${to}`)
    const revision = (label: string) => ({ label, parts: [] })
    const json = { summary: counts, changes: [], copper: { tracksAdded: 0, tracksRemoved: 0 } }
    return { result: { json: { ...json, from: revision(from), to: revision(to) } } }
  })
  const { result, rerender } = await renderHook(
    ([from, to]: (string | undefined)[] = []) => {
      usePrefetchBoardComparisons('p', 'a.kicad_pcb', [{ from: 'r2', to: 'r3' }])
      // Disabled, so it must not ask. A request from it would add "undefined to undefined" to
      // `compared`.
      usePartLinkSuggestions('p', 'a.kicad_pcb', 'b.kicad_pcb', false)
      return useBoardComparison('p', 'a.kicad_pcb', from, to)
    },
    { initialProps: ['r1'], ...options },
  )
  // With only r1 given, `to` is undefined and the comparison itself is skipped; just the prefetch
  // runs.
  await expect.poll(() => compared).toEqual(['r2 to r3'])
  await rerender(['r1', 'r2'])
  await expect.poll(() => result.current.data?.to.label).toBe('r2')
  await rerender(['r3', 'r4'])
  expect(result.current).toMatchObject({ isPlaceholderData: true, data: { to: { label: 'r2' } } })
  await expect.poll(() => result.current.data?.to.label).toBe('r4')
  await rerender(['r2', 'r3'])
  // The prefetched pair is still within its 60 seconds of freshness, so it shows at once and
  // `compared` keeps three entries.
  expect(result.current).toMatchObject({ isPlaceholderData: false, data: { to: { label: 'r3' } } })
  expect(compared).toEqual(['r2 to r3', 'r1 to r2', 'r3 to r4'])
})
