/*
 * Adds boards to fresh projects through the served tools and checks where they end up. The first
 * test builds a product of two named boards, sees that calls without a board are turned down with
 * the names to choose from, and then draws a circuit on one of them. The second tries names that
 * can't serve as folder names unchanged.
 */
import { expect } from 'vitest'
import { test } from '../../../../../tests/served-routes.ts'
import { toolAnswer } from '../../../../../tests/tool-answer.ts'

test('of a product whose boards lie in folders, each circuit says for which one it is', async ({ app: { client } }) => {
  const { id: projectId } = await client.createProject('Clock')
  const call = (name: string, args: object) => toolAnswer(client, name, { projectId, ...args })
  for (const name of ['Display', 'Power']) await call('board_add', { name, width: 30, height: 20 })
  const parts = ['R1', 'R2'].map((ref) => ({ ref, value: '1k', pins: ['+5V', 'GND'] }))
  const isAsked = { text: expect.stringContaining('Name one in "board": Display, Power.') }
  expect(await call('circuit_build', { parts })).toMatchObject({ isError: true, ...isAsked })
  // Nor does what isn't there count as what there is of them.
  for (const [tool, args = {}] of [
    ['export_zip'],
    ['cad_enclosure'],
    ['comment_answer', { commentId: 'cmt_1', answer: 'Yes' }],
  ] as const)
    expect(await call(tool, args)).toMatchObject(isAsked)
  expect(await call('circuit_build', { parts, board: 'Power' })).toMatchObject({
    json: { files: expect.arrayContaining(['boards/power/board.kicad_sch']) },
  })
  // Ground fills it, as it does on a board that a circuit begins.
  expect(await client.readFile(projectId, 'boards/power/board.kicad_pcb')).toMatch(/\(zone\b.*"GND"/s)
  const { files } = await client.getProject(projectId)
  // Both boards had a name from the start, so even the first went into a folder under boards/ and
  // nothing was written at the root.
  expect(files.map(({ path }) => path)).not.toContain('board.kicad_pcb')
})

test('a board can have a name that no folder can have', async ({ app: { client } }) => {
  const { id: projectId } = await client.createProject('Clock')
  // This makes 2 × 51 + 7 = 109 characters: within the 120 that board_add takes for a name, but
  // beyond the 70 that it keeps for an id. The name must still come back whole.
  const long = 'Supply and motor driver for the front wheels, with '.repeat(2) + 'sensors'
  for (const name of ['Aux', long]) await toolAnswer(client, 'board_add', { projectId, name, width: 30, height: 20 })
  const { sources } = await client.inspectBoardSources(projectId)
  expect(sources.map(({ source, status }) => [source.name, status])).toEqual([
    ['Aux', 'available'],
    [long, 'available'],
  ])
  expect(sources[0]?.pcbPath).not.toContain('/aux/') // Windows keeps that for a device
})
