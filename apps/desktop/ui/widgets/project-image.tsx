import type { ReactNode } from 'react'
import type { Id } from '../../data/connection/query-keys.ts'
import { Button } from '../kit/button.tsx'
import { cn } from '../kit/cn.ts'
import { Enlargeable } from './enlargeable.tsx'
import { useProjectMedia } from './project-media.ts'

/** Of the saved board, or of one that a routing run proposes. */
const BOARD_DRAWING = /(^|\/)(renders\/pcb|runs\/[^/]+\/candidate)\.svg$/

interface Props {
  projectId: Id
  path: string
  className?: string | undefined
  alt?: string | undefined
  /** Offers another try when the image can't be shown. */
  retryable?: boolean
  /** Stands in for the image when it can't be shown. */
  fallback?: ReactNode
}

/** An image of a project. It may stand in a line of text, so all its states are built of spans. */
export function ProjectImage({ projectId, path, className, alt = path, retryable = false, fallback }: Props) {
  const image = useProjectMedia(projectId, path)
  if (!projectId) return <span className="zq-hint">{path}</span>

  const failure = image.retrying
    ? 'Retrying image preview…'
    : image.unreadable
      ? 'Could not load image.'
      : image.undisplayable
        ? 'This file could not be displayed as an image. The saved file is unchanged.'
        : image.missing && 'Image file unavailable.'
  if (failure && retryable) {
    const busy = image.fetching || image.retrying
    return (
      <span role="alert" className="flex flex-col items-start gap-1 text-sm text-danger">
        {failure}
        <span className="break-all text-muted">{path}</span>
        <Button
          ref={image.retryButton}
          variant="ghost"
          size="sm"
          className="text-fg"
          disabled={busy}
          onClick={() => void image.retry()}
        >
          {busy ? 'Retrying…' : 'Retry image preview'}
        </Button>
      </span>
    )
  }
  if (failure) {
    return (
      fallback ?? (
        <span role="alert" className="zq-hint">
          {failure} {path}
        </span>
      )
    )
  }
  // A drawing has no size of its own but millimetres: it takes the width that there is.
  const isDrawing = /\.svg$/i.test(path)
  if (image.loading) {
    return (
      <span
        className={cn('zq-skeleton block h-24 w-32', isDrawing && 'aspect-3/2 h-auto max-h-[70vh] w-full', className)}
      />
    )
  }
  if (!image.url) return fallback ?? <span className="zq-hint">Image file unavailable: {path}</span>
  const picture = (
    // On paper in every theme: drawings but those of boards have dark lines and no ground of their own.
    <img
      src={image.url}
      alt={alt}
      className={cn(
        'max-h-[70vh] rounded-md border border-border',
        !BOARD_DRAWING.test(path) && 'bg-(--zq-paper)',
        isDrawing && 'w-full object-contain',
        className,
      )}
      onLoad={image.onDisplayed}
      onError={image.onUndisplayable}
    />
  )
  if (!isDrawing) return picture
  return (
    <Enlargeable name={path} read={image.text}>
      {picture}
    </Enlargeable>
  )
}
