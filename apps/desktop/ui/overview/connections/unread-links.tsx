import { messageOf } from '@orvenix/common/message-of'
import { PART_LINKS_PATH } from '@orvenix/model/part-links'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/empty-state.tsx'
import { LoadError } from '../../kit/load-error.tsx'
import { askAboutSurface } from '../../state/assistant.ts'
import { BOARD_VIEWS } from '../../state/board-views.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  error: unknown
  onRetry: () => void
}

const TITLE = 'Could not read part links'
const QUESTION = `Repair ${PART_LINKS_PATH} without losing any connection in it. Tell me what was wrong.`

/** Whether the file of connections is at fault, and not the way to it. */
const isDamaged = (error: unknown): boolean => messageOf(error).includes(PART_LINKS_PATH)

/** Why the saved connections can't be shown, and what can be done about it when their file is damaged. */
export function UnreadLinks({ projectId, error, onRetry }: Props) {
  if (!isDamaged(error)) return <LoadError title={TITLE} onRetry={onRetry} />
  const reason = messageOf(error)
  return (
    <EmptyState
      title={TITLE}
      icon="warning"
      action={
        <div className="zq-actions mt-3 justify-center">
          <Button onClick={onRetry}>Try again</Button>
          <Button onClick={() => askAboutSurface({ projectId, label: TITLE, details: reason }, QUESTION)}>
            Ask for a repair
          </Button>
          {BOARD_VIEWS.files && (
            <Button variant="ghost" onClick={() => useUiStore.getState().openProjectFile(PART_LINKS_PATH)}>
              Open the file
            </Button>
          )}
        </div>
      }
    >
      <span role="alert" className="whitespace-pre-line">
        {reason}
      </span>
      <p className="mt-2">The file stays as it is until it is repaired.</p>
    </EmptyState>
  )
}
