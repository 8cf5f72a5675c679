/*
 * Checks that the message about a loading canvas appears when attaching too early and goes away
 * once the canvas is set.
 */
import { expect, test } from 'vitest'
import type { SketchCanvasControl } from './scene.ts'
import { createSketchSession } from './sketch-session.ts'

test('it says that the canvas is still loading only until it is there', async () => {
  const target = { projectId: 'p', threadId: null, sourcePath: null }
  const core = { baseUrl: 'http://core' } as Parameters<typeof createSketchSession>[0]['core']
  // Rejects, so a missing canvas must be noticed before the tools are loaded, or another message
  // would show.
  const loadTools = () => Promise.reject(new Error('Nothing is drawn.'))
  const session = createSketchSession({ target, mode: 'draw', core, memory: new Map(), loadTools })
  // Until this is done the session isn't idle, and attach would return without a message.
  await session.begin()
  await session.attach()
  expect(session.view.getState().error).toContain('still loading')
  session.setCanvas({} as SketchCanvasControl)
  expect(session.view.getState().error).toBeNull()
})
