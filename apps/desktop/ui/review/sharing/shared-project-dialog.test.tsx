/*
 * Runs the shared project dialog in a browser against a core whose answer the test swaps while the
 * page is open. It goes from browsing the boards, through a return with the same revision and one
 * with a newer revision, to a page that has been withdrawn.
 */
import { focusManager } from '@tanstack/react-query'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { SharedProjectDialog } from './shared-project-dialog.tsx'

const SHARE = 'a-link-nobody-guesses'
/**
 * No board carries model data, so the 3D tab is empty for both, but for different reasons: 'Lamp'
 * has a model state that says one was saved, which reads as too large, while 'Base' has none.
 */
const board = (name: string) => ({
  id: name,
  name,
  modelState: name === 'Lamp' ? 'source-unchanged' : 'no-model',
  sourceAvailable: true,
  checks: { state: 'no-report', findingCount: null },
  preview: null,
})
const shared = (revision: string, ...boards: string[]) => ({
  shareId: SHARE,
  publishedAt: '2027-01-01T12:00:00Z',
  revision,
  snapshot: {
    schema: 'tallvine.project-share.v1',
    name: 'Garden',
    capturedAt: '2027-01-01T12:00:00Z',
    boards: boards.map(board),
  },
})

test('a shared page stays as new as its revision, and is gone once it is withdrawn', async () => {
  let answer: unknown = shared('1', 'Lamp', 'Base')
  const core = coreThat((request) => {
    // A `Response` goes out as it is for both requests, so the withdrawn page fails for the status
    // too.
    if (!request.endsWith('/status') || answer instanceof Response) return answer
    // The status leaves out the snapshot, so new boards can reach the page only through a full
    // download.
    const { snapshot: _, ...status } = answer as ReturnType<typeof shared>
    return status
  })
  await render(<SharedProjectDialog shareId={SHARE} onClose={() => {}} />, core.options)
  await expect.element(page.getByText('2 boards · Read-only')).toBeVisible()
  expect(await seriousProblems()).toEqual([])
  await page.getByRole('button', { name: /^No saved preview\s*Lamp/ }).click()
  await page.getByRole('tab', { name: '3D' }).click()
  await expect.element(page.getByText('The saved 3D model is too large to be shown here.')).toBeVisible()
  await page.getByLabelText('Board', { exact: true }).selectOptions('Base')
  await expect.element(page.getByText('No published 3D model')).toBeVisible()
  await expect.element(page.getByText('Export a model in desktop and update the shared page.')).toBeVisible()

  const downloads = () => core.requests.filter((request) => request === `GET /shared-projects/${SHARE}`).length
  const comeBack = () => focusManager.onFocus()
  comeBack()
  // Waits for the status request first; otherwise the count of 1 below could hold merely because
  // nothing had been asked yet.
  await expect.poll(() => core.requests).toContain(`GET /shared-projects/${SHARE}/status`)
  expect(downloads()).toBe(1)
  // The revision differs from the one shown, which is what has to cause the second download.
  answer = shared('2', 'Lamp')
  comeBack()
  await expect.element(page.getByText('1 board · Read-only')).toBeVisible()
  expect(downloads()).toBe(2)

  answer = Response.json({ error: 'gone' }, { status: 404 })
  comeBack()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Shared project unavailable/)
  // The snapshot that was loaded earlier must not stay on view beside the error.
  await expect.element(page.getByText('Read-only')).not.toBeInTheDocument()
})
