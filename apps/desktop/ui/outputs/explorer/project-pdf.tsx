import { useState } from 'react'
import { useProjectBlobUrl } from '../../../data/accessors/project-blobs.ts'
import { Spinner } from '../../kit/marks.tsx'
import { PdfDocument } from './pdf/pdf-document.tsx'
import { PdfUnavailable } from './pdf/pdf-unavailable.tsx'

interface Props {
  projectId: string
  path: string
  /** Where its tools go; null puts them above the page. */
  toolbarHost: HTMLElement | null
}

/** A PDF of the project, page by page. */
export function ProjectPdf({ projectId, path, toolbarHost }: Props) {
  const { data: file, url, scope, isError, isFetching, refetch } = useProjectBlobUrl(projectId, path)
  const [attempt, setAttempt] = useState(0)
  const retry = () => {
    setAttempt(attempt + 1)
    void refetch()
  }
  if (isError) return <PdfUnavailable message="Could not load this PDF." busy={isFetching} onRetry={retry} />
  if (file === null) {
    return <PdfUnavailable message="This PDF is no longer available." busy={isFetching} onRetry={retry} />
  }
  if (!file || !url) {
    return (
      <p role="status" className="m-auto flex items-center gap-2 text-muted">
        <Spinner aria-hidden />
        Loading PDF…
      </p>
    )
  }
  return (
    <PdfDocument
      key={JSON.stringify([scope, url, attempt])}
      file={file}
      url={url}
      path={path}
      onRetry={retry}
      toolbarHost={toolbarHost}
    />
  )
}
