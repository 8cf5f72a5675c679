/*
 * Runs a draft session against a small core that logs its requests and fails once. Two saves begin
 * together and must share one new project; repeating the failed one must upload only what is still
 * missing.
 */
import { expect, test } from 'vitest'
import { createSketchDraftSession } from './draft-session.ts'

test('saving makes one project and saves an imported drawing once, whatever fails on the way', async () => {
  const requests: string[] = []
  const failing = new Set(['lamp.png'])
  const created: string[] = []
  const session = createSketchDraftSession(
    {
      async createIdeaDraft() {
        requests.push('project')
        return { id: 'idea' }
      },
      async uploadSketch(projectId, _data, name) {
        requests.push(name)
        // Set.delete is true only when it removes something, so 'lamp.png' fails the first time
        // and succeeds the second.
        if (failing.delete(name)) throw new Error('No room.')
        return { path: `${projectId}/${name}` }
      },
    },
    null,
    (projectId) => created.push(projectId),
  )
  const picture = new Blob(['png'])
  const source = { file: new File(['{}'], 'lamp.excalidraw'), name: 'lamp.excalidraw' }
  const first = await Promise.allSettled([session.save(picture, 'lamp.png', source), session.save(picture, 'b.png')])
  expect(first.map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  expect(await session.save(picture, 'lamp.png', source)).toEqual({
    path: 'idea/lamp.png',
    projectId: 'idea',
    sourcePath: 'idea/lamp.excalidraw',
  })
  // Only 'lamp.png' appears twice, for the failure and the repeat. The list is sorted because the
  // saves overlap and their order isn't under test.
  expect(requests.toSorted()).toEqual(['b.png', 'lamp.excalidraw', 'lamp.png', 'lamp.png', 'project'])
  expect(created).toEqual(['idea'])
})
