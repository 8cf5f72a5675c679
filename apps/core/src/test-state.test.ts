import { expect, vi } from 'vitest'
import { test } from '../../../tests/running-core.ts'
import type { TestState } from './test-state.ts'

test('a test can put other answers in the place of the real ones', async ({ core }) => {
  const headers = { authorization: `Bearer ${core.token}` }
  const ask = async (method: string, path: string, body?: object) => {
    const answer = await fetch(core.url + path, { method, headers, body: body && JSON.stringify(body) })
    return [answer.status, answer.status === 204 ? null : await answer.json()]
  }
  const state: TestState = {
    rules: [
      { on: 'GET /privacy', times: 1, body: { firstInstallScreen: true } },
      { on: 'POST /tools/cad_fit', args: { action: 'status' }, status: 422, body: { error: 'CAD is off.' } },
      { on: 'POST /tools/render_glb', delayMs: 40, notes: ['Reading', 'Drawing'], body: { json: {} } },
      { on: 'PATCH /settings', args: { never: true }, status: 500 },
    ],
  }
  expect(await ask('PUT', '/test-state', state)).toEqual([204, null])
  expect(await ask('GET', '/privacy')).toEqual([200, { firstInstallScreen: true }])
  expect(await ask('GET', '/privacy')).toMatchObject([200, { firstInstallScreen: false }])
  expect(await ask('POST', '/tools/cad_fit', { args: { action: 'status' } })).toEqual([422, { error: 'CAD is off.' }])
  expect(await ask('POST', '/tools/cad_fit', { args: { action: 'save' } })).toMatchObject([400, {}])
  expect(await ask('PATCH', '/settings', { theme: 'dark' })).toMatchObject([200, { theme: 'dark' }])

  const [, { jobId }] = (await ask('POST', '/tools/render_glb', {})) as [number, { jobId: string }]
  await vi.waitFor(async () => {
    const [, job] = await ask('GET', `/jobs/${jobId}`)
    expect(job).toMatchObject({ kind: 'render_glb', status: 'done', note: 'Drawing', result: { json: {} } })
  })
})
