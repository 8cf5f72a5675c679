/*
 * Drives the MCP address as an agent program would: a key comes from toolSessions.open, and
 * JSON-RPC posts go straight to the app without a network. The tests cover who gets in, how
 * answers of the tools read, and how a slow call keeps its stream alive. The second test is one
 * long story on a single project, so its order matters: later steps need the boards, exports and
 * damaged files of earlier ones.
 */
import { expect, vi } from 'vitest'
import { test, type TestApp } from '../../../../tests/served-routes.ts'
import { advance } from '../base/clock.ts'
import { createApp } from '../server.ts'
import { callTool } from '../tools/index.ts'

/**
 * Returns a function that posts one JSON-RPC request with this key. Extra headers come last, so a
 * test can add an origin.
 */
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
  const { key, close } = app.core.toolSessions.open(undefined, () => Promise.resolve({ json: { done: true } }))
  const agent = agentOf(app, key)
  const { result } = await (await agent('tools/list')).json()
  const names = result.tools.map(({ name }: { name: string }) => name)
  expect(names).toContain('verify_drc')
  expect(names).not.toContain('cad_fit') // it answers with megabytes
  // A json answer of the tool reaches the agent as compact JSON in a text.
  expect(await (await agent('tools/call', { name: 'verify_drc' })).json()).toMatchObject({
    result: { content: [{ text: '{"done":true}' }] },
  })
  // The right key doesn't help a request that has an origin, and the app's own token is no key of
  // a run.
  expect((await agentOf(app, key, { origin: 'http://localhost:3000' })('tools/list')).status).toBe(403)
  expect((await agentOf(app, app.core.token)('tools/list')).status).toBe(401)
  close()
  expect((await agent('tools/list')).status).toBe(401)
})

