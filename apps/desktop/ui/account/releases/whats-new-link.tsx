/*
 * Offers a link while the host's notes have another id than the one last marked as seen; a click
 * merely sets the flag that WhatsNewDialog reads.
 */
import { useCore } from '../../../data/connection/provider.tsx'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'

/** Leads to what is new in this build, until the user has read it. */
export function WhatsNewLink() {
  const { releaseNotes } = useCore().host
  const seenId = useUiStore((ui) => ui.whatsNewSeenId)
  // The click leaves seenId alone, so the link stays until the dialog is closed.
  if (!releaseNotes || releaseNotes.id === seenId) return null
  return (
    <button
      type="button"
      className="text-sm font-medium whitespace-nowrap text-accent hover:underline"
      data-testid="whats-new-link"
      onClick={() => useUiStore.getState().setWhatsNewOpen(true)}
    >
      <Icon name="info" width={16} height={16} className="not-in-[.zq-workspace-menu-content]:hidden" aria-hidden />
      What’s new
    </button>
  )
}
