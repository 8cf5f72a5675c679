/*
 * Runs `useRunTool` in a rendered hook against a core service answered by a callback. The first
 * test holds a job open to look at the state between start and end; the second checks that
 * refusals, failures and exports all resolve instead of throwing.
 */
import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { nullHost } from '../../bridge/contract/app-host.ts'
import { useRunsStore } from '../connection/runs-store.ts'
import { useRunTool } from './tool-runs.ts'

const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }

test('a tool is followed to its end, and its job is listed meanwhile', async () => {
  // The promise's executor runs at once, so `end` is the real resolver before any request can ask
  // for the job.
  let end = (_job: object) => {}
  const ended = new Promise((resolve) => {
    end = resolve
  })
  const bodies: unknown[] = []
  const { requests, options } = coreThat((request, body) => {
    if (request === 'GET /tools/manifest') return [{ name: 'kicad_drc' }]
    if (request === 'GET /jobs/j') return ended
    bodies.push(body)
    return { jobId: 'j' }
  })
  const { result } = await renderHook(() => useRunTool(), options)
  // A run started before the manifest is there would resolve `drc` to `verify_drc`, and the
  // expectations on `kicad_drc` would fail.
  await vi.waitFor(() => expect(result.current.manifest).toHaveLength(1))
  const running = result.current.run('drc', { projectId: 'p', board })
  await vi.waitFor(() => expect(result.current.state).toEqual({ status: 'running', jobId: 'j' }))
  expect(useRunsStore.getState().jobs.j).toMatchObject({ kind: 'kicad_drc', status: 'running', projectId: 'p', board })
  // `projectId` travels as `project` beside the arguments, not within them.
  expect(bodies).toEqual([{ args: { board }, project: 'p' }])
  end({ status: 'cancelled', error: null })
  // The job ends without an error text, so its status stands in as the error.
  const outcome = { status: 'failed', jobId: 'j', error: 'cancelled' }
  expect(await running).toEqual(outcome)
  await vi.waitFor(() => expect(result.current.state).toEqual(outcome))
  expect(requests).toContain('POST /tools/kicad_drc')
})

test('a run resolves however it goes', async () => {
  const openPath = vi.fn<(path: string) => Promise<void>>(async () => {})
  const refusal = { isError: true, text: 'Route the board first.' }
  const { options } = coreThat(
    (request) => {
      if (request === 'POST /tools/export_stencil') return { result: { path: '/boards/exports/stencil.stl' } }
      if (request === 'POST /tools/route_apply') return { result: refusal }
      return Response.json({ error: 'unknown_tool' }, { status: 404 })
    },
    { ...nullHost, openPath },
  )
  const { result } = await renderHook(() => useRunTool(), options)
  expect(await result.current.run('route_apply', {})).toEqual({ status: 'done', result: refusal })
  expect(await result.current.run('other', {})).toMatchObject({ status: 'failed', error: expect.any(String) as string })
  expect(openPath).not.toHaveBeenCalled()
  expect(await result.current.run('stencil', {})).toMatchObject({ status: 'done' })
  // The path is cut at its last slash: `/boards/exports/stencil.stl` gives `/boards/exports`.
  expect(openPath).toHaveBeenCalledWith('/boards/exports')
})
