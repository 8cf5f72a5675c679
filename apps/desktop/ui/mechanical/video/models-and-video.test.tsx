/*
 * Renders the whole page in a browser against a core that answers from a function, and follows a
 * video from the form to a refusal, and from a running job to its cancelling. Each test gathers
 * the requests that matter in a list, acts as a user would, and compares the list at the end.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ModelsAndVideo } from './models-and-video.tsx'

// The store outlives a single test, so the project is set anew before each one.
beforeEach(() => useUiStore.getState().setActiveProject('p'))

test('a video is asked for as chosen, and a refusal is no success', async () => {
  const asked: unknown[] = []
  const files = ['board.kicad_pcb', 'renders/board.glb'].map((path) => ({ path, size: 9, mtime: '2026-01-01' }))
  const { options } = coreThat((request, body) => {
    if (request === 'GET /projects/p') return { id: 'p', path: '/lamp', manifest: {}, files }
    if (request === 'GET /projects/p/board-sources') return { mode: 'single', projectId: 'p', sources: [] }
    if (request.startsWith('POST /tools/')) {
      asked.push([request, body])
      // The refusal lies in the body of an answer, so the page has to look at isError to notice
      // it.
      return { result: { isError: true, text: 'The disk is full.' } }
    }
    return request.includes('/files/') ? new Response('{}', { status: 404 }) : []
  })
  await render(<ModelsAndVideo projectId="p" />, options)
  await page.getByLabelText('Duration').selectOptions('8s')
  await page.getByRole('button', { name: 'Make video' }).click()
  await expect.element(page.getByRole('alert').filter({ hasText: 'The disk is full.' })).toBeVisible()
  await expect.poll(() => document.activeElement?.textContent).toBe('Make a product video') // the form was gone for a while
  // The lengths have to agree as well, so a second request would fail here. Only the duration was
  // chosen; the preset and formats are those the form holds untouched.
  expect(asked).toMatchObject([
    [
      'POST /tools/render_product_video',
      { args: { durationSec: 8, preset: 'review', formats: ['mp4', 'webm', 'gif'] } },
    ],
  ])
})

test('a video that is being made stands in the place of its form, and can be stopped there', async () => {
  const job = { id: 'j', kind: 'render_product_video', projectId: 'p', status: 'running', progress: 0.4 }
  const stopped: string[] = []
  const { options } = coreThat((request) => {
    if (request === 'GET /projects/p') return { id: 'p', path: '/lamp', manifest: {}, files: [] }
    if (request === 'GET /projects/p/board-sources') return { mode: 'single', projectId: 'p', sources: [] }
    if (request.startsWith('GET /jobs'))
      return [{ ...job, note: 'Drawing frames', startedAt: new Date().toISOString() }]
    // push returns the new length, at least 1 and so truthy: the request is noted and { ok: true }
    // is the answer.
    if (request.startsWith('POST /jobs/')) return stopped.push(request) && { ok: true }
    return request.includes('/files/') ? new Response('{}', { status: 404 }) : []
  })
  await render(<ModelsAndVideo projectId="p" />, options)
  await expect.element(page.getByRole('progressbar', { name: 'Making video…' })).toHaveValue(0.4)
  await expect.element(page.getByText('Drawing frames')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Make video' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Stop' }).click()
  // The job list goes on reporting a running job, so the panel stays, and the accepted request
  // keeps its button disabled.
  await expect.element(page.getByRole('button', { name: 'Stopping…' })).toBeDisabled()
  expect(stopped).toEqual(['POST /jobs/j/cancel'])
})
