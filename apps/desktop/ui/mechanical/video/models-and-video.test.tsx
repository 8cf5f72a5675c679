import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ModelsAndVideo } from './models-and-video.tsx'

beforeEach(() => useUiStore.getState().setActiveProject('p'))

test('a video is asked for as chosen, and a refusal is no success', async () => {
  const asked: unknown[] = []
  const files = ['board.kicad_pcb', 'renders/board.glb'].map((path) => ({ path, size: 9, mtime: '2026-01-01' }))
  const { options } = coreThat((request, body) => {
    if (request === 'GET /projects/p') return { id: 'p', path: '/lamp', manifest: {}, files }
    if (request === 'GET /projects/p/board-sources') return { mode: 'single', projectId: 'p', sources: [] }
    if (request.startsWith('POST /tools/')) {
      asked.push([request, body])
      return { result: { isError: true, text: 'The disk is full.' } }
    }
    return request.includes('/files/') ? new Response('{}', { status: 404 }) : []
  })
  await render(<ModelsAndVideo projectId="p" />, options)
  await page.getByLabelText('Duration').selectOptions('8s')
  await page.getByRole('button', { name: 'Make video' }).click()
  await expect.element(page.getByRole('alert').filter({ hasText: 'The disk is full.' })).toBeVisible()
  expect(asked).toMatchObject([
    [
      'POST /tools/render_product_video',
      { args: { durationSec: 8, preset: 'review', formats: ['mp4', 'webm', 'gif'] } },
    ],
  ])
})
