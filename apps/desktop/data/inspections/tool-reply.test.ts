import { expect, test } from 'vitest'
import { runTool } from '../connection/run-tool.ts'
import { pcbToolJson, pcbToolJsonForSource } from './tool-reply.ts'

const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }

test.each<[unknown, unknown]>([
  [{ result: { json: { parts: 2 } } }, { parts: 2 }],
  [{ json: { parts: 2 } }, { parts: 2 }],
  [{ parts: 2 }, { parts: 2 }],
  [{ result: { isError: true, text: 'The outline is open.' } }, 'The outline is open.'],
  [{ result: { ok: false } }, 'The native operation could not complete.'],
  [{ result: { text: 'Done', json: null } }, 'The native operation returned no usable data.'],
  [undefined, 'The native operation returned no usable data.'],
])('%j answers %j', async (reply, expected) => {
  const read = async () => pcbToolJson(reply)
  expect(await read().catch((error: Error) => error.message)).toEqual(expected)
})

test('a result for another board than the chosen one is refused', () => {
  const reply = { json: { _board: { projectId: 'p', ...board } } }
  expect(pcbToolJsonForSource(reply, 'p', board)).toEqual(reply.json)
  expect(pcbToolJsonForSource({ json: {} }, 'p')).toEqual({})
  for (const other of [
    { ...board, sourceId: 'x' },
    { ...board, manifestSha256: 'b'.repeat(64) },
  ]) {
    expect(() => pcbToolJsonForSource(reply, 'p', other)).toThrow('does not belong to the selected board source')
  }
})

test('a tool is waited for, however it answers', async () => {
  const client = (job: object) => ({ callTool: async () => ({ jobId: 'j' }), waitJob: async () => job as never })
  expect(await runTool(client({ status: 'done', result: 1 }), 'x', {}, 'Stopped.')).toBe(1)
  await expect(runTool(client({ status: 'failed', error: 'No PCB.' }), 'x', {}, 'Stopped.')).rejects.toThrow('No PCB.')
  await expect(runTool(client({ status: 'cancelled', error: null }), 'x', {}, 'Stopped.')).rejects.toThrow('Stopped.')
  const immediate = { callTool: async () => ({ result: { text: 'ok' } }), waitJob: () => Promise.reject(new Error()) }
  expect(await runTool(immediate, 'x', {}, '')).toEqual({ text: 'ok' })
})
