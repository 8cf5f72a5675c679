/*
 * Holds the state behind two entrances to handing over a project, the share button and the review
 * menu, and shows the dialog that was asked for. The share button opens the sharing dialog, which
 * can pass the user on to the review package. The menu opens the review dialog directly in one of
 * its views.
 */
import { useState } from 'react'
import { Icon } from '../../kit/icon.tsx'
import { onDemand } from '../../kit/on-demand.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import type { ReviewView } from './review-dialog.tsx'
import { DEFAULT_OPTIONS } from './review-package.ts'
import { ShareButton } from './share-button.tsx'

/**
 * Both dialogs are imported dynamically, so their code isn't loaded along with this module.
 * ReviewView is imported as a type only, which keeps it so.
 */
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
  // Null means that the review dialog is closed.
  const [view, setView] = useState<ReviewView | null>(null)
  const [isSharing, setSharing] = useState(false)
  // Kept here because the review dialog is unmounted when it closes: the choices are still there
  // when it opens again.
  const [options, setOptions] = useState(DEFAULT_OPTIONS)
  return (
    <>
      {shareButton ? (
        <ShareButton projectId={projectId} onClick={() => setSharing(true)} />
      ) : (
        <ReviewMenu onOpen={setView} />
      )}
      {isSharing && (
        <ShareProjectDialog
          projectId={projectId}
          onClose={() => setSharing(false)}
          onDownload={() => {
            // Both changes fall into one render, so the review dialog takes the place of the
            // sharing dialog.
            setSharing(false)
            setView('share')
          }}
        />
      )}
      {view && <ReviewDialog {...{ projectId, view, options, setOptions }} onClose={() => setView(null)} />}
    </>
  )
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
