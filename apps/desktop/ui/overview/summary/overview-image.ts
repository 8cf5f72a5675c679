import { useState } from 'react'
import { useObjectUrl, useProjectBlob } from '../../../data/accessors/project-blobs.ts'
import type { OverviewImage } from '../../widgets/board-images.ts'

/**
 * The best of the pictures that can be shown. Tell it with `onError` that a picture can't be drawn, and the next one takes
 * its place. Once the list changes, all are tried again.
 */
export function useOverviewPicture(projectId: string, candidates: readonly OverviewImage[]) {
  const scope = JSON.stringify([projectId, candidates])
  const [failures, setFailures] = useState({ scope, paths: NOTHING_FAILED })
  const failed = failures.scope === scope ? failures.paths : NOTHING_FAILED

  const candidate = candidates.find(({ path }) => !failed.has(path))
  const path = candidate?.path
  const { data, isError, isFetching, isPending } = useProjectBlob(projectId, path)
  const isMissing = path !== undefined && !isFetching && (isError || data === null)

  const reject = () => {
    if (path !== undefined && !failed.has(path)) setFailures({ scope, paths: new Set([...failed, path]) })
  }
  if (isMissing) reject()
  return {
    candidate,
    blob: isError ? null : data,
    loading: candidate !== undefined && isPending,
    onError: reject,
  }
}

/** The same with an address under which the page can show it. */
export function useOverviewImage(projectId: string, candidates: readonly OverviewImage[]) {
  const picture = useOverviewPicture(projectId, candidates)
  return { ...picture, url: useObjectUrl(picture.blob) }
}

const NOTHING_FAILED: ReadonlySet<string> = new Set()
