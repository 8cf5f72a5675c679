/*
 * Lists the boards of a shared project and lets the user publish the design files of one or
 * download the newer copy of it. Publishing takes two steps: a row records which board is being
 * asked about, and the question shown for that board starts the request. Afterwards the boards are
 * read again, whether it worked or not, and what is on screen follows from that answer. One error
 * and one notice are shared by the whole dialog, so a new action clears both before it starts.
 */
import type { LocalContributionBoard } from '@orvenix/model/core-answers'
import { useState } from 'react'
import { useAccountScope, useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useContributions, usePublishContribution } from '../../../data/accessors/contributions.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { useTeamImport } from '../../widgets/team-import.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useKeptPictures } from '../../state/kept-output.ts'
import { DownloadedCopyDialog } from '../embed/downloaded-copy-dialog.tsx'
import { ContributionQuestion } from './contribution-question.tsx'
import { ContributionRow } from './contribution-row.tsx'
import { useReturningFocus } from './use-returning-focus.ts'

interface Props {
  projectId: string
  onClose: () => void
  /** Takes the focus on closing when what opened the dialog has gone. */
  fallbackFocus?: () => HTMLElement | null
}

/** Gives a shared project's contributors the design files of its boards, board by board. */
export function ContributionsDialog(props: Props) {
  const account = useCloudAccount()
  // A change of account changes the key, which remounts the inner component: its open question,
  // error and notice are dropped instead of being carried over to the next account.
  return <ContributionsForAccount key={account || 'signed-out'} {...props} />
}

