import { useState } from 'react'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { Icon } from '../../kit/icon.tsx'
import { onDemand } from '../../kit/on-demand.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { useIsKept, useKeepingIsOffered } from '../../state/kept-output.ts'
import type { ReviewView } from './review-dialog.tsx'
import { DEFAULT_OPTIONS } from './review-package.ts'
import { ShareButton } from './share-button.tsx'

const ReviewDialog = onDemand(async () => (await import('./review-dialog.tsx')).ReviewDialog)
const ShareProjectDialog = onDemand(
  async () => (await import('../sharing/share-project-dialog.tsx')).ShareProjectDialog,
)

interface Props {
  projectId: string
  /** Shows the way to sharing in place of the menu. */
  shareButton?: boolean
}

/** What is needed to hand a project to somebody else: sharing it online, or the tools for a review. */
export function HostedReviewTools({ projectId, shareButton = false }: Props) {
  const [view, setView] = useState<ReviewView | null>(null)
  const [isSharing, setSharing] = useState(false)
  const [options, setOptions] = useState(DEFAULT_OPTIONS)
  return (
    <>
      {shareButton ? (
        <ShareButton projectId={projectId} onClick={() => setSharing(true)} />
      ) : (
        <ReviewMenu onOpen={setView} />
      )}
      {isSharing && <FreshPreviews projectId={projectId} />}
      {isSharing && (
        <ShareProjectDialog
          projectId={projectId}
          onClose={() => setSharing(false)}
          onDownload={() => {
            setSharing(false)
            setView('share')
          }}
        />
      )}
      {view && <ReviewDialog {...{ projectId, view, options, setOptions }} onClose={() => setView(null)} />}
    </>
  )
}

/** Others are shown what is saved: what waits in the review of updates for somebody to keep it doesn't wait any longer. */
function FreshPreviews({ projectId }: { projectId: string }) {
  const board = rootBoard(projectId)
  const waits = useKeepingIsOffered()
  const [keepsDrawing, keepsModel] = [useIsKept(board, 'pcb-preview'), useIsKept(board, 'board-model')]
  useLivePreview('pcb', board, { enabled: waits && !keepsDrawing })
  useLivePreview('model', board, { enabled: waits && !keepsModel })
  return null
}

const ReviewMenu = ({ onOpen }: { onOpen: (view: ReviewView) => void }) => (
  <WorkspaceMenu
    label={
      <>
        Review tools
        <Icon name="chevronDown" width={14} height={14} aria-hidden />
      </>
    }
  >
    <button type="button" onClick={() => onOpen('share')}>
      Download review package…
    </button>
    <button type="button" onClick={() => onOpen('sync')}>
      Review repository changes…
    </button>
    <button type="button" onClick={() => onOpen('history')}>
      Saved versions…
    </button>
  </WorkspaceMenu>
)
