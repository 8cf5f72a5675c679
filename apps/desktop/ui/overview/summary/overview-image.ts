import { useState } from 'react'
import { useObjectUrl, useProjectBlob } from '../../../data/accessors/project-blobs.ts'
import { NoAnswerError } from '../../../data/connection/http-error.ts'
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
  const { data: blob, error, isFetching } = useProjectBlob(projectId, path)
  // Without an answer nothing is known about it. It is asked for again.
  const isMissing = !isFetching && (blob === null || (error !== null && !(error instanceof NoAnswerError)))

  const reject = () => {
    if (path !== undefined && !failed.has(path)) setFailures({ scope, paths: new Set([...failed, path]) })
  }
  if (isMissing) reject()
  return {
    candidate,
    blob,
    loading: candidate !== undefined && blob === undefined,
    onError: reject,
  }
}

/** The same with an address under which the page can show it. */
export function useOverviewImage(projectId: string, candidates: readonly OverviewImage[]) {
  const picture = useOverviewPicture(projectId, candidates)
  return { ...picture, url: useObjectUrl(picture.blob) }
}

const NOTHING_FAILED: ReadonlySet<string> = new Set()
