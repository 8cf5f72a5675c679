/*
 * Renders the messages and notes under the stage from the workspace's view store. Foot joins the
 * assembly's busy text, an error with its buttons, and the notes on imported meshes and estimated
 * boards. Each value is selected on its own, so a store change that touches none of them causes no
 * render here. While the designer is open, the notes and tools are dropped together and just the
 * busy and error messages are left.
 */
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { HelpLine, StageTools } from './stage-tools.tsx'
import type { Workspace } from './workspace.ts'
import { isBusy, isDesigning, panelsOver } from './mechanical-view.ts'

interface Props {
  workspace: Workspace
  onRetryStep: () => void
}

/** Below the stage: what is being done or went wrong, what to know of the models, and the stage's own tools. */
export function Foot({ workspace, onRetryStep }: Props) {
  const { session, view } = workspace
  const busy = useStore(view, ({ assembly }) => assembly.busy)
  const ownError = useStore(view, ({ assembly }) => assembly.error)
  // The designer shows its own while it is open.
  const lentError = useStore(view, (shown) => (isDesigning(shown) ? undefined : shown.designer?.view.error))
  // The assembly's own error wins; the designer's shows when there is none. A lent error gets no
  // dismiss button, because that button clears the session's error.
  const error = ownError || lentError
  // The retry button sits inside the error box, so without an error it isn't offered, even when
  // this is set.
  const stepRetry = useStore(view, ({ assembly }) => assembly.stepRetry)
  const isCovered = useStore(view, isDesigning)
  // Takes one boolean out of the panels, so a new panels object with the same answer causes no
  // render.
  const showsImport = useStore(view, (shown) => panelsOver(shown).isImport)
  return (
    <div className="zq-mechanical-foot">
      {busy && (
        <p role="status" className="zq-mechanical-message zq-float">
          <Spinner aria-hidden />
          {busy}
        </p>
      )}
      {error && (
        <div className="zq-mechanical-message zq-float">
          <Icon name="warning" width={16} height={16} className="flex-none text-danger" aria-hidden />
          <p role="alert" className="min-w-0 flex-1 wrap-anywhere whitespace-pre-line">
            {error}
          </p>
          {stepRetry && (
            <Button size="sm" disabled={busy !== ''} onClick={onRetryStep}>
              Retry STEP
            </Button>
          )}
          {ownError && (
            <IconButton title="Dismiss error" size="sm" onClick={() => session.showError(null)}>
              <Icon name="close" width={16} height={16} aria-hidden />
            </IconButton>
          )}
        </div>
      )}
      {!isCovered && (
        <>
          {showsImport && <ImportNotes />}
          <EnvelopeNote workspace={workspace} />
          <HelpLine workspace={workspace} />
          <StageTools workspace={workspace} />
        </>
      )}
    </div>
  )
}

const ImportNotes = () => (
  <p className="zq-hint flex items-center gap-2">
    Imported mesh · original preserved
    <span className="flex items-center gap-1 text-warning">
      <Icon name="warning" width={14} height={14} aria-hidden />
      Fit not checked
    </span>
  </p>
)

/** Says that the board is drawn from its measures as long as it has no model. */
function EnvelopeNote({ workspace: { refreshBoardModel, view } }: { workspace: Workspace }) {
  // One source with a board is enough to show the note, however many others there are.
  const isEstimated = useStore(view, ({ assembly }) => assembly.sources.some(({ board }) => board))
  // Loading board models is tracked apart from the assembly's busy text. Either one disables the
  // button, so a running load can't be started again from here.
  const loading = useStore(view, ({ boardModels }) => boardModels.loading)
  const busy = useStore(view, isBusy)
  if (!isEstimated) return null
  return (
    <p className="zq-hint flex items-center gap-2 @max-[480.01px]:hidden">
      PCB envelope · estimated parts
      <Button variant="ghost" size="sm" disabled={loading || busy} onClick={refreshBoardModel}>
        {loading ? 'Loading detailed PCB…' : 'Load detailed PCB'}
      </Button>
    </p>
  )
}
