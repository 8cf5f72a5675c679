import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  path: string
  title: string
  reason: string
  /** What an agent is asked for. */
  repair: string
  onRetry: () => void
}

/** Why a file of the project can't be shown, and what can be done about it. */
export const DamagedFile = ({ projectId, path, title, reason, repair, onRetry }: Props) => (
  <EmptyState
    title={title}
    icon="warning"
    action={
      <div className="zq-actions mt-3 justify-center">
        <Button onClick={onRetry}>Try again</Button>
        <Button onClick={() => askAboutSurface({ projectId, label: title, details: reason }, repair)}>
          Ask for a repair
        </Button>
        <Button variant="ghost" onClick={() => useUiStore.getState().openProjectFile(path)}>
          Open the file
        </Button>
      </div>
    }
  >
    <span role="alert" className="whitespace-pre-line">
      {reason}
    </span>
    <p className="mt-2">The file stays as it is until it is repaired.</p>
  </EmptyState>
)
