import type { useProjectOrder } from '../../../data/accessors/project-order.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Icon } from '../../kit/icon.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { type NoteAction, noteAction } from './overview-facts.ts'

interface Props {
  projectId: string
  /** The project's. */
  name: string
  notes: readonly string[]
  order: ReturnType<typeof useProjectOrder>
  open: boolean
  onClose: () => void
}

/** What is still to be done before the board can be made, each with the way to it. */
export function ReadinessDialog({ projectId, name, notes, order, open, onClose }: Props) {
  const { setBoardTab, setWorkspaceArea, setWorkspaceTab } = useUiStore.getState()
  const go = (place: NoteAction['place']) => {
    onClose()
    if (place !== 'exports') return setBoardTab(place)
    setWorkspaceArea('outputs')
    setWorkspaceTab('files')
  }
  const ask = () => {
    const details = JSON.stringify({ notes, checks: order.data?.checks })
    askAboutSurface(
      { projectId, label: 'Overview / Readiness notes', details },
      'Explain these readiness notes in order of what I should do next. Distinguish checks not run from reported findings. Inspect saved sources before proposing changes.',
    )
    onClose()
  }
  return (
    <Dialog open={open} title="Readiness notes" onClose={onClose}>
      <div className="flex flex-col gap-4">
        <p className="zq-hint">
          {name} · Main board. These notes describe preparation still needed; they are not all reported design errors.
        </p>
        {order.isFetching ? (
          <p role="status" className="flex items-center gap-2 text-muted">
            <i className="zq-spin size-4" /> Checking current readiness…
          </p>
        ) : order.isError ? (
          <ReadError title="Could not load readiness notes" query={order} />
        ) : notes.length > 0 ? (
          <ol aria-label="Current readiness notes" className="flex flex-col gap-2">
            {notes.map((note) => {
              const { label, place } = noteAction(note)
              return (
                <li key={note} className="flex items-center gap-3">
                  <Icon name="warning" width={16} height={16} className="flex-none text-warning" aria-hidden />
                  <span className="min-w-0 flex-1">{note}</span>
                  <Button size="sm" onClick={() => go(place)}>
                    {label}
                  </Button>
                </li>
              )
            })}
          </ol>
        ) : (
          <>
            <p>
              No current readiness notes. Review saved checks and source coverage before fabrication; this is not a
              compatibility or fit certification.
            </p>
            <Button className="self-start" onClick={() => go('drc')}>
              Open checks
            </Button>
          </>
        )}
        {order.data && (
          <Button variant="ghost" className="self-start" onClick={ask}>
            <Icon name="sparkles" width={16} height={16} aria-hidden />
            Ask about these notes
          </Button>
        )}
      </div>
    </Dialog>
  )
}
