/*
 * Shows a project that was shared by its link, with a way to open the same page in the browser.
 * `useSharedProject` supplies the data for the share id, and the dialog shows an error, the
 * content or a loading line accordingly; the boards themselves are left to `SharedProjectContent`.
 */
import { sharedProjectUrl } from '@orvenix/model/sharing'
import { useSharedProject } from '../../../data/accessors/shared-project.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import { webAppOrigin } from './share-links.ts'
import { SharedProjectContent } from './shared-project-content.tsx'

/** A page that somebody has shared by its link, and keeps changing. */
export function SharedProjectDialog({ shareId, onClose }: { shareId: string; onClose: () => void }) {
  const { host } = useCore()
  // The address comes from the signed-in state where there is one; without it, `webAppOrigin` is
  // given undefined and has to settle the origin by itself.
  const origin = webAppOrigin(useAuthStore(({ state }) => state?.dashboardUrl))
  const { data, isError, refetch } = useSharedProject(shareId)
  // The error is checked before the data, because a query can still hold its last data after a
  // later request fails. In the other order, a page withdrawn while it is open would stay visible.
  // The buttons below stand outside this choice, so the link can be opened in the browser even
  // then.
  return (
    <Dialog open className="w-wide" title="Shared project" onClose={onClose}>
      <div className="flex flex-col gap-4">
        {isError ? (
          <FeedbackNotice
            tone="error"
            title="Shared project unavailable"
            actions={
              <Button size="sm" onClick={() => void refetch()}>
                Try again
              </Button>
            }
          >
            This link may have been disabled, or the sharing service is unavailable. Check the link or try again.
          </FeedbackNotice>
        ) : data ? (
          <>
            <p className="zq-hint">
              Published {dayAndTimeText(data.publishedAt)} · revision {data.revision}
            </p>
            <SharedProjectContent snapshot={data.snapshot} />
          </>
        ) : (
          <p role="status" className="flex items-center gap-2 text-muted">
            <Spinner aria-hidden />
            Opening shared project…
          </p>
        )}
        <div className="zq-actions">
          <Button onClick={() => void host.openExternal(sharedProjectUrl(shareId, origin))}>Open in browser</Button>
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        </div>
      </div>
    </Dialog>
  )
}
