/*
 * Turns the state of a shown preview into a single line of text, or into the notice of a kept
 * version. All of it comes from `useShownPreview`, and the first condition that holds decides:
 * kept, failed, no source yet, updating, and else up to date.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { BoardRef } from '../../../data/connection/board-ref.ts'
import type { PreviewKind } from '../../../data/connection/preview-cache.ts'
import type { PreviewOptions } from '../../../data/previews/live-preview.ts'
import { useShownPreview } from '../../state/kept-output.ts'
import { KeptVersion } from './kept-version.tsx'
import { PreviewRecovery } from './preview-error.tsx'

interface Props extends PreviewOptions {
  kind: PreviewKind
  board: BoardRef
}

/** One line on how a preview stands, for screens that show it themselves. */
export function AutomaticPreviewStatus({ kind, board, ...options }: Props) {
  const { error, available, updating, retry, kept } = useShownPreview(kind, board, options)
  // A kept picture goes first, so neither an error nor a running update is told while it is shown.
  if (kept) return <KeptVersion projectId={board.projectId} kind={kept} />
  return (
    <span role="status" className="zq-status" data-tone={error ? 'danger' : undefined}>
      {error ? (
        <>
          {messageOf(error)} <PreviewRecovery error={error} retry={retry} />
        </>
      ) : !available ? (
        'Waiting for saved source…'
      ) : updating ? (
        'Updating preview automatically…'
      ) : (
        'Preview follows saved source'
      )}
    </span>
  )
}
