import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { projectWith } from '../../../../tests/answering-core.tsx'
import { CoreClient } from '../../data/connection/client.ts'
import { CoreProvider } from '../../data/connection/provider.tsx'
import { ProjectImage } from './project-image.tsx'
import { ProjectVideo } from './project-video.tsx'

/**
 * The width tells one picture from another: picture(40) shows up as a naturalWidth of 40.
 */
const picture = (width: number) => `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20"/>`
const image = () => page.getByRole('img')

test('an image says why it cannot be shown, and tries again', async () => {
  // These bytes are read without trouble but are no SVG, so it is the img element that fails, not
  // the request.
  const files: Record<string, string | number> = { 'a.svg': 'no picture' }
  await render(<ProjectImage projectId="p" path="a.svg" retryable />, projectWith(files))
  const failure = page.getByRole('alert')
  const retry = page.getByRole('button')
  await expect.element(failure).toHaveTextContent('This file could not be displayed as an image.')
  await retry.click()
  // The same bytes come back under the same address, so the image is tried and fails a second
  // time. The button was gone meanwhile; the hook has to give it the focus back.
  await expect.element(retry).toHaveTextContent('Retry image preview')
  await expect.element(retry).toHaveFocus()

  // Enter reaches the button only by that regained focus.
  files['a.svg'] = picture(40)
  await userEvent.keyboard('{Enter}')
  await expect.element(image()).toHaveAttribute('alt', 'a.svg')
})

test.each([
  ['a missing file', 404, 'Image file unavailable. a.svg'],
  ['a failure', 403, 'Could not load image. a.svg'],
])('%s', async (_case, status, message) => {
  await render(<ProjectImage projectId="p" path="a.svg" />, projectWith({ 'a.svg': status }))
  await expect.element(page.getByRole('alert')).toHaveTextContent(message)
})

test('an image is loaded again when its bytes have changed, not when they were only fetched again', async () => {
  const files = { 'a.svg': picture(40), 'b.svg': picture(80) }
  const shown = (path: string) => <ProjectImage projectId="p" path={path} alt="preview" />
  const { wrapper, filesChanged } = projectWith(files)
  const { rerender } = await render(shown('a.svg'), { wrapper })
  await expect.element(image()).toHaveProperty('naturalWidth', 40)
  // The address stands for the bytes: it has to outlast a fetch that brings the same ones, or the
  // picture would load anew.
  const address = image().element().getAttribute('src')
  await filesChanged()
  await expect.element(image()).toHaveAttribute('src', address)
  files['a.svg'] = picture(60)
  await filesChanged()
  await expect.element(image()).toHaveProperty('naturalWidth', 60)

  await rerender(shown('b.svg'))
  // Checked without waiting, since the old picture must be gone in the very first render for the
  // new path.
  expect(image().query()).toBeNull() // rather than the picture of the other file
  await expect.element(image()).toHaveProperty('naturalWidth', 80)
})

test('a video is no longer read once another file is chosen', async () => {
  const reading: (AbortSignal | null | undefined)[] = []
  const fetch = (_url: unknown, init?: RequestInit) => {
    reading.push(init?.signal)
    // Never settles, so the first video is still being read when the second is chosen.
    return new Promise<Response>(() => {})
  }
  const client = new CoreClient({ baseUrl: 'http://localhost:1', token: 't', fetch })
  const wrapper = ({ children }: { children: ReactNode }) => (
    <CoreProvider client={client} subscribe={() => ({ close() {} })}>
      {children}
    </CoreProvider>
  )
  const video = (path: string) => <ProjectVideo projectId="p" path={path} size={3 * 2 ** 20} />
  const { rerender } = await render(video('long.mp4'), { wrapper })
  await expect.element(page.getByText('Reading 3.0 MB…')).toBeVisible()
  await rerender(video('short.mp4'))
  // The first request's signal is aborted, the second's is not.
  await expect.poll(() => reading.map((signal) => signal?.aborted)).toEqual([true, false])
})

// The name's ending alone makes it a picture, in capitals too; the content here is an SVG.
test('a video that fails as a thumbnail says so without a button; a GIF is a picture', async () => {
  const project = projectWith({ 'spin.GIF': picture(40) })
  await render(
    <>
      <ProjectVideo projectId="p" path="turn.webm" thumbnail />
      <ProjectVideo projectId="p" path="spin.GIF" />
    </>,
    project,
  )
  await expect.element(page.getByText('Preview unavailable')).toBeVisible()
  await expect.element(image()).toHaveAttribute('alt', 'spin.GIF')
  // Rules out the retry button and the player's controls alike.
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
})
