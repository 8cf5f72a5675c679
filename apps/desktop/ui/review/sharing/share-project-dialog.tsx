/*
 * Draws the dialog where someone chooses who can view a project online, publishes or withdraws the
 * shared page, copies its link and moves on to the board design files. `useProjectSharing` holds
 * the state and the actions, and its result goes whole, as `sharing`, to the smaller components,
 * which keep no state of their own. A pick in the select changes `selected` and nothing else; the
 * save button then calls `sharing.save`, and `saved` and `link` follow from the answer. While
 * `saved` is undefined it isn't known who has access, so the select is off and the save button and
 * link are left out.
 */
import { counted } from '@orvenix/common/counted'
import { useRef, useState } from 'react'
import { useCloudAccount } from '../../../data/accessors/account-scope.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Field, Input, Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { dayAndTimeText } from '../../kit/times.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ContributionsDialog } from './contributions-dialog.tsx'
import { SharedProjectContent } from './shared-project-content.tsx'
import { ClipboardCopyError, type ProjectSharing, useProjectSharing, type Visibility } from './use-project-sharing.ts'

interface Props {
  projectId: string
  /**
   * Closes the contributions dialog too, where that one takes the place of the whole sharing
   * dialog.
   */
  onClose: () => void
  /** Takes the user to the package that can be sent instead. */
  onDownload: () => void
}

/** Publishes a page of the project, and says who may open it. */
export function ShareProjectDialog(props: Props) {
  const account = useCloudAccount()
  // The key ties the state below to one account. Signing in, signing out or changing accounts
  // mounts the inner component afresh, so a choice, an error or a preview made under one account
  // doesn't show under the next.
  return <ShareProjectForAccount key={account || 'signed-out'} account={account} {...props} />
}

/**
 * Its hooks all run before the early returns, since React needs the same hooks in the same order
 * on each render. The sharing state therefore lives on while the contributions dialog is shown,
 * and an unsaved choice is still there afterwards.
 */
function ShareProjectForAccount({ account, projectId, onClose, onDownload }: Props & { account: string }) {
  const project = useProject(projectId).data
  const boards = useBoardSources(projectId)
  const sharing = useProjectSharing(projectId)
  const [isEditingBoards, setEditingBoards] = useState(false)
  const manageFiles = useRef<HTMLButtonElement>(null)
  const { saved, selected, isBusy, link, preview } = sharing
  // Goes by what is saved, not by what is picked: with 'private' saved and 'unlisted' selected
  // this is false, and “Manage files” stays off until the page is published. Unknown access counts
  // as not shared.
  const isShared = saved !== undefined && saved.visibility !== 'private'

  // Until the project has loaded, the optional chain gives undefined and the ordinary sharing
  // dialog is shown.
  if (project?.manifest.contributionSource) return <ContributionsDialog projectId={projectId} onClose={onClose} />
  // Takes the place of the sharing dialog instead of lying over it; closing it leads back here,
  // not out.
  if (isEditingBoards) {
    // “Manage files” isn't mounted while this branch is shown, and coming back mounts a new
    // button. `fallbackFocus` is a function so that the ref is read when the focus is to be moved,
    // not while this is drawn.
    return (
      <ContributionsDialog
        projectId={projectId}
        onClose={() => setEditingBoards(false)}
        fallbackFocus={() => manageFiles.current}
      />
    )
  }

  // Undefined until the sources are known; the sentence with the count is then left out, so it
  // doesn't claim “0 boards”.
  const boardCount = boards.data?.sources.length
  // Being signed out arrives as an error but gets its own notice, and `SharingError` is held back
  // for it, so the two don't show together. The null check comes first because there is mostly no
  // error to read a code from.
  const isSignedOut = sharing.error !== null && errorPayload(sharing.error).code === 'cloud_signed_out'
  // Signed out with no known settings, the visibility and board sections are left out; if the
  // settings are known, they stay beside the sign-in notice. The save button also shows without a
  // change as long as the selection isn't 'private', because saving then updates the page that is
  // already shared. An unchanged 'private' leaves nothing to save, so there is no button.
  return (
    <>
      <Dialog open title="Share project" closeDisabled={isBusy} onClose={onClose}>
        <div className="flex flex-col gap-4">
          <p className="font-medium wrap-anywhere">{project?.name ?? 'Project'}</p>
          {isSignedOut && <SignInFirst sharing={sharing} hasAccount={account !== ''} />}
          {(saved || !isSignedOut) && (
            <>
              <VisibilityField sharing={sharing} />
              {link && <SharedLink sharing={sharing} />}
              <p className="zq-hint">
                The shared page shows saved previews, 3D models and PCB checks.
                {selected !== 'private' && ' Local edits aren’t shared automatically.'}
                {isShared && ` Page updated ${dayAndTimeText(saved.publishedAt)}.`}
              </p>
              <section aria-label="Board design files" className="zq-card flex flex-wrap items-center gap-3 p-3">
                <span className="min-w-0 flex-1 basis-60">
                  <b className="block font-medium">Board design files</b>
                  <span className="zq-hint">
                    {!saved
                      ? 'Check project sharing before managing design files.'
                      : isShared
                        ? 'Choose which boards Contributors can download and update.'
                        : 'Share the project first to enable design-file sharing.'}
                  </span>
                </span>
                <Button
                  ref={manageFiles}
                  size="sm"
                  disabled={isBusy || !isShared}
                  onClick={() => setEditingBoards(true)}
                >
                  Manage files
                </Button>
              </section>
            </>
          )}
          <Disclosure label="More options" variant="compact">
            <div className="flex flex-wrap gap-2">
              <Button size="sm" disabled={isBusy || !project || boards.isError} onClick={sharing.showPreview}>
                Preview shared page
              </Button>
              <Button size="sm" disabled={isBusy} onClick={onDownload}>
                Download review ZIP
              </Button>
            </div>
            <p className="zq-hint">
              {boardCount !== undefined && `${counted(boardCount, 'board')}. `}
              Chats stay private. Shared pages aren’t listed in Explore.
            </p>
          </Disclosure>
          {sharing.error !== null && !isSignedOut && <SharingError sharing={sharing} />}
          {sharing.question !== null && <OthersQuestion sharing={sharing} />}
          {sharing.notice && <FeedbackNotice tone="success">{sharing.notice}</FeedbackNotice>}
          <div className="zq-actions">
            {saved && (sharing.isChanged || selected !== 'private') && (
              <Button variant={link ? 'secondary' : 'primary'} disabled={isBusy} onClick={sharing.save}>
                {isBusy ? (
                  <>
                    <Spinner aria-hidden />
                    Working…
                  </>
                ) : (
                  saveLabel(saved.visibility, selected)
                )}
              </Button>
            )}
            <Button variant="ghost" disabled={isBusy} onClick={onClose}>
              Done
            </Button>
          </div>
        </div>
      </Dialog>
      {preview && (
        <Dialog open className="w-wide" title="Shared page preview" onClose={sharing.closePreview}>
          <p className="zq-hint mb-4">Local preview · nothing has been published.</p>
          <SharedProjectContent snapshot={preview} />
        </Dialog>
      )}
    </>
  )
}

