import type { FileEntry } from '@orvenix/model/projects'
import { type ReactNode, type Ref, useState } from 'react'
import { useBoardSources, useProjectText } from '../../../data/accessors/projects.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { onDemand } from '../../kit/on-demand.tsx'
import { ModelCanvas } from '../../mechanical/embed/model-canvas.tsx'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { ProjectVideo } from '../../widgets/project-video.tsx'
import { OutputPreviewDialog } from '../embed/output-preview-dialog.tsx'
import { savedOutputs } from '../saved/saved-outputs.ts'
import { FileGlyph } from './file-glyph.tsx'
import type { FileAppearance } from '../../widgets/file-appearance.ts'
import { isViewableModel, MAX_TEXT_BYTES } from './project-files.ts'
import { LongText } from './long-text.tsx'

const ProjectPdf = onDemand(async () => (await import('./project-pdf.tsx')).ProjectPdf, 'Loading PDF reader…')

interface Props {
  projectId: string
  file: FileEntry
  appearance: FileAppearance
  /** Why its download has failed. */
  failure: string | null
  /** Gets a place for the tools of a PDF, if it is one. */
  toolbar: (pdfSlot: Ref<HTMLDivElement> | undefined) => ReactNode
}

type BodyProps = Pick<Props, 'projectId' | 'file' | 'appearance'>

export function FilePreview({ projectId, file, appearance, failure, toolbar }: Props) {
  const [pdfSlot, setPdfSlot] = useState<HTMLDivElement | null>(null)
  const isPdf = appearance.preview === 'pdf'
  const isStl = /\.stl$/i.test(file.path)
  return (
    <>
      {toolbar(isPdf ? setPdfSlot : undefined)}
      <div className={cn('flex min-h-0 flex-1 flex-col', !isPdf && !isStl && 'overflow-auto p-4')}>
        {failure && (
          <p role="alert" className="pb-3 text-danger">
            {failure}
          </p>
        )}
        {isPdf ? (
          <ProjectPdf projectId={projectId} path={file.path} toolbarHost={pdfSlot} />
        ) : isStl ? (
          <div className="flex min-h-0 flex-1 flex-col">
            <p className="flex-none px-4 py-2 text-sm text-muted">
              Saved model · Source freshness and physical fit not checked
            </p>
            <div className="min-h-0 flex-1">
              <ModelCanvas key={`${file.mtime}/${file.size}`} projectId={projectId} path={file.path} />
            </div>
          </div>
        ) : (
          <Body projectId={projectId} file={file} appearance={appearance} />
        )}
      </div>
    </>
  )
}

function Body({ projectId, file, appearance }: BodyProps) {
  const { path, size } = file
  if (appearance.preview === 'image') {
    return (
      <div className="m-auto">
        <ProjectImage projectId={projectId} path={path} retryable />
      </div>
    )
  }
  if (appearance.preview === 'video') return <ProjectVideo projectId={projectId} path={path} size={size} />
  if (appearance.preview === 'text') {
    if (size <= MAX_TEXT_BYTES) return <TextFile projectId={projectId} path={path} />
    return <p>This file is too large to preview. Limit: 1 MB.</p>
  }
  if (isViewableModel(path)) return <SavedModel projectId={projectId} file={file} appearance={appearance} />
  return (
    <EmptyState icon={<FileGlyph kind={appearance.kind} className="size-10" />} title={`${appearance.label} file`}>
      {appearance.kind === 'model'
        ? 'Open this file in a compatible 3D viewer or slicer.'
        : 'A preview for this format is not available here.'}
      <p className="zq-ref break-all">{path}</p>
    </EmptyState>
  )
}

function SavedModel({ projectId, file, appearance }: BodyProps) {
  const { path } = file
  const [isOpen, setOpen] = useState(false)
  const { data: boards } = useBoardSources(projectId)
  const sources = boards?.mode === 'assembly' ? boards.sources : []
  const [output] = savedOutputs([file], sources)
  return (
    <>
      <EmptyState
        icon={<FileGlyph kind={appearance.kind} className="size-10" />}
        title={`${appearance.label} file`}
        action={
          <Button size="sm" onClick={() => setOpen(true)}>
            <Icon name="cube" width={16} height={16} aria-hidden />
            Preview model
          </Button>
        }
      >
        Inspect this saved model in Tallvine, or download it for your viewer or slicer.
        <p className="zq-ref break-all">{path}</p>
      </EmptyState>
      {isOpen && (
        <OutputPreviewDialog
          projectId={projectId}
          output={{ ...output, path, kind: 'models' }}
          status="Saved model file · Source freshness unverified"
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

function TextFile({ projectId, path }: { projectId: string; path: string }) {
  const file = useProjectText(projectId, path)
  const { data: text, isFetching, refetch } = file
  if (isUnreadable(file)) {
    return (
      <div role="alert" className="flex flex-col items-start gap-2">
        Could not load this file.
        <Button size="sm" disabled={isFetching} onClick={() => void refetch()}>
          {isFetching ? 'Retrying…' : 'Retry file preview'}
        </Button>
      </div>
    )
  }
  if (text === undefined) return <Spinner className="m-auto" />
  if (text === null) return <p>This file is no longer available.</p>
  return (
    <pre
      tabIndex={0}
      role="region"
      aria-label="Read-only file preview"
      className="pb-16 font-mono text-sm wrap-anywhere whitespace-pre-wrap select-text"
    >
      {text ? <LongText text={text} /> : '(Empty file)'}
    </pre>
  )
}
