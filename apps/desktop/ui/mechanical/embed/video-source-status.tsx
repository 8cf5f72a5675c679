/*
 * Tells whether a saved product video still fits the inputs it was made from. The revision query,
 * asked by project and path, supplies the data, and the helpers for label and review turn that
 * into one status line and its warning colour. Details on what the check covers stay folded, and a
 * failed check adds a button that runs the same query again.
 */
import { useVideoInputRevision } from '../../../data/inspections/inspections.ts'
import { videoInputsNeedReview } from '../../../data/inspections/video-check.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { videoInputLabel } from '../video/video.ts'

/** Whether a saved product video still shows the board as it is. */
export function VideoSourceStatus({ projectId, path }: { projectId: string; path: string }) {
  const { data, isFetching, isPending, isError, refetch } = useVideoInputRevision(projectId, path)
  // A running check comes first, so a retry after a failure reads “Checking video inputs…” rather
  // than the old error. The warning colour below goes by the data alone, so it can stay on while
  // that text shows.
  const label =
    isFetching || isPending
      ? 'Checking video inputs…'
      : isError
        ? 'Video inputs could not be checked'
        : videoInputLabel(data)
  return (
    <div
      role="status"
      className={cn(
        'flex flex-wrap items-center justify-between gap-x-3',
        videoInputsNeedReview(data) && 'text-warning',
      )}
    >
      <b>{label}</b>
      <details className="text-fg open:w-full">
        <DisclosureSummary icon="folderOpen" label="Video source details" variant="compact" />
        <p className="pb-2 text-sm text-muted">
          Checks the saved video, its recorded models and the PCB source of a tracked board model. The video is painted
          from the PCB with plain bodies of its components; the saved model may show their real shapes. Captions, model
          coverage, new scene content and external component files still need review. The saved video stays until you
          choose Make video.
        </p>
      </details>
      {isError && (
        <Button variant="ghost" size="sm" onClick={() => void refetch()}>
          Retry video source check
        </Button>
      )}
    </div>
  )
}
