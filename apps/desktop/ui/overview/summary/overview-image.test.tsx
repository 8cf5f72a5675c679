import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { useProjectBlob } from '../../../data/accessors/project-blobs.ts'
import { useOverviewPicture } from './overview-image.ts'

const candidates = [{ path: 'renders/top.png', mtime: '', kind: 'top' }] as const

test('a picture that the core service gave no answer about appears once it does', async () => {
  let isCut = true
  const { options, filesChanged } = coreThat(() => {
    if (isCut) throw new TypeError('Failed to fetch')
    return new Response('picture')
  })
  const { result } = await renderHook(
    () => ({ picture: useOverviewPicture('p', candidates), hasFailed: useProjectBlob('p', 'renders/top.png').isError }),
    options,
  )
  await vi.waitFor(() => expect(result.current.hasFailed).toBe(true))
  isCut = false
  await filesChanged()
  await vi.waitFor(() => expect(result.current.picture.blob?.size).toBe(7))
})
