import { expect, vi } from 'vitest'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'
import { createApp } from '../server.ts'

function agentOf({ core }: TestApp, key: string, headers = {}) {
  const app = createApp(core)
  return async (method: string, params = {}) =>
    app.request('/mcp', {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json', ...headers },
      body: JSON.stringify({ jsonrpc: '2.0', id: 1, method, params }),
    })
}

test('only the agent of a live run gets at the tools', async ({ app }) => {
  const { key, close } = app.core.toolSessions.open(() => Promise.resolve({ json: { done: true } }))
  const agent = agentOf(app, key)
  const { result } = await (await agent('tools/list')).json()
  const names = result.tools.map(({ name }: { name: string }) => name)
  expect(names).toContain('verify_drc')
  expect(names).not.toContain('cad_fit') // it answers with megabytes
  expect(await (await agent('tools/call', { name: 'verify_drc' })).json()).toMatchObject({
    result: { content: [{ text: '{"done":true}' }], structuredContent: { done: true } },
  })
  expect((await agentOf(app, key, { origin: 'http://localhost:3000' })('tools/list')).status).toBe(403)
  expect((await agentOf(app, app.core.token)('tools/list')).status).toBe(401)
  close()
  expect((await agent('tools/list')).status).toBe(401)
})

test('a long call shows that it goes on, or its agent would give it up', async ({ app }) => {
  let finish = (_result: object) => {}
  const { key } = app.core.toolSessions.open(() => new Promise((resolve) => (finish = resolve)))
  let isAnswered = false
  const asked = agentOf(app, key)('tools/call', { name: 'route_run', _meta: { progressToken: 7 } })
  void asked.then(() => (isAnswered = true))
  await vi.waitFor(() => (advance(6000), expect(isAnswered).toBe(true)))
  const stream = (await asked).body?.pipeThrough(new TextDecoderStream()).getReader()
  const next = stream?.read()
  advance(20_000)
  expect((await next)?.value).toContain('"method":"notifications/progress","params":{"progressToken":7')
  finish({ text: 'Routed' })
  expect((await stream?.read())?.value).toContain('"text":"Routed"')
})
