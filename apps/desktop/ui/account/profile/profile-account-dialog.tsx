import { useUiStore } from '../../state/ui-store.ts'
import { ProfileAccountWindow } from './profile-account-window.tsx'

/** The account window, while the UI store says so. */
export const ProfileAccountDialog = () => useUiStore((ui) => ui.profileOpen) && <ProfileAccountWindow />
