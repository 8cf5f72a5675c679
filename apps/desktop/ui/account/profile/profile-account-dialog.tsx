import { useState } from 'react'
import { modalDialogs } from '../../kit/focus/focus.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ProfileAccountWindow } from './profile-account-window.tsx'
import { TEAM_PROJECTS_TITLE, TeamProjectsDialog } from './team-projects-dialog.tsx'

/** The account window, while the UI store says so, and the shared projects to which it leads. */
export function ProfileAccountDialog() {
  const isOpen = useUiStore((ui) => ui.profileOpen)
  const [showsShared, setShowsShared] = useState(false)
  const openShared = () => {
    useUiStore.getState().setProfileOpen(false)
    // Where the window was opened from there, it comes to light again.
    if (!modalDialogs().some(({ ariaLabel }) => ariaLabel === TEAM_PROJECTS_TITLE)) setShowsShared(true)
  }
  return (
    <>
      {showsShared && <TeamProjectsDialog onClose={() => setShowsShared(false)} />}
      {isOpen && <ProfileAccountWindow onShared={openShared} />}
    </>
  )
}