/**
 * Names what saving would do, from the step between the two values. From 'private' to 'restricted'
 * it is “Publish for invited viewers”, from 'private' to 'unlisted' “Create link”, and from
 * 'unlisted' to 'restricted' “Update shared page”.
 */
function saveLabel(saved: Visibility, selected: Visibility): string {
  // Has to come before the check of `saved`: going from 'unlisted' to 'private' would otherwise be
  // called an update of the page that it turns off.
  if (selected === 'private') return 'Save changes'
  if (saved !== 'private') return 'Update shared page'
  return selected === 'restricted' ? 'Publish for invited viewers' : 'Create link'
}

/**
 * The option 'unknown' exists only while `saved` is missing, and the select is disabled for just
 * as long. That is what makes the cast to `Visibility` hold: 'unknown' can't be picked and passed
 * to `sharing.select`.
 */
function VisibilityField({ sharing }: { sharing: ProjectSharing }) {
  const { saved, selected, isBusy, isChecking } = sharing
  return (
    <Field label="Who can view" hint={<span role="status">{visibilityHint(sharing)}</span>}>
      <Select
        value={saved ? selected : 'unknown'}
        disabled={isBusy || !saved}
        onChange={({ target }) => sharing.select(target.value as Visibility)}
      >
        {!saved && <option value="unknown">{isChecking ? 'Checking access…' : 'Access unavailable'}</option>}
        <option value="private">Not shared</option>
        <option value="restricted">Invited people</option>
        <option value="unlisted">Anyone with the link</option>
      </Select>
    </Field>
  )
}

/**
 * Tells what holds now and, for an unsaved choice, what saving would change. The saved state stays
 * in force until then, so the texts mustn't describe a choice as if it were already done.
 */
function visibilityHint({ saved, selected, isChanged, link, isLocal, isChecking }: ProjectSharing): string {
  // Comes first because `selected` falls back to 'private' when nothing is known; the switch would
  // then say that sharing is off without anyone having checked.
  if (!saved) return isChecking ? 'Checking sharing settings…' : 'Retry below to check link access.'
  // There is no default case, so that under strict null checks the compiler reports a new
  // visibility that has no hint here.
  switch (selected) {
    case 'private':
      // Unchanged means that 'private' is also what is saved, so only then may the text say that
      // sharing is off.
      return isChanged
        ? 'Save to turn off online viewing and design-file access. Downloaded copies remain.'
        : 'Online viewing and design-file sharing are off.'
    case 'restricted':
      // Closing an open page needs a save: with 'unlisted' saved and 'restricted' picked, the old
      // link still works for anyone, and the hint has to say so.
      return saved.visibility === 'unlisted'
        ? 'Update the shared page to close it to others. Until then, anyone with the link can view.'
        : 'Only you and invited people. Invitation links are made under “Manage people online”.'
    case 'unlisted':
      // `link` is null while a change is unsaved, so this text shows for 'unlisted' picked over
      // 'private' and over 'restricted' alike. After saving, the link is there and the next lines
      // apply.
      if (!link) return 'Create a link to let others view this project.'
      return isLocal
        ? 'Anyone with the link can view, once this computer can be reached.'
        : 'Anyone with the link can view. No sign-in needed.'
  }
}

