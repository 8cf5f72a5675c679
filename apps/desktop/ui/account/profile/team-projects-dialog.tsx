/*
 * Lists the projects that others share with the account, shows the boards of one, and imports a
 * board as a local copy. The account decides the key of the inner component, which holds the
 * selection and the import. From there, the project list narrows to the editable ones,
 * chosenProject picks one, and its id drives the query for the boards. A board's button starts the
 * import, and when that yields a copy, DownloadedCopyDialog shows beside this dialog. Errors of
 * all three steps end in one callout.
 */
import type { ContributionBoards } from '@orvenix/model/sharing'
import { useState } from 'react'
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useTeamBoards, useTeamProjects } from '../../../data/accessors/team-projects.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import { DownloadedCopyDialog } from '../../review/embed/downloaded-copy-dialog.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { Callout } from './callout.tsx'
import { profileButton } from './profile-button.tsx'
import { useTeamImport } from '../../widgets/team-import.ts'
import { chosenProject, editableProjects } from './team-projects.ts'

export const TEAM_PROJECTS_TITLE = 'Projects shared with me'

interface Props {
  onClose: () => void
  /** The project that the user was invited to. */
  initialProjectId?: string
}

/** Boards that others share for editing. Each opens as a project of its own. */
export function TeamProjectsDialog(props: Props) {
  const account = useCloudAccount()
  // The key changes with the account, so React mounts the component anew and the selection, errors
  // and import state of the previous account don't carry over.
  return <TeamProjectsForAccount key={account || 'signed-out'} account={account} {...props} />
}

function TeamProjectsForAccount({ account, onClose, initialProjectId }: Props & { account: string }) {
  // Starts as the project of the invitation, which is how chosenProject can tell "not found" from
  // "nothing selected yet".
  const [selectedId, setSelectedId] = useState(initialProjectId ?? '')
  const projects = useTeamProjects()
  const editable = editableProjects(projects.data ?? [])
  // Invited to 'x' with only 'a' and 'b' editable, this is undefined, so no other project's boards
  // show in its place. Once the user selects 'b', it is 'b'. Without an invitation it falls back
  // to 'a'.
  const chosen = chosenProject(editable, selectedId, initialProjectId)
  // Gets undefined while no project is chosen. The boards part below checks chosen first, so the
  // state of this query isn't shown then.
  const boards = useTeamBoards(chosen?.id)
  const copying = useTeamImport(onClose)
  // While an import runs, the dialog can't be closed and the project can't be changed.
  const isBusy = copying.importedId !== null

  // One failure shows at a time, and that of the import comes first, as it answers what the user
  // did last.
  const failure = copying.error ?? projects.error ?? boards.error
  const { code, message } = errorPayload(failure)
  // Needs an account too: someone who isn't signed in gets the invitation to sign in, not the word
  // that a session expired.
  const hasExpired = account !== '' && failure !== null && code === 'cloud_signed_out'
  // Waits for a successful answer. While the list is loading or has failed, a missing project
  // proves nothing.
  const isUnavailable =
    initialProjectId !== undefined && projects.isSuccess && !editable.some(({ id }) => id === initialProjectId)
  // Loads the lists again but doesn't repeat a failed import; the user starts that with the
  // board's button. The boards are asked for only when there is a project to ask about.
  const retry = () => {
    copying.clearError()
    void projects.refetch()
    if (chosen) void boards.refetch()
  }

  return (
    <>
      <Dialog
        open
        title={TEAM_PROJECTS_TITLE}
        closeDisabled={isBusy}
        onClose={onClose}
        fallbackFocus={profileButton} // the account window, from where it is opened, has gone
      >
        <div className="flex flex-col gap-4">
          <p>
            Use the same account you accepted the invitation with. Open an editable board as a separate local project;
            use Publish in the copy’s toolbar to send an update.
          </p>
          {(!account || initialProjectId !== undefined || failure !== null) && (
            <AccountCallout hasAccount={account !== ''} hasExpired={hasExpired} />
          )}
          {isUnavailable && (
            <Callout alert>
              This project is unavailable for editing with your desktop account. Sign in with the invited account,
              accept its Contributor invitation online, then retry.
            </Callout>
          )}
          {failure !== null && (
            <Callout
              alert
              action={
                <Button size="sm" onClick={retry}>
                  Retry
                </Button>
              }
            >
              {message}
            </Callout>
          )}
          {account !== '' && projects.isPending && <Loading>Loading projects…</Loading>}
          {projects.isSuccess && editable.length === 0 && (
            <p className="text-muted">
              No editable projects yet. Accept a Contributor invitation, or publish editable boards from a project you
              own. View-only projects are available online.
            </p>
          )}
          {editable.length > 0 && (
            <>
              <Field label="Project">
                <Select
                  aria-label="Shared project"
                  aria-labelledby={undefined} // the word beside it says less
                  value={chosen?.id ?? ''}
                  disabled={isBusy}
                  onChange={({ target }) => {
                    setSelectedId(target.value)
                    // An import error belongs to a board of the project that was selected before,
                    // and would otherwise stay above the new one's boards.
                    copying.clearError()
                  }}
                >
                  {!chosen && (
                    <option value="" disabled>
                      Select a shared project
                    </option>
                  )}
                  {editable.map(({ id, name, role }) => (
                    <option key={id} value={id}>
                      {name}
                      {role === 'owner' && ' · Owned by you'}
                    </option>
                  ))}
                </Select>
              </Field>
              {!chosen ? (
                <p className="text-muted">Select an available project to see its boards.</p>
              ) : boards.isPending ? (
                <Loading>Loading boards…</Loading>
              ) : (
                <Boards
                  boards={boards.data ?? []}
                  importedId={copying.importedId}
                  onOpen={(boardId) => copying.importAndOpen(chosen.id, boardId)}
                />
              )}
            </>
          )}
          <p className="zq-hint">
            Includes the KiCad PCB and saved schematic where available. Custom libraries, external 3D assets and chats
            aren’t included. Your existing files are kept.
          </p>
          <div className="zq-actions">
            <Button variant="ghost" disabled={isBusy} onClick={onClose}>
              Done
            </Button>
          </div>
        </div>
      </Dialog>
      {copying.copy && <DownloadedCopyDialog copy={copying.copy} onClose={copying.dropCopy} onOpened={onClose} />}
    </>
  )
}

