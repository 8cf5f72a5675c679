import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { accountLabel } from './account-label.ts'
import { Avatar } from './avatar.tsx'

/** Shows in the top bar who is signed in. */
export function ProfileButton() {
  const label = useAuthStore(({ state }) => accountLabel(state))
  return (
    <Tooltip text={`Profile & account · ${label || 'Signed out'}`}>
      <Button
        variant="ghost"
        size="sm"
        className="zq-icon-button zq-profile-button size-9"
        aria-label="Profile & account"
        aria-haspopup="dialog"
        onClick={() => useUiStore.getState().setProfileOpen(true)}
      >
        <Avatar label={label} />
      </Button>
    </Tooltip>
  )
}

/** The one on the page, to which the focus returns. */
export const profileButton = () => document.querySelector<HTMLElement>('.zq-profile-button')
