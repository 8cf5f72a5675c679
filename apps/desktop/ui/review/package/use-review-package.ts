/*
 * Works out which files a review package would hold and makes the ZIP on request. The list follows
 * from the project's files, its board sources and the options. A download reads those files, zips
 * them and offers the result, with isBusy and error telling how it goes.
 */
import { useMemo, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources, useProject, useProjectReader } from '../../../data/accessors/projects.ts'
import { offerDownload } from '../../kit/download.ts'
import { reviewPackageFiles, type ReviewPackageOptions } from '../../outputs/saved/download-selection.ts'
import { zipped } from '../../outputs/saved/zipped.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { readReviewPackage } from './review-package.ts'

export type ReviewPackage = ReturnType<typeof useReviewPackage>

/** The files that a package would hold now, and the making of it. */
export function useReviewPackage(projectId: string, options: ReviewPackageOptions) {
  const project = useProject(projectId)
  const boards = useBoardSources(projectId)
  const reader = useProjectReader()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<unknown>(null)

  const { files: known } = project.data ?? {}
  const sources = boards.data
  // Empty until both lookups have data, so an empty list alone doesn't mean that nothing was
  // chosen.
  const files = useMemo(
    () => (known && sources ? reviewPackageFiles(known, sources, options) : []),
    [known, sources, options],
  )
  const isReady = certain(project) !== undefined && certain(boards) !== undefined

  const download = async () => {
    // Checked here as well as on the button, since the active project may have changed without the
    // button knowing.
    if (!isReady || isBusy || !sources || files.length === 0 || !isActiveProject(projectId)) return
    setBusy(true)
    setError(null)
    try {
      const { name, entries } = await readReviewPackage(reader, { projectId, files, sources, options })
      const archive = await zipped(entries)
      // Packing takes time. If the user has moved to another project meanwhile, the archive is
      // dropped without an error.
      if (isActiveProject(projectId)) offerDownload(archive, name)
    } catch (failure) {
      setError(failure)
    }
    // Reached after success and failure alike, because the catch doesn't throw again.
    setBusy(false)
  }

  return {
    files,
    sourceMode: sources?.mode,
    isReady,
    hasFailed: project.isError || boards.isError,
    isBusy,
    error,
    download,
    // Asks for both again, whichever of them failed.
    recheck: () => {
      void project.refetch()
      void boards.refetch()
    },
  }
}
