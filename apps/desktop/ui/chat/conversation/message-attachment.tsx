/*
 * Shows a file by its path: an image type is drawn as a picture from the active project, anything
 * else as a closed disclosure that holds the full path.
 */
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/** A file of the project that goes with a message. */
export function MessageAttachment({ path, mime = 'image/png' }: { path: string; mime?: string }) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // A caller that leaves out mime gets a picture, since the default is image/png.
  if (mime.startsWith('image/')) return <ProjectImage projectId={projectId} path={path} className="max-h-80" />
  return (
    <details>
      <DisclosureSummary icon="paperclip" label={basename(path) || path} badge="File" variant="compact" />
      <p className="px-2 pb-2 text-sm">
        File attached to this request.
        <br />
        <span className="zq-ref text-muted">{path}</span>
      </p>
    </details>
  )
}
