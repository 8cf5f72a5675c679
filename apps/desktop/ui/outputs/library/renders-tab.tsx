/*
 * Lists the rendered pictures of the active project's board and lets the user render new ones or
 * open one large. The pictures come from the project's file list, not from the result of a render,
 * so a new one appears once that list has been updated. Rendering, its busy state and its failure
 * text come from `useBoardRender`.
 */
import { counted } from '@orvenix/common/counted'
import { useState } from 'react'
import type { FileEntry } from '@orvenix/model/projects'
import { useProject } from '../../../data/accessors/projects.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { basename, isImagePath } from '../../kit/file-kinds.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { useBoardRender } from './board-render.ts'

/** The rendered pictures of the board, for the layout with tabs. */
export function RendersTab() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // The key makes React start afresh for another project, so an opened picture's path isn't
  // carried over to it.
  if (projectId) return <Renders key={projectId} projectId={projectId} />
  return <EmptyState title="No project selected" />
}

/**
 * Needs a project id that is set, which RendersTab checks first.
 */
function Renders({ projectId }: { projectId: string }) {
  const project = useProject(projectId)
  const { busy, failure, render } = useBoardRender()
  const [openPath, setOpenPath] = useState<string | null>(null)
  // An unreadable project is handled before missing data; in the other order a failed first load
  // would show the spinner without end.
  if (isUnreadable(project)) return <LoadError title="Could not load renders" onRetry={() => void project.refetch()} />
  if (!project.data) return <EmptyState icon={<Spinner />} />

  // Takes images under renders/ only and leaves out those ending in .svg, so renders/pcb.svg isn't
  // shown here although the library shows it.
  const images = renderedImages(project.data.files)
  // Built once and used in both layouts below, as is the error, so a failed first render is
  // reported on the empty page too.
  const button = (
    <Button variant="primary" disabled={busy} onClick={() => void render('render', { projectId })}>
      {busy ? 'Rendering...' : 'Render board'}
    </Button>
  )
  const error = failure && (
    <span role="alert" className="text-danger">
      {failure}
    </span>
  )
  // Zero images also means that no dialog is needed, since there is nothing to open.
  if (images.length === 0) {
    return (
      <EmptyState icon="image" title="No renders yet" action={button}>
        KiCad renders of the board (top/bottom PNGs) appear here.
        {error && <span className="block">{error}</span>}
      </EmptyState>
    )
  }
  // The thumbnails have an empty alt text because the file's name beside them already names the
  // button.
  return (
    <div className="zq-page">
      <div className="flex items-center gap-3">
        {button}
        {error}
        <span className="ml-auto text-sm text-muted">{counted(images.length, 'image')}</span>
      </div>
      <div className="mt-4 grid grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-3">
        {images.map(({ path }) => (
          <button key={path} type="button" className="zq-card" onClick={() => setOpenPath(path)}>
            <span className="zq-thumb">
              <ProjectImage projectId={projectId} path={path} alt="" className="rounded-none border-0 bg-transparent" />
            </span>
            <span className="block truncate border-t border-line px-3 py-2">{basename(path)}</span>
          </button>
        ))}
      </div>
      <Dialog
        open={openPath !== null}
        title={openPath === null ? '' : basename(openPath)}
        className="w-wide"
        onClose={() => setOpenPath(null)}
      >
        {openPath && <ProjectImage projectId={projectId} path={openPath} className="mx-auto" retryable />}
      </Dialog>
    </div>
  )
}

/** The latest first. */
const renderedImages = (files: readonly FileEntry[]) =>
  files
    .filter(({ path }) => path.startsWith('renders/') && isImagePath(path) && !path.endsWith('.svg'))
    .toSorted((a, b) => (a.mtime < b.mtime ? 1 : -1))