/**
 * Drawn only when there is a link, so the fallback for `value` merely satisfies the type. Focusing
 * the field selects the whole address, which helps when the clipboard fails and the user has to
 * copy by hand. The live region is 'polite' just while “Copied!” is shown; the change back to
 * “Copy link” isn't announced.
 */
const SharedLink = ({ sharing }: { sharing: ProjectSharing }) => (
  <section aria-label="Shared link" className="flex flex-col gap-2">
    <div className="flex gap-2">
      <Input
        readOnly
        aria-label="Shared project link"
        className="min-w-0 flex-1"
        value={sharing.link ?? ''}
        onFocus={({ currentTarget }) => currentTarget.select()}
      />
      <Button
        variant={sharing.isCopied ? 'secondary' : 'primary'}
        disabled={sharing.isBusy}
        className={sharing.isCopied ? 'text-accent' : undefined}
        onClick={sharing.copy}
      >
        <Icon name={sharing.isCopied ? 'check' : 'copy'} width={16} height={16} aria-hidden />
        <span aria-live={sharing.isCopied ? 'polite' : 'off'}>{sharing.isCopied ? 'Copied!' : 'Copy link'}</span>
      </Button>
    </div>
    <div className="flex flex-wrap gap-2">
      <Button size="sm" disabled={sharing.isBusy} onClick={sharing.openPage}>
        Open shared page
      </Button>
      <Button size="sm" disabled={sharing.isBusy} onClick={sharing.openPeople}>
        Manage people online
      </Button>
    </div>
    {sharing.isLocal && (
      <div className="flex flex-wrap items-center gap-2">
        <p className="zq-status min-w-0 flex-1 basis-60" data-tone="warning">
          This link opens on this computer only. Others need remote access.
        </p>
        <Button size="sm" onClick={() => useUiStore.getState().setSettingsOpen(true, 'remote')}>
          Remote access
        </Button>
      </div>
    )}
  </section>
)

/** The owner decides what becomes of that which others have published. */
const OthersQuestion = ({ sharing }: { sharing: ProjectSharing }) => (
  <FeedbackNotice
    tone="warning"
    role="alert"
    title={sharing.selected === 'private' ? 'Delete what others have published?' : 'Show your own version?'}
    actions={
      <Button size="sm" disabled={sharing.isBusy} onClick={sharing.replaceOthers}>
        {sharing.selected === 'private' ? 'Delete and stop sharing' : 'Show my version'}
      </Button>
    }
  >
    {sharing.question}
  </FeedbackNotice>
)

/** Nothing has failed: this is where sharing begins. */
const SignInFirst = ({ sharing, hasAccount }: { sharing: ProjectSharing; hasAccount: boolean }) => (
  <FeedbackNotice
    role="alert"
    title="Sign in to share this project"
    actions={
      <>
        <Button
          variant="primary"
          onClick={() => useUiStore.getState().setProfileOpen(true, hasAccount ? 'expired' : 'sharing')}
        >
          Profile & account
        </Button>
        <Button disabled={sharing.isBusy || sharing.isFetching} onClick={sharing.retry}>
          Retry
        </Button>
      </>
    }
  >
    Sign in to your Tallvine account to publish a shared page. You can preview it or download a review ZIP without
    signing in.
  </FeedbackNotice>
)

/**
 * Shows one error with one button, whose meaning depends on what failed: copying is tried again
 * directly, while the rest goes through `sharing.retry`, which decides between asking for the
 * settings, saving and previewing.
 */
function SharingError({ sharing }: { sharing: ProjectSharing }) {
  const { error, isBusy, isFetching } = sharing
  // Needs the link as well as the error. If copying fails and the user then picks another
  // visibility, the error stays but `link` becomes null; there is nothing to copy, so the button
  // turns into a plain “Retry”.
  const canCopyAgain = error instanceof ClipboardCopyError && sharing.link !== null
  return (
    <FeedbackNotice
      tone="error"
      title={sharing.hasFailedToLoad ? 'Sharing settings could not be checked' : 'Could not complete this action'}
      actions={
        <Button size="sm" disabled={isBusy || isFetching} onClick={canCopyAgain ? sharing.copy : sharing.retry}>
          {canCopyAgain ? 'Try copying again' : 'Retry'}
        </Button>
      }
    >
      {errorPayload(error).message}
    </FeedbackNotice>
  )
}
