/*
 * Shows one board in the list of shared design files, with its standing and at most one action.
 * Publishing comes first if it is allowed. Otherwise the row says that local files are missing, or
 * offers the latest shared copy to those who may do more than look. The row only reports clicks,
 * and the caller decides what follows.
 */
import type { LocalContributionBoard } from '@orvenix/model/core-answers'
import type { Ref } from 'react'
import { Button } from '../../kit/button.tsx'
import { Badge } from '../../kit/marks.tsx'
import { dayAndTimeText } from '../../kit/times.ts'

interface Props {
  board: LocalContributionBoard
  /** The account may only look. */
  isViewer: boolean
  /** Whether the user is being asked about publishing it. */
  isAsked: boolean
  /**
   * Disables the button, while isDownloading only changes its label.
   */
  isBusy: boolean
  isDownloading: boolean
  /**
   * Goes to whichever button is shown, so it is empty while the user is being asked or when there
   * is nothing to do.
   */
  actionRef: Ref<HTMLButtonElement>
  onPublish: () => void
  onDownload: () => void
}

/**
 * Also used by the question that follows, so that both buttons carry the same words.
 */
export const publishLabel = ({ revision }: LocalContributionBoard): string =>
  revision ? 'Publish update' : 'Share files'

/** Whether a board's design files are shared, and the one thing that can be done about it now. */
export function ContributionRow({ board, isViewer, isAsked, isBusy, isDownloading, actionRef, ...props }: Props) {
  // A revision means that the board is shared, and baseRevision is compared with it. With revision
  // B and base A the row speaks of a newer version, with no base it asks to get the shared copy
  // first, and with B on both sides it says nothing. If publishedBy or publishedAt is missing, the
  // filter drops it along with its separator.
  const { name, revision, baseRevision, publishedBy, publishedAt, canPublish, available } = board
  return (
    <li className="flex flex-wrap items-center gap-3 px-3 py-2.5">
      <span className="min-w-0 flex-1 basis-60 wrap-anywhere">
        <b className="font-medium">{name}</b>{' '}
        <Badge tone={revision ? 'accent' : 'neutral'}>{revision ? 'Contributors can edit a copy' : 'View only'}</Badge>
        {revision && (publishedBy || publishedAt) && (
          <span className="zq-hint block">
            {[publishedBy && `Updated by ${publishedBy}`, publishedAt && dayAndTimeText(publishedAt)]
              .filter(Boolean)
              .join(' · ')}
          </span>
        )}
        {revision && revision !== baseRevision && (
          <span className="zq-hint block">
            {baseRevision
              ? 'A newer version is available. Your local edits are kept.'
              : 'Get the shared copy before publishing changes.'}
          </span>
        )}
      </span>
      {canPublish ? (
        !isAsked && (
          <Button ref={actionRef} size="sm" disabled={isBusy} onClick={props.onPublish}>
            {publishLabel(board)}
          </Button>
        )
      ) : !available ? (
        <small className="text-muted">No local design files</small>
      ) : (
        revision &&
        !isViewer && (
          <Button ref={actionRef} size="sm" disabled={isBusy} onClick={props.onDownload}>
            {isDownloading ? 'Getting copy…' : 'Get latest copy'}
          </Button>
        )
      )}
    </li>
  )
}
