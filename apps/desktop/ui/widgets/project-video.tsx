/*
 * Shows a video of a project, or says why it can't. The media hook reads the file and gives an
 * address for its bytes; the element that plays them reports back whether that worked, and the
 * hook turns this into the failure shown on the next render. The states are tested in order: no
 * project, waiting, failed, no address, and only then a picture, a player or a still.
 */
import type { Id } from '../../data/connection/query-keys.ts'
import { Button } from '../kit/button.tsx'
import { formatFileSize } from '../kit/byte-size.ts'
import { cn } from '../kit/cn.ts'
import { basename } from '../kit/file-kinds.ts'
import { useProjectMedia } from './project-media.ts'
import { VideoPlayer } from './video-player.tsx'

interface Props {
  projectId: Id
  path: string
  className?: string
  /** A still first frame without controls. */
  thumbnail?: boolean
  /** In bytes: tells those who wait for how much. */
  size?: number
}

export function ProjectVideo({ projectId, path, className, thumbnail = false, size }: Props) {
  const video = useProjectMedia(projectId, path)
  if (!projectId) return <span className="zq-hint">{path}</span>
  // A retry comes before the failures, whose flags can still be set while it runs. The placeholder
  // takes the button away, and the hook returns the focus if the retry fails.
  if (video.retrying || video.loading) {
    return (
      <>
        <div role="status" aria-label="Loading video preview" className={cn('zq-skeleton h-40 w-full', className)} />
        {size !== undefined && <p className="zq-hint">Reading {formatFileSize(size)}…</p>}
      </>
    )
  }
  // False when nothing has failed, as undisplayable is the last case asked.
  const failure = video.unreadable
    ? 'Could not load video.'
    : video.missing
      ? 'Video file unavailable.'
      : video.undisplayable && 'This file could not be played here. The saved file is unchanged.'
  // A thumbnail gets neither a button nor the path.
  if (failure && thumbnail) return <span className="zq-hint">Preview unavailable</span>
  if (failure) {
    return (
      <div role="alert" className="flex flex-col items-start gap-1 text-sm text-danger">
        {failure}
        <span className="break-all text-muted">{path}</span>
        <div className="flex items-center gap-2 text-fg">
          <Button
            ref={video.retryButton}
            variant="ghost"
            size="sm"
            disabled={video.fetching}
            onClick={() => void video.retry()}
          >
            Retry video preview
          </Button>
          {video.url && (
            <a href={video.url} download={basename(path)} className="text-accent underline">
              Download video
            </a>
          )}
        </div>
      </div>
    )
  }
  if (!video.url) return <span className="zq-hint">Video file unavailable: {path}</span>
  // A video element doesn't play GIFs, an img does.
  if (/\.gif$/i.test(path)) {
    return (
      <img
        src={video.url}
        alt={path}
        className={cn('max-h-80 w-full rounded-md border border-border object-contain', className)}
        onLoad={video.onDisplayed}
        onError={video.onUndisplayable}
      />
    )
  }
  // A loaded frame ends the retry for the hook, so a later failure won't take the focus.
  const shown = { onLoadedData: video.onDisplayed, onError: video.onUndisplayable }
  if (!thumbnail) return <VideoPlayer {...shown} label={basename(path)} src={video.url} className={className} />
  // The fragment seeks just past the start, which makes browsers paint a frame without playing.
  // Hidden and out of the tab order, it leaves naming the video to what surrounds it.
  return (
    <video
      {...shown}
      src={`${video.url}#t=0.01`}
      muted
      tabIndex={-1}
      aria-hidden
      playsInline
      preload="metadata"
      className={cn('max-h-80 w-full rounded-md', className)}
    />
  )
}