test('agents read short answers, see pictures, and name boards', async ({ app }) => {
  const { id } = await app.client.createProject('Lamp')
  const { signal } = new AbortController()
  // Calls go to the real tools here, with the project fixed by the key and not by the arguments.
  const { key } = app.core.toolSessions.open(id, async (name, args) => {
    const answer = await callTool(app.core, { name, args, projectId: id }, signal)
    return 'result' in answer ? answer.result : {}
  })
  const call = async (name: string, args = {}) => {
    const answer = await (await agentOf(app, key)('tools/call', { name, arguments: args })).text()
    // A plain answer is cut at 0. For an event, this drops what stands before the JSON.
    const { result } = JSON.parse(answer.slice(answer.lastIndexOf('{"jsonrpc"'))) // a late one comes as an event
    const [{ text }, ...pictures] = result.content as [{ text: string }, ...{ mimeType: string }[]]
    return result.isError ? { refusal: text } : { text, pictures: pictures.map(({ mimeType }) => mimeType) }
  }
  // Pins are given in order, so GND is pin 1 of D1 and pin 2 of J1, as the answer below says.
  const parts = [
    { ref: 'R1', value: '1k', pins: ['+5V', 'LED'] },
    { ref: 'D1', value: 'red LED', pins: ['GND', 'LED'] },
    { ref: 'J1', footprint: 'Connector_PinHeader_2.54mm:PinHeader_1x03_P2.54mm_Vertical', pins: ['+5V', 'GND', 'LED'] },
  ]
  await call('circuit_build', { parts, size: { width: 20, height: 20 } })
  expect(await call('design_inspect', { references: ['R1', 'R9'], nets: ['GND'] })).toEqual({
    text: expect.stringMatching(
      /^R1 \| 1k \| .*1=\+5V, 2=.*\nThere is no part R9\.\nGND: D1 1, J1 2 \| no tracks, filled areas on F\.Cu, B\.Cu$/,
    ),
    pictures: [],
  })
  expect((await call('verify_drc')).text).toMatch(/^3 errors, 0 warnings.*\nunconnected_items: .*J1/)
  expect(await call('render_schematic_svg')).toMatchObject({ pictures: ['image/png'] })
  // Null and an empty string count as left out, so this call isn't refused.
  const leftOut = { references: ['R1'], nets: null, near: null, board: '' }
  expect((await call('design_inspect', leftOut)).text).toMatch(/^R1 /)
  expect(await call('pcb_inspect', { reference: 'R1' })).toEqual({
    refusal: 'There is no "reference" here, only kinds, layers, limitPerKind, near, references.',
  })

  // The answer ends with a board_adopt call. Made with just those arguments, it leads back from
  // 2k2 to 1k.
  const { text = '' } = await call('schematic_edit', { parts: [{ ref: 'R1', value: '2k2' }] })
  expect((await call('board_list')).text).toMatch(/Made from an earlier design: .*renders\/schematic\//)
  const [, wayBack = ''] = /board_adopt (.*)$/.exec(text) ?? []
  await call('board_adopt', JSON.parse(wayBack))
  expect((await call('design_inspect', { references: ['R1'] })).text).toMatch(/^R1 \| 1k /)

  expect((await call('board_add', { width: 10, height: 10 })).refusal).toContain('Name the new one')
  const added = await call('board_add', { width: 10, height: 12, name: 'Sensor' })
  expect(added.text).toContain('such as "board":"Sensor"')
  expect((await call('circuit_build', { parts, board: 'Sensor' })).text).toMatch(/^Wrote boards\/sensor\//)
  expect((await call('design_inspect', { board: 'Sensor' })).text).toContain('3 parts')
  // route_run names the call that saves its result. The pattern leaves out the full stop at the
  // end, on which JSON.parse would fail.
  const [, save = ''] = /route_apply (.*)\.$/.exec((await call('route_run', { board: 'Sensor' })).text ?? '') ?? []
  expect((await call('route_apply', JSON.parse(save))).text).toMatch(/^The routed board is saved/)
  await Promise.all([call('export_bom'), call('export_pos'), call('export_pos', { board: 'Sensor' })])
  expect((await call('export_zip')).text).toMatch(
    /^Packed 1 file .*\n.*, bill of materials of this board alone\.\n.*the last DRC/,
  )
  // Only Sensor changes. The lookahead keeps the part about Lamp free of "earlier design: boards",
  // so files of Sensor can't turn up there as outdated.
  await call('schematic_edit', { parts: [{ ref: 'R1', value: '2k2' }], board: 'Sensor' })
  expect((await call('board_list')).text).toMatch(
    /^Lamp: board.kicad_pcb\n.*3 parts((?!earlier design: boards)[^])*\n\nSensor: boards\/sensor\/[^]*earlier design: exports/,
  )
  expect((await call('connection_suggest', { boardA: 'Lamp', boardB: 'sensor' })).text).toMatch(/^J1 .* ↔ J1 .*: LED$/)
  expect((await call('board_revision_save', { pcbPath: 'Sensor', label: 'First' })).text).toBe('Saved.')
  await app.client.writeFile(id, 'boards/sensor/board.kicad_pcb', '(kicad_pcb')
  const damaged = /^board.kicad_pcb can't be read: /
  expect((await call('pcb_edit', { deadEnds: true, board: 'Sensor' })).refusal).toMatch(damaged)
  // A second broken file, beside the unclosed bracket in Sensor's board. The list must still tell
  // of Lamp's 3 parts and name both troubles.
  await app.client.writeFile(id, 'comments.json', '[')
  expect((await call('board_list')).text).toMatch(
    /^Lamp: [^]*3 parts[^]*\ncomments.json can't be read: .*\n\nSensor: .*\nboard.kicad_pcb can't be read: /,
  )
  expect(await call('design_inspect', { board: 'Sensors' })).toEqual({
    refusal: 'There is no board "Sensors", only Lamp, Sensor.',
  })
})

test('a long call shows that it goes on, or its agent would give it up', async ({ app }) => {
  // Replaced once the tool is called, so the test decides when the tool answers.
  let finish = (_result: object) => {}
  const { key } = app.core.toolSessions.open(undefined, () => new Promise((resolve) => (finish = resolve)))
  let isAnswered = false
  const asked = agentOf(app, key)('tools/call', { name: 'route_run', _meta: { progressToken: 7 } })
  void asked.then(() => (isAnswered = true))
  // Each try moves the clock by 6 seconds, more than the 5 that a quick answer may take. So the
  // response begins as a stream while the tool is still at work.
  await vi.waitFor(() => (advance(6000), expect(isAnswered).toBe(true)))
  const stream = (await asked).body?.pipeThrough(new TextDecoderStream()).getReader()
  const next = stream?.read()
  // A read is already waiting. 20 seconds are more than the 15 between two signs, so progress
  // comes before the result.
  advance(20_000)
  expect((await next)?.value).toContain('"method":"notifications/progress","params":{"progressToken":7')
  finish({ text: 'Routed' })
  expect((await stream?.read())?.value).toContain('"text":"Routed"')
})