function AccountCallout({ hasAccount, hasExpired }: { hasAccount: boolean; hasExpired: boolean }) {
  // The order of the cases counts: an expired session still has an account, so testing hasAccount
  // first would offer "Switch account" in place of "Sign in again".
  const [text, action] = hasExpired
    ? ['Your session expired. Sign in again to refresh shared projects.', 'Sign in again']
    : hasAccount
      ? ['Need another account? Use the email address the invitation was sent to.', 'Switch account']
      : ['Sign in to your Tallvine account to see projects shared with you.', 'Sign in']
  // The reason goes to the account window through the UI store. With 'expired', useAccountActions
  // opens the window again without a reason once a new session is there; with 'invitation' it
  // doesn't.
  const signIn = () => useUiStore.getState().setProfileOpen(true, hasExpired ? 'expired' : 'invitation')
  return (
    <Callout
      action={
        <Button size="sm" onClick={signIn}>
          {action}
        </Button>
      }
    >
      {text}
    </Callout>
  )
}

interface BoardsProps {
  /**
   * Taken from the shared model, so a change to the board's shape there shows up here as a type
   * error.
   */
  boards: ContributionBoards['boards']
  /** The one that is on its way. */
  importedId: string | null
  onOpen: (boardId: string) => void
}

/**
 * A board without a revision has no files to import, so its button is disabled and the text says
 * why. A running import disables the buttons of all boards, while only the one with the matching
 * id reads "Opening…".
 */
const Boards = ({ boards, importedId, onOpen }: BoardsProps) => (
  <ul aria-label="Boards" className="zq-card divide-y divide-line">
    {boards.map(({ id, name, revision, publishedBy, publishedAt }) => (
      <li key={id} className="flex items-center gap-3 px-3 py-2.5">
        <span className="min-w-0 flex-1 wrap-anywhere">
          <b className="block font-medium">{name}</b>
          <span className="zq-hint">
            {revision
              ? `Published by ${publishedBy ?? 'its owner'} · ${dayAndTimeText(publishedAt ?? '')}`
              : 'The owner hasn’t shared editable files for this board.'}
          </span>
        </span>
        <Button size="sm" disabled={importedId !== null || !revision} onClick={() => onOpen(id)}>
          {importedId === id ? 'Opening…' : 'Open editable copy'}
        </Button>
      </li>
    ))}
  </ul>
)

/**
 * role="status" has a screen reader announce the text, which is why the spinner itself is hidden
 * from it.
 */
const Loading = ({ children }: { children: string }) => (
  <p role="status" className="zq-late flex items-center gap-2 text-muted">
    <Spinner aria-hidden />
    {children}
  </p>
)