function ContributionsForAccount({ projectId, onClose, fallbackFocus }: Props) {
  const publishFiles = usePublishContribution(projectId, useKeptPictures(rootBoard(projectId)))
  // Asked again after awaiting, since the account can have changed while a request was under way.
  const isCurrent = useAccountScope()
  const contributions = useContributions(projectId)
  const copying = useTeamImport(onClose)
  const [publishingId, setPublishingId] = useState<string | null>(null)
  const [error, setError] = useState<unknown>(null)
  /** What has worked, and for which board: it is told until that is no longer how things stand. */
  const [notice, setNotice] = useState<{ text: string; sourceId?: string } | null>(null)
  const [confirmedId, setConfirmedId] = useState<string | null>(null)

  // While reading fails, earlier boards are not used even if the query still holds them, so the
  // role text, the rows and the question go away and only the error remains.
  const data = contributions.isError ? undefined : contributions.data
  const boards = data?.boards
  // Publishing and copying block each other, and closing is disabled during both.
  const isBusy = publishingId !== null || copying.importedId !== null
  // The error of publishing comes first, then that of copying, then that of reading. A refused
  // publishing thus stays visible even if the reading after it fails too.
  const failure = error ?? copying.error ?? contributions.error

  // A notice without a sourceId matches no board, so the one about a downloaded copy is not
  // withdrawn here. One for a board is hidden when its revisions part, for example revision r2
  // over base r1.
  const told = boards?.find(({ sourceId }) => sourceId === notice?.sourceId)
  const isReplaced = told !== undefined && told.revision !== told.baseRevision

  // Looked up in the latest boards instead of being stored, so the question works with the board's
  // present revision after each reading.
  const asked = boards?.find(({ sourceId }) => sourceId === confirmedId)
  // Its board has gone or can't be published any more: nobody is to find the question open when it can.
  if (confirmedId !== null && !asked?.canPublish && (boards || contributions.isError)) setConfirmedId(null)

  const actionOf = useReturningFocus(confirmedId)

  // Clears what the last action left, sends the files, then reads the boards again. On failure
  // confirmedId is left alone, which keeps the question open for another try.
  async function publish({ sourceId, revision }: LocalContributionBoard) {
    setPublishingId(sourceId)
    setError(null)
    copying.clearError()
    setNotice(null)
    try {
      await publishFiles(sourceId)
      // Returning here still runs the finally block, so the busy state ends for a changed account
      // as well, but without a notice.
      if (!isCurrent()) return
      // The revision is the one from before publishing: null means the files were shared for the
      // first time, and a value such as r1 means an update.
      setNotice({ text: revision ? 'Board update published.' : 'Design files shared with Contributors.', sourceId })
      setConfirmedId(null)
    } catch (reason) {
      if (isCurrent()) setError(reason)
    } finally {
      // Cleared before the boards are read again, so a slow reading does not keep the buttons
      // disabled.
      setPublishingId(null)
      // Also done after a failure, because a refusal can mean that the boards have changed in the
      // meantime.
      if (isCurrent()) await contributions.refetch()
    }
  }

  // Sends nothing. It removes old messages first, so that what appears beside the question belongs
  // to this board.
  const ask = (sourceId: string) => {
    setNotice(null)
    setError(null)
    copying.clearError()
    setConfirmedId(sourceId)
  }
  // Reads the boards again but does not repeat a failed publishing or copying; the user starts
  // those anew from the question or the row.
  const retry = () => {
    setError(null)
    copying.clearError()
    void contributions.refetch()
  }

  return (
    <>
      <Dialog open title="Board design files" closeDisabled={isBusy} onClose={onClose} fallbackFocus={fallbackFocus}>
        <div className="flex flex-col gap-4">
          <p>
            Shared previews are view-only. For each board below, you can also share design files with all project
            Contributors. They edit a separate copy, then publish an update.
          </p>
          <Disclosure label="What files are shared?" variant="compact">
            <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 text-sm [&>dt]:text-muted">
              <dt>Included</dt>
              <dd>KiCad PCB with its design rules, and saved schematic, when available</dd>
              <dt>Not included</dt>
              <dd>Chats, scripts, other project files, custom libraries and external 3D assets</dd>
              <dt>Access</dt>
              <dd>Owner and Contributors only</dd>
            </dl>
          </Disclosure>
          {failure !== null && (
            <FeedbackNotice
              tone="error"
              actions={
                <Button size="sm" onClick={retry}>
                  Retry
                </Button>
              }
            >
              {errorPayload(failure).message}
            </FeedbackNotice>
          )}
          {contributions.isPending && (
            <p role="status" className="flex items-center gap-2 text-muted">
              <Spinner aria-hidden />
              Checking shared files…
            </p>
          )}
          {data?.role === 'viewer' && (
            <p role="status">
              You have Viewer access. Your local files are kept, but downloading newer editable copies and publishing
              require Contributor access.
            </p>
          )}
          {boards?.length === 0 && (
            <p className="text-muted">No boards are available here. Add or import a board to this project first.</p>
          )}
          {data && boards && boards.length > 0 && (
            <ul aria-label="Boards" className="zq-card divide-y divide-line">
              {boards.map((board) => (
                <ContributionRow
                  key={board.sourceId}
                  board={board}
                  isViewer={data.role === 'viewer'}
                  isAsked={board.sourceId === confirmedId}
                  isBusy={isBusy}
                  isDownloading={copying.importedId === board.id}
                  actionRef={actionOf(board.sourceId)}
                  onPublish={() => ask(board.sourceId)}
                  onDownload={() => copying.importAndOpen(data.projectId, board.id)}
                />
              ))}
            </ul>
          )}
          {asked && (
            <ContributionQuestion
              key={asked.sourceId}
              board={asked}
              isBusy={isBusy}
              isPublishing={publishingId === asked.sourceId}
              onPublish={() => void publish(asked)}
              onCancel={() => setConfirmedId(null)}
            />
          )}
          {notice && failure === null && !isReplaced && <FeedbackNotice tone="success">{notice.text}</FeedbackNotice>}
          <div className="zq-actions">
            <Button variant="ghost" disabled={isBusy} onClick={onClose}>
              Done
            </Button>
          </div>
        </div>
      </Dialog>
      {copying.copy && (
        <DownloadedCopyDialog
          copy={copying.copy}
          onClose={() => {
            copying.dropCopy()
            // Given without a sourceId, since it concerns the copy and has to stay whatever the
            // revisions of the boards are.
            setNotice({ text: 'The downloaded copy is saved in Projects. Your current copy is kept.' })
          }}
          onOpened={onClose}
        />
      )}
    </>
  )
}
