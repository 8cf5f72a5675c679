import { readFile } from 'node:fs/promises'
import type { CommentAnchor } from '@orvenix/model/comments'
import { expect } from 'vitest'
import { test } from '../../../../tests/served-routes.ts'

const lamp = await readFile(new URL('../board/fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const at = (x: number, y: number, ref?: string): CommentAnchor => {
  return { view: 'pcb', coordinateSystem: 'kicad-pcb-mm', x, y, xMm: x, yMm: y, ...(ref && { ref }) }
}

test('a comment goes along with the part that it is pinned to', async ({ app: { client } }) => {
  const { id } = await client.createProject('Lamp')
  const save = async (pose: string, side = 'F.Cu') => {
    const moved = lamp.replace('(at 110 60 90)', `(at ${pose})`).replace('(layer "F.Cu")', `(layer "${side}")`)
    await client.writeFile(id, 'board.kicad_pcb', moved)
  }
  const places = async () =>
    (await client.listComments(id)).comments.map(({ anchor: { x, y, xMm, yMm } }) =>
      x === xMm && y === yMm ? [x, y] : [],
    )
  await save('110 60 90')
  const pin = async (anchor: CommentAnchor) => (await client.pinComment(id, { question: 'Why?', anchor })).comment
  const onPart = await pin(at(110.2, 60.8))
  await pin(at(112, 60, 'R1'))
  await pin(at(100, 40))

  await save('115 61 90')
  const moved = [
    [115.2, 61.8],
    [117, 61],
    [100, 40],
  ]
  expect(await places()).toEqual(moved)
  // What is saved with an answer mustn't count the way twice.
  expect(await client.patchComment(id, onPart.id, { status: 'resolved' })).toBeDefined()
  expect(await places()).toEqual(moved)
  // An agent may answer what its user has resolved meanwhile.
  await client.patchComment(id, onPart.id, { answer: 'It dims.' })
  expect((await client.listComments(id)).comments).toContainEqual(
    expect.objectContaining({ answer: 'It dims.', status: 'resolved' }),
  )

  await save('110 60 0')
  expect(await places()).toEqual([
    [109.2, 60.2],
    [110, 62],
    [100, 40],
  ])
  await save('110 60 0', 'B.Cu')
  expect(await places()).toEqual([
    [109.2, 59.8],
    [110, 58],
    [100, 40],
  ])

  await client.writeFile(id, 'board.kicad_pcb', '(kicad_pcb')
  expect((await places())[2]).toEqual([100, 40])
})

test('an answer to a comment that is gone saves nothing', async ({ app: { client, core } }) => {
  const { id } = await client.createProject('Lamp')
  const project = core.projects.get(id)
  await expect(client.patchComment(id, 'gone', { answer: 'It dims.' })).rejects.toThrow('no longer exists')
  expect(await project.find('comments.json')).toBeUndefined()
})
