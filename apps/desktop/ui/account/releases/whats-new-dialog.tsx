/*
 * Shows the host's release notes while the UI store says they are open. WhatsNewLink sets that
 * flag, and closing here clears it and stores the id of the notes, which makes the link disappear.
 */
import { useCore } from '../../../data/connection/provider.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Badge } from '../../kit/marks.tsx'
import { dayText } from '../../kit/times.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** The notes that this build carries. Closed once, they count as read. */
export function WhatsNewDialog() {
  const { releaseNotes: notes } = useCore().host
  const isOpen = useUiStore((ui) => ui.whatsNewOpen)
  // A host without notes gets no dialog, whatever the flag says.
  if (!notes) return null
  const close = () => {
    const ui = useUiStore.getState()
    // The id is kept rather than the version, so notes with the same version but another id are
    // offered anew.
    ui.markWhatsNewSeen(notes.id)
    ui.setWhatsNewOpen(false)
  }
  return (
    <Dialog
      open={isOpen}
      title="What’s new"
      onClose={close}
      fallbackFocus={() => document.querySelector<HTMLElement>('[data-topbar-actions] button')}
    >
      <div className="flex flex-col gap-4" data-testid="whats-new-dialog">
        <h3 className="flex items-center gap-2 text-lg">
          {dayText(notes.date) || notes.date}
          {notes.version !== null && <Badge className="zq-ref">{notes.version}</Badge>}
        </h3>
        {notes.sections.map(({ title, items }) => (
          <section key={title}>
            <h4 className="pb-1 text-xs font-medium tracking-wide text-muted uppercase">{title}</h4>
            <ul className="flex list-disc flex-col gap-1.5 ps-5 text-md">
              {items.map((item) => (
                <li key={item}>{item}</li>
              ))}
            </ul>
          </section>
        ))}
      </div>
    </Dialog>
  )
}
